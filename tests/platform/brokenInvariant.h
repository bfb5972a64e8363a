#pragma once

#include <ktplatform/exception.h>

#include <stdexcept>

struct BrokenInvariant : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// During its lifetime a broken invariant throws its expression instead of ending the process:
///
///     const InvariantsThrow guard;
///     EXPECT_THROW(range.getMin(), BrokenInvariant);
class InvariantsThrow {
public:
    InvariantsThrow() : fBefore(ktvarnex::setTerminateHandler(raise)) {}
    ~InvariantsThrow() { ktvarnex::setTerminateHandler(fBefore); }
    InvariantsThrow(const InvariantsThrow&) = delete;
    InvariantsThrow& operator=(const InvariantsThrow&) = delete;

private:
    static void raise(const char* aExpression, const char*, int, const char*) { throw BrokenInvariant(aExpression); }
    ktvarnex::TerminateHandler fBefore;
};
