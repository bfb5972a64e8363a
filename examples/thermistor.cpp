// A thermistor on a 12-bit converter. `fxpPreLookup` finds each code between two points of a table, and `fxpKFInterpND`
// interpolates the temperature there.

#include "StrictClient.h"
#include "describe.h"

#include <ktvarnex/ktvarnex.h>

#include <cstdio>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

using namespace ktvarnex;

const fxpDataTypeProp kCodeType = makeFixedPoint(false, 12), kIndexType = makeFixedPoint(false, 8);
const fxpDataTypeProp kTenthsType = makeFixedPoint(true, 16); // tenths of a degree Celsius
const fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

/// The temperatures at the codes 0, 128, 256, ..., 4096.
const std::uint16_t kFirstCode = 0, kSpacing = 128;
const std::int16_t kTable[] = {1570, 1293, 1016, 866, 763, 685, 621,  567,  520,  477,  439,
                               403,  370,  338,  308, 278, 250, 222,  194,  167,  139,  111,
                               83,   53,   22,   -11, -47, -87, -132, -186, -256, -364, -472};

/// Holds the indices and fractions on their way from the prelookup to the interpolation, and answers what the latter
/// asks about them. They are never out of range, so they need no tests and no limits.
struct Positions final : InputInfo {
    /// Lets the library propose the types.
    Positions(fxpBlockProperties* aBlock, std::size_t aCount) : block(aBlock)
    {
        fxpDataTypeProp const* const code = &kCodeType;
        fxpDetermineCommonFractionDataType(1, &code, &code, &kTenthsType, &kTenthsType, &fractionType);
        fxpGetInterpIntermediate(block, &kTenthsType, &fractionType, &kTenthsType, 1, &resultType);
        fxpMakeDifferenceType(block, &kTenthsType, &fractionType, &resultType, &differenceType, &method);

        arrays[kIndex] = describe(kIndexType, aCount);
        arrays[kFraction] = describe(fractionType, aCount);
        for (const int kind : {kIndex, kFraction}) data[kind].resize(aCount * arrays[kind].elementSize);
        result = describe(resultType, 1);
        difference = describe(differenceType, 1);
    }
    Positions(Positions const&) = delete; // the descriptors point at the types

    void const* getDataPointer(int aKind, unsigned int) override { return data[aKind].data(); }
    unsigned int getDataIncrement(int aKind, unsigned int) override { return arrays[aKind].elementSize; }
    fxpDataTypeProp const* getDataType(int aKind, unsigned int) override { return arrays[aKind].dataType; }
    fxpScalarOversized* getWorkValues(int aKind) override { return &work[aKind]; }
    unsigned int getNumInterpDims() override { return 1; }
    unsigned int getNumIndexOnlyDims() override { return 0; }

    int getRangeCheck(int, unsigned int) override { return kTestNone; }
    bool isBelowMinimum(void const*, int, unsigned int) override { return false; }
    bool isAboveMaximum(void const*, int, unsigned int) override { return false; }
    // "No" suits linear interpolation only. With "below" or "above", the last value of the table would be lost.
    bool isAtMaximum(void const*, int, unsigned int, bool) override { return false; }
    void const* getMaximum(int, unsigned int) override { return nullptr; }
    void const* getMinimum(int, unsigned int) override { return nullptr; }

    fxpBlockProperties* getProperties() override { return block; }
    fxpOperationChoices const* getOperationChoices() override { return &kChoices; }
    fxpArrayProp_tag const* getArrayPropIntermediate() override { return &result; }
    fxpArrayProp_tag const* getArrayPropDifference() override { return &difference; }
    HowLinInterp getLinterpMethod() override { return method; }

    fxpBlockProperties* block;
    fxpDataTypeProp fractionType, resultType, differenceType;
    HowLinInterp method;
    fxpArrayProp_tag arrays[2], result, difference;
    std::vector<char> data[2];
    fxpScalarOversized work[2];
};

static std::string name(fxpDataTypeProp const& aType) { return fxpDataTypeToIdentifierString(&aType); }

int main()
{
    const std::uint16_t codes[] = {300, 1000, 2048, 3000, 3333, 3900};
    std::int16_t tenths[std::size(codes)];
    const fxpArrayProp_tag in = describe(kCodeType, std::size(codes)), out = describe(kTenthsType, std::size(codes));
    const fxpArrayProp_tag table = describe(kTenthsType, std::size(kTable));
    const unsigned long last = std::size(kTable) - 1, stride = 1;

    fxpBlockProperties block;
    block.setFxpClientProp(new StrictClient({HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO})); // takes it over
    Positions positions(&block, std::size(codes));
    auto& [indices, fractions] = positions.data;
    auto& [indexArray, fractionArray] = positions.arrays;

    // Evenly spaced points need no vector: the first one and their distance are enough.
    const bool isIndexOnly = false, isInterleaved = false, startsAtPrevious = false, staysBelowLast = true;
    const bool isUnordered = false;
    bool isOutOfRange = false;
    fxpPreLookup(&block, &block, indices.data(), &indexArray, nullptr, nullptr, fractions.data(), &fractionArray,
                 &isOutOfRange, codes, &in, nullptr, &in, &kChoices, kSearchEven, kInterpLinear, kExtrapClip,
                 isIndexOnly, isInterleaved, 0, startsAtPrevious, last, staysBelowLast, isUnordered, nullptr,
                 &kFirstCode, &kSpacing, 0);

    int problem = -1; // nothing is tested, so none is recorded
    const std::unique_ptr<tssvDiagnosticImpl> error(
        fxpKFInterpND(positions, &stride, &last, &stride, &last, tenths, std::size(codes), &out, &indexArray,
                      &fractionArray, reinterpret_cast<char const*>(kTable), &table, kInterpLinear, kExtrapClip,
                      kIndexStaysBelowLast, &problem, &problem, &problem, &problem, false, false, false));
    if (error) throw std::runtime_error(error->fText);

    std::printf("Proposed types: fraction %s, difference %s, result %s\n", name(positions.fractionType).c_str(),
                name(positions.differenceType).c_str(), name(positions.resultType).c_str());
    for (std::size_t index = 0; index < std::size(codes); ++index)
        std::printf("code %4d: %5.1f degrees\n", codes[index], tenths[index] / 10.0);
}
