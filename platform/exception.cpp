/*
 * Reports a broken invariant through a replaceable handler, then aborts the process if the handler
 * returns.
 */
#include <ktplatform/exception.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>

using namespace ktvarnex;

static void print(const char* aExpression, const char* aSource, int aLine, const char* aFunction)
{
    std::fprintf(stderr, "%s:%d: %s: broken invariant: %s\n", aSource, aLine, aFunction, aExpression);
}

static std::atomic<TerminateHandler> gHandler = print;

// Returns the previous handler so that the caller can restore it. Null is not allowed, since the
// handler is called unchecked.
TerminateHandler ktvarnex::setTerminateHandler(TerminateHandler aHandler) { return gHandler.exchange(aHandler); }

void foundation::core::diag::terminate(const char* aExpression, const char* aSource, int aLine, const char* aFunction)
{
    gHandler.load()(aExpression, aSource, aLine, aFunction);
    std::abort();
}
