#pragma once

#include <cstdint>

/// The options of a model that reach the library as plain numbers.

/// Data-type override: replaces the types of a model, for example to compare it with a floating-point run.
enum class FixPtDataTypeOverride : std::int32_t {
    Local = 0,
    ScaledDoubles = 1,
    TrueDoubles = 2,
    TrueSingles = 3,
    Off = 4,
    Ignore = 5, ///< the type stays as it is, whatever the model says
};

/// The types that an override replaces.
enum class FixPtDataTypeOverrideAppliesTo : std::int32_t { NumericTypes = 0, FloatingPoint = 1, FixedPoint = 2 };

/// Whether a cast may divide instead of multiplying by a net slope that is no power of two.
/// Every value other than the first two means `AnyFraction`.
enum class FxpUseDivisionForNetSlopeComputation : std::int32_t {
    Never = 0,
    IntegerReciprocal = 1, ///< only by an integer: the net slope is 1/n
    AnyFraction = 2,
};
