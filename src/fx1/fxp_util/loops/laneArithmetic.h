#pragma once

#include "fx1/fxp_util/loops/lanes.h"

#include <optional>
#include <vector>

class ReciprocalPlan;

/// The fast roads of the arithmetic on arrays, for fixed-point types whose slopes cancel, and for doubles and singles.
///
/// An operation calls its function here while the block holds no error. The function either does the whole work, with
/// the same memory, reports and log as element by element, or nothing at all; it takes no call that fails one of the
/// operation's checks of biases, sizes or complexity. Where it needs the element road for a single output element, it
/// calls `aElement`.
///
/// A complex output of real inputs gets zeros as imaginary parts. Where the element road logs that zero once before its
/// first element, the caller has done so already.

/// Nothing when the fast road doesn't suit the call; otherwise what the operation returns.
using FastOutcome = std::optional<tssvDiagnosticImpl*>;

/// The arguments of an operation with one input.
struct UnaryOperands {
    fxpBlockProperties* block;
    void* out;
    fxpArrayProp_tag const& outArray;
    void const* in;
    fxpArrayProp_tag const& inArray;
    fxpOperationChoices const& choices;
};

/// The arguments of an operation with two inputs.
struct BinaryOperands {
    fxpBlockProperties* block;
    void* out;
    fxpArrayProp_tag const& outArray;
    void const* first;
    fxpArrayProp_tag const& firstArray;
    void const* second;
    fxpArrayProp_tag const& secondArray;
    fxpOperationChoices const& choices;

    bool isAnyInputComplex() const { return firstArray.isComplex != 0 || secondArray.isComplex != 0; }
};

/// How an array falls into runs of `length` elements that each make one output element. The elements of a run are
/// `inner` apart, `inner` runs begin side by side, and there are `outer` such groups.
struct CollapseShape {
    std::uint64_t inner, length, outer;
    bool isRowMajor; ///< the only run takes the elements in the order in which the last dimension varies fastest
};

/// What a sum does with its terms.
struct Summation {
    bool isSubtracted = false;
    bool startsAnew = false; ///< with the first term, instead of what the output holds
};

FastOutcome accumulateFast(UnaryOperands const& aOperands, bool aIsSubtracted, ElementFunction aElement);
FastOutcome sumRunsFast(UnaryOperands const& aOperands, CollapseShape const& aShape, Summation aSummation,
                        ElementFunction aElement);
FastOutcome negateFast(UnaryOperands const& aOperands, ElementFunction aElement);

FastOutcome multiplyFast(BinaryOperands const& aOperands, bool aAccumulates, ElementFunction aElement);
FastOutcome squareMagnitudesFast(UnaryOperands const& aOperands, ElementFunction aElement);
FastOutcome dotProductFast(BinaryOperands const& aOperands, ElementFunction aElement);
/// The dimensions agree, and the output is stored in its own type. Its elements are numbered row by row. With a vector,
/// the products are collected there instead of logged, and replace the output; without one they are added to it.
FastOutcome multiplyMatricesFast(BinaryOperands const& aOperands, std::vector<double>* aProducts,
                                 ElementFunction aElement);

FastOutcome divideFast(BinaryOperands const& aOperands, ElementFunction aElement);
/// The plan is prepared for the types of the arrays.
FastOutcome reciprocalsFast(UnaryOperands const& aOperands, ReciprocalPlan const& aPlan, ElementFunction aElement);
