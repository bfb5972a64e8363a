#pragma once

#include <ktplatform/export.h>
#include <ktplatform/message.h>

#include <exception>
#include <new>
#include <string>
#include <utility>

namespace foundation::core::except {

/// What every caller of the library can catch: a failure that says which message it is.
class KTPLATFORM_API IException {
public:
    virtual ~IException() = default;
    virtual const resource_core::BaseMsgID& getMsgID() const noexcept = 0;
    virtual const char* what() const noexcept = 0;
};
class KTPLATFORM_API IUserException : public IException {};
class KTPLATFORM_API IMsgIDException : public IUserException {};

/// Throws a message, to be caught as IMsgIDException or as `Base`:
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

/// A failed allocation is the same whether the host or the language reports it.
using std::bad_alloc;

} // namespace foundation::core::except

namespace foundation::core::diag {

/// Ends the process, because what the program takes for granted doesn't hold.
[[noreturn]] KTPLATFORM_API void terminate(const char* aExpression, const char* aSource, int aLine,
                                           const char* aFunction);

/// Runs before the process ends and prints, unless replaced: a test throws from it, and so survives.
using TerminateHandler = void (*)(const char* aExpression, const char* aSource, int aLine, const char* aFunction);
KTPLATFORM_API TerminateHandler setTerminateHandler(TerminateHandler aHandler);

} // namespace foundation::core::diag

[[noreturn]] inline void fl_diag_terminate(const char* aExpression, const char* aSource, int aLine,
                                           const char* aFunction)
{
    foundation::core::diag::terminate(aExpression, aSource, aLine, aFunction);
}
