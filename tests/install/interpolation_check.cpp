/*
 * Interpolates in tiny tables of doubles whose results can be worked out by hand, and checks the
 * types chosen for fixed-point interpolation. OneDimension supplies the index, the fraction and
 * the work space that the interpolation asks for. The sine and cosine check also hands its two
 * values to the operation as outputs, so they serve as the link between finding the position and
 * interpolating.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <array>

using namespace ktvarnex;

namespace {

/// One dimension of doubles that is never out of range. It leaves the intermediate types at their defaults.
struct OneDimension final : InputInfo {
    // The kind selects the entry, 0 for the index and 1 for the fraction. Both arrays have two
    // entries, so no other kind may be passed. The dimension is ignored as there is only one.
    void const* getDataPointer(int aKind, unsigned int) override { return &values[aKind]; }
    // A step of 0 keeps every output element on the same index and fraction.
    unsigned int getDataIncrement(int, unsigned int) override { return 0; }
    int getRangeCheck(int, unsigned int) override { return kTestNone; }
    unsigned int getNumInterpDims() override { return 1; }
    unsigned int getNumIndexOnlyDims() override { return 0; }
    fxpScalarOversized* getWorkValues(int aKind) override { return &work[aKind]; }
    bool isBelowMinimum(void const*, int, unsigned int) override { return false; }
    bool isAboveMaximum(void const*, int, unsigned int) override { return false; }
    bool isAtMaximum(void const*, int, unsigned int, bool) override { return false; }
    void const* getMaximum(int, unsigned int) override { return nullptr; }
    void const* getMinimum(int, unsigned int) override { return nullptr; }
    fxpDataTypeProp const* getDataType(int, unsigned int) override { return &kDoubleType; }
    fxpBlockProperties* getProperties() override { return nullptr; }
    fxpOperationChoices const* getOperationChoices() override { return &choices; }

    double values[2] = {0, 0.25}; ///< the index and the fraction
    fxpScalarOversized work[2] = {};
    fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
};

constexpr double kTable[] = {0, 8}, kPoints[] = {0, 0.25};

fxpArrayProp_tag doubles(std::uint64_t aCount)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, &kDoubleType, &kDoubleType);
    array.numElements = aCount;
    return array;
}

const Check interpolation("interpolation", [] {
    OneDimension inputs;
    const fxpArrayProp_tag one = doubles(1), two = doubles(2);
    const unsigned long stride = 1, last = 1;
    double out = 0;
    // The same record serves all four record arguments. It must keep its -1, as nothing goes out
    // of range or overflows here.
    int record = -1;
    return fxpKFInterpND(inputs, &stride, &last, &stride, &last, &out, 1, &one, &one, &one,
                         reinterpret_cast<char const*>(kTable), &two, kInterpLinear, kExtrapClip, kIndexStaysBelowLast,
                         &record, &record, &record, &record, false, false, false) == nullptr &&
           out == 2 && record == -1;
});

const Check types("interpolation types", [] {
    const fxpBlockProperties block;
    const fxpProdHardware target(HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO);
    const fxpDataTypeProp table = makeFixedPoint(true, 16, -4), fraction = makeFixedPoint(false, 8, -8);
    fxpDataTypeProp intermediate, difference;
    HowLinInterp method;
    fxpGetInterpIntermediate(&block, &table, &fraction, &table, 1, &intermediate);
    fxpMakeDifferenceType(&block, &table, &fraction, &intermediate, &difference, &method);
    // The exponents of table and fraction add up: -4 and -8 give -12.
    return sameType(intermediate, makeFixedPoint(true, 32, -12)) && difference.wordLength == 32 &&
           method == kSignedDifference && fxpGetContainerSize(&block, 12) == 16 &&
           fxpGetDifferenceTypeContainerWordLength(&target, true, 32) == 64;
});

const Check sines("sine and cosine from a table", [] {
    // Each call gets fresh inputs, because the operation receives writable pointers to the index
    // and the fraction and also the object that reads them back.
    const auto call = [](auto* aOperation, auto*... aOutputs) {
        OneDimension inputs;
        const fxpArrayProp_tag one = doubles(1), two = doubles(2);
        // The angle is in turns, and the table covers the quarter turn from 0 to 0.25.
        const double angle = -0.0625;
        aOperation(nullptr, nullptr, aOutputs..., &one, &angle, &one, nullptr, nullptr,
                   reinterpret_cast<char*>(&inputs.values[0]), one, reinterpret_cast<char*>(&inputs.values[1]), one,
                   kPoints, two, &one, inputs.choices, false, nullptr, kTable, 0, 1, 0, inputs, two, one, one, one,
                   false);
    };
    std::array<double, 6> out = {};
    call(fxpLUTSin, &out[0]);
    call(fxpLUTCos, &out[1]);
    call(fxpLUTSinCos, &out[2], &out[3]);
    call(fxpLUTcExp, &out[4]);
    // For the sine, 0.0625 lies a quarter of the way along the table, giving 2, and the negative
    // angle makes it -2. The cosine looks up 0.25 - 0.0625 = 0.1875, three quarters of the way,
    // giving 6. The complex exponential stores the cosine first, then the sine.
    return out == std::array<double, 6>{-2, 6, -2, 6, 6, -2};
});

} // namespace
