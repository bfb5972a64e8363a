/*
 * Lets a test run an n-dimensional interpolation from real-world numbers and read real-world
 * results back. `InterpolationCall` holds the settings; its `run` converts table, indices and
 * fractions to the chosen types, works out strides and limits, and calls `fxpKFInterpND`. That
 * function fetches its inputs through the `InputInfo` callbacks, which `TestInputs` answers from
 * stored arrays and the nested `Inputs` completes with the call's descriptors. Dimensions must be
 * added before the callbacks are used, since they hand out pointers into these containers.
 */
#pragma once

#include "fx1/fxp_util/valueArray.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/fx1/fxp_util/lookup/interpolation.h>

#include <algorithm>
#include <array>
#include <deque>
#include <optional>
#include <vector>

namespace lookupTest {

/// A block's inputs of an interpolation, which a test adds one by one.
struct TestInputs : InputInfo {
    struct Input {
        Input(fxpDataTypeProp const& aType, std::vector<double> const& aValues, double aLeast, double aMost)
            : values(aType, aValues), limits(aType, {aLeast, aMost})
        {
        }
        ValueArray values, limits;
    };

    // Any kind but `kFraction` selects the indices. A dimension without an entry makes `deque::at`
    // throw, for example a fraction requested when no fraction buffer was set up.
    Input& at(int aKind, unsigned int aDimension) { return (aKind == kFraction ? fractions : indices).at(aDimension); }
    double real(void const* aValue, int aKind, unsigned int aDimension)
    {
        return fxpScGetRealWorldValue(nullptr, aValue, getDataType(aKind, aDimension));
    }

    void const* getDataPointer(int aKind, unsigned int aDimension) override
    {
        return at(aKind, aDimension).values.data();
    }
    // The step is in bytes. Zero makes a single value serve all outputs: one index with three
    // fractions gives three results at the same index.
    unsigned int getDataIncrement(int aKind, unsigned int aDimension) override
    {
        fxpArrayProp_tag const& array = at(aKind, aDimension).values.fTag;
        return array.numElements > 1 ? array.elementSize : 0;
    }
    int getRangeCheck(int, unsigned int) override { return rangeMode; }
    unsigned int getNumInterpDims() override { return unsigned(work[kIndex].size()); }
    unsigned int getNumIndexOnlyDims() override { return unsigned(indices.size()) - getNumInterpDims(); }
    // Null tells the caller that there is no buffer of this kind. The pointer is into a vector, so
    // adding another work value can invalidate it.
    fxpScalarOversized* getWorkValues(int aKind) override { return work[aKind].empty() ? nullptr : work[aKind].data(); }
    bool isBelowMinimum(void const* aValue, int aKind, unsigned int aDimension) override
    {
        // Counts tests against the minimum only, including those with a null value.
        // `isAboveMaximum` doesn't count, so a pair of tests on one value adds one.
        ++rangeTests;
        return aValue != nullptr && real(aValue, aKind, aDimension) < at(aKind, aDimension).limits.values()[0];
    }
    bool isAboveMaximum(void const* aValue, int aKind, unsigned int aDimension) override
    {
        return aValue != nullptr && real(aValue, aKind, aDimension) > at(aKind, aDimension).limits.values()[1];
    }
    bool isAtMaximum(void const* aValue, int aKind, unsigned int aDimension, bool aIsForAbove) override
    {
        const double value = real(aValue, aKind, aDimension);
        // With `aIsForAbove` the limit isn't consulted: any nonzero value counts as being at the
        // maximum. Otherwise the value is compared with the stored limit, and equality is enough.
        return aIsForAbove ? value != 0.0 : value >= at(aKind, aDimension).limits.values()[1];
    }
    void const* getMinimum(int aKind, unsigned int aDimension) override { return at(aKind, aDimension).limits.data(); }
    void const* getMaximum(int aKind, unsigned int aDimension) override
    {
        ValueArray& limits = at(aKind, aDimension).limits;
        // The maximum is the second element of the limits, one element size in bytes past the
        // first.
        return static_cast<char const*>(limits.data()) + limits.fTag.elementSize;
    }
    fxpDataTypeProp const* getDataType(int aKind, unsigned int aDimension) override
    {
        return at(aKind, aDimension).values.fTag.dataType;
    }
    fxpBlockProperties* getProperties() override { return block; }
    fxpOperationChoices const* getOperationChoices() override { return &choices; }

    std::deque<Input> indices, fractions;
    std::array<std::vector<fxpScalarOversized>, 2> work;
    int rangeMode = kTestBoth, rangeTests = 0;
    fxpBlockProperties* block = nullptr;
    fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
};

/// The arguments of an interpolation as named fields, with real-world values for its arrays.
struct InterpolationCall {
    /// An input of one value doesn't advance. The dimensions without fractions come last, and only select.
    struct Dimension {
        unsigned long size;
        std::vector<double> indices, fractions = {};
    };
    struct Result {
        std::vector<double> values;
        std::array<int, 4> records;
        bool hasDiagnostic;
        int rangeTests;
    };
    /// A descriptor: its logging type, and its stored type where that differs.
    struct Types {
        fxpDataTypeProp logging;
        fxpDataTypeProp stored = logging;
    };
    // Fills the output beforehand, so elements that the call skips can be recognized in the
    // result.
    static constexpr double kUntouched = 77;

    fxpDataTypeProp tableType = kDoubleType, outType = tableType, fractionType = kDoubleType, indexType = s(32);
    std::optional<fxpDataTypeProp> indexWork = {}, fractionWork = {}; ///< the inputs' types by default
    std::optional<Types> intermediate = {}, difference = {}, higherDifference = {};
    HowLinInterp method = kUnsignedDifference, higherMethod = kUnsignedDifference;
    LookupIntrp interpolation = kInterpLinear;
    LookupExtrp extrapolation = kExtrapLinear;
    IndexingConvention_tag convention = kIndexStaysBelowLast;
    int rangeMode = InputInfo::kTestBoth;
    fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
    bool isTableComplex = false, isOutComplex = isTableComplex, hasFractionBuffer = true;
    bool reversesLevels = false, skipsEveryOther = false, startsAtSecond = false;

    /// In the table the first dimension counts fastest.
    Result run(std::vector<double> const& aTable, std::vector<Dimension> const& aDimensions,
               fxpBlockProperties* aBlock = nullptr, fxpBlockProperties* aIntermediateBlock = nullptr) const
    {
        // Without a separate block for intermediate results, the main one serves for both.
        Inputs inputs(*this, aIntermediateBlock != nullptr ? aIntermediateBlock : aBlock);
        inputs.block = aBlock;
        std::vector<unsigned long> strides, lastIndices;
        std::size_t count = 0, stride = 1;
        for (auto const& [size, indices, fractions] : aDimensions) {
            // An interpolating step also reads the entry after the index, so four entries allow
            // indices up to 2, unless the convention lets the index reach the last, 3. The `size >
            // 1` test keeps the unsigned subtraction from wrapping for a single entry, whose limit
            // is 0. A size must be at least one.
            const bool staysBelowLast = !fractions.empty() && convention != kIndexReachesLast && size > 1;
            inputs.indices.emplace_back(indexType, indices, 0, double(size - 1 - staysBelowLast));
            // Added even without a fraction buffer, because the dimension still has to count as
            // interpolating.
            if (!fractions.empty()) inputs.work[InputInfo::kIndex].emplace_back();
            if (!fractions.empty() && hasFractionBuffer) {
                inputs.fractions.emplace_back(fractionType, fractions, 0, 1);
                inputs.work[InputInfo::kFraction].emplace_back();
            }
            strides.push_back(stride);
            lastIndices.push_back(size - 1);
            // Sizes 2 and 4 give strides 1 and 2, and 8 for a third dimension, so entry (i, j, k)
            // lies at i + 2j + 8k.
            stride *= size;
            // The longest input sets the number of outputs; the others need as many values or just
            // one.
            count = std::max({count, indices.size(), fractions.size()});
        }
        // The level arrays cover interpolating dimensions only and may run backwards: strides {1,
        // 2, 8} with two such dimensions become {1, 2}, or {2, 1} when reversed. The full arrays
        // keep the order of the dimensions.
        std::vector<unsigned long> levelStrides = strides, levelLastIndices = lastIndices;
        for (auto* const perLevel : {&levelStrides, &levelLastIndices}) {
            perLevel->resize(inputs.getNumInterpDims());
            if (reversesLevels) std::ranges::reverse(*perLevel);
        }

        // These two arrays hold no values; only their tags are passed, to describe the types of
        // the work values.
        ValueArray table(tableType, aTable, isTableComplex), indices(indexWork.value_or(indexType), {});
        ValueArray fractions(fractionWork.value_or(fractionType), {});
        // Complex output and skipping each double the room: three complex outputs with skipping
        // need 12 values.
        ValueArray out(outType, std::vector(count << isOutComplex << skipsEveryOther, kUntouched), isOutComplex);
        // A record still at -1 in the result wasn't written by the call.
        std::array records = {-1, -1, -1, -1};
        tssvDiagnosticImpl* diagnostic = fxpKFInterpND(
            inputs, strides.data(), lastIndices.data(), levelStrides.data(), levelLastIndices.data(), out.data(),
            unsigned(count), &out.fTag, &indices.fTag, &fractions.fTag, static_cast<char const*>(table.data()),
            &table.fTag, interpolation, extrapolation, convention, &records[0], &records[1], &records[2], &records[3],
            reversesLevels, skipsEveryOther, startsAtSecond);
        // Noted before the diagnostic is discarded, since the pointer mustn't be used afterwards.
        const bool hasDiagnostic = diagnostic != nullptr;
        tssvDiscardDiagnostic(diagnostic);
        return {out.values(), records, hasDiagnostic, inputs.rangeTests};
    }

    /// One step between two values.
    double between(double aY0, double aY1, double aFraction, fxpBlockProperties* aBlock = nullptr,
                   fxpBlockProperties* aIntermediateBlock = nullptr) const
    {
        // Index 0 of two entries leaves the whole position to the fraction. Only the first value
        // is returned, so a test that cares about a diagnostic has to use `run`.
        return run({aY0, aY1}, {{2, {0}, {aFraction}}}, aBlock, aIntermediateBlock).values[0];
    }

private:
    struct Inputs final : TestInputs {
        Inputs(InterpolationCall const& aCall, fxpBlockProperties* aIntermediateBlock)
            : call(aCall), intermediateBlock(aIntermediateBlock)
        {
            // The base class answers from its own fields, so these settings are copied, while the
            // descriptors are read through the reference. The call must outlive this object.
            rangeMode = aCall.rangeMode;
            choices = aCall.choices;
        }
        fxpArrayProp_tag const* describe(std::optional<Types> const& aTypes)
        {
            // Null reports that the test chose no such descriptor. Otherwise each request appends
            // a new tag that points at the types inside the call.
            if (!aTypes) return nullptr;
            fxpArrayProp_Set_Scalar(&arrays.emplace_back(), false, &aTypes->logging, &aTypes->stored);
            return &arrays.back();
        }
        fxpArrayProp_tag const* getArrayPropDifference() override { return describe(call.difference); }
        fxpArrayProp_tag const* getArrayPropIntermediate() override { return describe(call.intermediate); }
        fxpArrayProp_tag const* getArrayPropInterDiff() override { return describe(call.higherDifference); }
        fxpBlockProperties* getIntermediateProperties() override { return intermediateBlock; }
        HowLinInterp getLinterpMethod() override { return call.method; }
        HowLinInterp getInterLinterpMethod() override { return call.higherMethod; }

        InterpolationCall const& call;
        fxpBlockProperties* const intermediateBlock;
        // A deque, because appending leaves earlier elements in place; the tags handed out before
        // must stay valid during the interpolation.
        std::deque<fxpArrayProp_tag> arrays;
    };
};

} // namespace lookupTest
