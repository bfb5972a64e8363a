#pragma once

#include "fx1/fxp_util/elementwise/elementLoop.h"

/// What the three roots share: their arguments, their checks, and their computation in floating point.

struct RootCall {
    /// Both arrays count as real, and the output is logged in its stored type.
    RootCall(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray, void const* aIn,
             fxpArrayProp_tag const& aInArray, fxpDataTypeProp const& aIntermediateType,
             fxpOperationChoices const& aChoices)
        : block(aBlock), out(aOut), in(aIn), outArray(asReal(aOutArray)), inArray(asReal(aInArray)),
          outType(*aOutArray.dataType), inType(*aInArray.dataType), intermediateType(aIntermediateType),
          choices(aChoices)
    {
        outArray.loggingDataType = &outType;
    }
    int rounding() const { return int(choices.rounding); }
    int overflow() const { return int(choices.overflow); }
    char* outAt(std::uint64_t aIndex) const { return outputAddress(out, outArray, aIndex); }

    /// Quantises a real-world value. An overflow is reported, but a diagnostic that the client returns is discarded.
    fxpScalarOversized quantized(double aValue, fxpDataTypeProp const& aType,
                                 fxpOperationChoices const& aChoices) const;
    fxpScalarOversized quantized(double aValue, fxpDataTypeProp const& aType) const
    {
        return quantized(aValue, aType, choices);
    }

    fxpBlockProperties* const block;
    void* const out;
    void const* const in;
    fxpArrayProp_tag outArray, inArray;
    fxpDataTypeProp const &outType, &inType, &intermediateType;
    fxpOperationChoices const& choices;
};

/// The checks of the square root and of its reciprocal.
Stop stopAtRootChecks(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn);

tssvDiagnosticImpl* reportNegativeInput(fxpBlockProperties* aBlock);

/// The first guess of 1 / sqrt(m), for m from 1/4 to 1, is (m * quadratic - linear) * m + constant.
constexpr double kGuessQuadratic = 1.59320045511401, kGuessLinear = 3.18258902474452, kGuessConstant = 2.62566612941744;

/// Which root is taken in floating point.
struct FloatingRoot {
    enum Kind { plain, withSign, reciprocal, iteratedReciprocal };

    Kind kind;
    unsigned int iterations = 0;

    bool isReciprocal() const { return kind == reciprocal || kind == iteratedReciprocal; }
};

/// The root of a value of the intermediate type, quantised into the output's type and logged.
fxpScalarOversized floatingRootOf(RootCall const& aCall, FloatingRoot aRoot, fxpScalarOversized const& aValue);

/// Casts each input into the intermediate type and writes that root of it.
tssvDiagnosticImpl* writeFloatingRoots(RootCall const& aCall, FloatingRoot aRoot);
