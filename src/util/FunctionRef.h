#pragma once

#include <type_traits>

template <class Signature> class FunctionRef;

/// A non-owning reference to a callable, for passing one to a function that is no template without allocating. The
/// callable must outlive the reference.
template <class Result, class... Arguments> class FunctionRef<Result(Arguments...)> {
public:
    template <class Function>
    requires std::is_invocable_r_v<Result, Function const&, Arguments...> FunctionRef(Function const& aFunction)
        : fFunction(&aFunction), fCall([](void const* aObject, Arguments... aArguments) -> Result {
              return (*static_cast<Function const*>(aObject))(aArguments...);
          })
    {
    }
    Result operator()(Arguments... aArguments) const { return fCall(fFunction, aArguments...); }

private:
    void const* fFunction;
    Result (*fCall)(void const*, Arguments...);
};
