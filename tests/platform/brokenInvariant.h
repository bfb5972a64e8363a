#pragma once

#include <ktplatform/exception.h>

#include <stdexcept>

struct BrokenInvariant : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// While it lives, a broken invariant throws its expression instead of ending the process:
///
///     const InvariantsThrow guard;
///     EXPECT_THROW(range.getMin(), BrokenInvariant);
class InvariantsThrow {
public:
    InvariantsThrow() : fBefore(foundation::core::diag::setTerminateHandler(raise)) {}
    ~InvariantsThrow() { foundation::core::diag::setTerminateHandler(fBefore); }
    InvariantsThrow(const InvariantsThrow&) = delete;
    InvariantsThrow& operator=(const InvariantsThrow&) = delete;

private:
    static void raise(const char* aExpression, const char*, int, const char*) { throw BrokenInvariant(aExpression); }
    foundation::core::diag::TerminateHandler fBefore;
};
