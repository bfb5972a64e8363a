#pragma once

#include <ktplatform/export.h>
#include <ktplatform/message.h>

#include <exception>
#include <new>
#include <string>
#include <utility>

/// The environment's exception classes, and the call that ends the process when an invariant is broken.

namespace foundation::core::except {

/// The base of the exceptions that carry a message ID.
class KTPLATFORM_API IException {
public:
    virtual ~IException() = default;
    virtual const resource_core::BaseMsgID& getMsgID() const noexcept = 0;
    virtual const char* what() const noexcept = 0;
};
class KTPLATFORM_API IUserException : public IException {};
class KTPLATFORM_API IMsgIDException : public IUserException {};

/// The exception for one message. It can be caught as `IMsgIDException` or as `Base`:
///
///     throw foundation::core::except::Exception(WordLengthNegative());
template <class Message, class Base = std::exception, class = void>
class KTPLATFORM_API Exception : public IMsgIDException, public Base {
public:
    explicit Exception(Message aMessage) : fMessage(std::move(aMessage)), fText(fMessage.text()) {}
    Exception(Message aMessage, std::string aText) : fMessage(std::move(aMessage)), fText(std::move(aText)) {}

    const resource_core::BaseMsgID& getMsgID() const noexcept override { return fMessage; }
    const char* what() const noexcept override { return fText.c_str(); }

private:
    Message fMessage;
    std::string fText;
};

/// A failed allocation throws the standard exception, also when it is the host that ran out of memory.
using std::bad_alloc;

} // namespace foundation::core::except

namespace foundation::core::diag {

/// Reports a broken invariant on the standard error stream and aborts the process.
[[noreturn]] KTPLATFORM_API void terminate(const char* aExpression, const char* aSource, int aLine,
                                           const char* aFunction);

} // namespace foundation::core::diag

namespace ktvarnex {

/// The handler runs before the process is aborted; the default one prints the report. A test can install a handler that
/// throws, and so keep running. Returns the previous handler.
using TerminateHandler = void (*)(const char* aExpression, const char* aSource, int aLine, const char* aFunction);
KTPLATFORM_API TerminateHandler setTerminateHandler(TerminateHandler aHandler);

} // namespace ktvarnex

[[noreturn]] inline void fl_diag_terminate(const char* aExpression, const char* aSource, int aLine,
                                           const char* aFunction)
{
    foundation::core::diag::terminate(aExpression, aSource, aLine, aFunction);
}
