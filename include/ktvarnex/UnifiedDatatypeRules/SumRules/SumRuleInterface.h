#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/UnifiedDatatypeRules/DatatypeRuleBaseInterface.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// The output type and the accumulator type of a sum. The caller fills a front end and lets a rule write into it:
///
///     SumRuleInterface sum;
///     sum.setClient(client);
///     sum.addInput(0, 2, firstType, FXP_SIGN_PLUS, {1}, false, false);
///     sum.addInput(1, 2, secondType, FXP_SIGN_MINUS, {1}, false, false);
///     sum.setRule(SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
///     sum.computeOutputType();
///     const SignalType type = sum.getOutputType();

namespace fixed::fi {

struct KTVARNEX_API maxSumWordLengthExceeded : resource_core::BaseMsgID {
    maxSumWordLengthExceeded(long aMaximum, long aWordLength)
        : BaseMsgID("fixed:fi", "maxSumWordLengthExceeded", std::int64_t{aMaximum}, std::int64_t{aWordLength})
    {
    }
};

} // namespace fixed::fi

namespace DatatypeRules {

/// Which elements a sum with a single input adds up.
enum class SumOver : std::int32_t {
    LeadingDimension = 0, ///< those along the first dimension that is longer than 1
    SpecifiedDimension = 1,
    AllDimensions = 2,
};

/// Whether the accumulator holds every exact sum, or had to drop bits to fit the target.
enum class SumAccumulatorAnalysis : std::int32_t { FullPrecision = 0, BitsDiscarded = 1 };

class SumRuleInterface;

/// A rule has no state: it reads a front end and stores its result there. While an input type is unknown, it leaves the
/// front end unchanged.
class KTVARNEX_API SumRuleBase {
public:
    virtual ~SumRuleBase();
    virtual std::u16string getName() const = 0;
    virtual void computeOutputType(SumRuleInterface* aSum) = 0;
    virtual void computeAccumulatorType(SumRuleInterface* aSum) = 0;
};

/// Copies share their inputs and their client: what is added to one is added to all.
class KTVARNEX_API SumRuleInterface : public DatatypeRuleBaseInterface {
public:
    SumRuleInterface() = default;
    ~SumRuleInterface() override;

    /// Clears the inputs, the client, the archetypes, the summed dimension, the operation choices and the fixed-point
    /// mode. It keeps the rule, the results, the maximum word length and `getIsOutDtViaSameAsAccum`. Most rules don't
    /// replace a known result, so clear both types before reusing the object.
    void reset();

    void setRule(std::shared_ptr<SumRuleBase> const& aRule) { fRule = aRule; }
    std::shared_ptr<SumRuleBase> getRule() const { return fRule; }
    // Both throw `fxpGeneralMsg` when there is no rule.
    void computeOutputType();
    void computeAccumulatorType();

    // The results.

    void setOutputType(SignalType const& aType) { fOutputType = aType; }
    SignalType const& getOutputType() const { return fOutputType; }
    bool isOutputTypeKnown() const { return fOutputType.has_value(); }
    void setAccumulatorType(SignalType const& aType) { fAccumulatorType = aType; }
    SignalType const& getAccumulatorType() const { return fAccumulatorType; }
    bool isAccumulatorTypeKnown() const { return fAccumulatorType.has_value(); }
    /// Only the rule of the Sum block stores an analysis.
    void setAccumulatorAnalysis(ktboost::optional<SumAccumulatorAnalysis> aAnalysis) { fAnalysis = aAnalysis; }
    ktboost::optional<SumAccumulatorAnalysis> getAccumulatorAnalysis() const { return fAnalysis; }

    // Settings for the `Fi` rules of `legacySumRules.h`. An "archetype" is a type that the caller specifies as a
    // pattern: the rule takes the word length or the scaling of its result from it.

    void setOutputArchetype(SignalType const& aType) { fOutputArchetype = aType; }
    SignalType const& getOutputArchetype() const { return fOutputArchetype; }
    void setAccumulatorArchetype(SignalType const& aType) { fAccumulatorArchetype = aType; }
    SignalType const& getAccumulatorArchetype() const { return fAccumulatorArchetype; }
    void setMaxSumWordLength(ktboost::optional<int> aWordLength) { fMaxWordLength = aWordLength; }
    ktboost::optional<int> getMaxSumWordLength() const { return fMaxWordLength; }
    /// Throws if a fixed-point or scaled-double type is longer than `getMaxSumWordLength`, or shorter than 1 bit
    /// (unsigned) or 2 bits (signed).
    void sumWordLengthOutOfBoundsThrows(fxpDataTypeProp const& aType) const;

    // Settings for `SumRuleLegacySumBlock`.

    void setOperationChoices(ktboost::optional<fxpOperationChoices> const& aChoices) { fChoices = aChoices; }
    ktboost::optional<fxpOperationChoices> getOperationChoices() const { return fChoices; }
    /// True asks for an output of the accumulator's type.
    void setIsOutDtViaSameAsAccum(ktboost::logic::tribool aIsSame) { fIsOutputAccumulator = aIsSame; }
    ktboost::logic::tribool getIsOutDtViaSameAsAccum() const { return fIsOutputAccumulator; }
    /// With indeterminate, `isInFixedPointMode` derives the mode from the input types.
    void setIsInFixedPointMode(ktboost::logic::tribool aIsFixedPoint) { fIsFixedPointMode = aIsFixedPoint; }
    ktboost::logic::tribool getIsInFixedPointMode() const { return fIsFixedPointMode; }

    /// Returns the value given to `setIsInFixedPointMode`, or `computeIsInFixedPointMode` if that is indeterminate.
    bool isInFixedPointMode() const;
    /// Derives the mode from the known input types. If they mix fixed and floating point, `getFixedOpFloatingYields`
    /// decides.
    bool computeIsInFixedPointMode() const;
    /// Returns true if no known input type is double, single or half.
    bool areAllInputsFixedPoint() const;
    /// Returns true if every known input type is double, single or half. Pass the result of `areAllInputsFixedPoint`.
    bool areAllInputsFloatingPoint(bool aAreAllFixedPoint) const;

    // These choose which elements of a single input are summed. By default all are.

    void setSumOver(ktboost::optional<SumOver> const& aSumOver) { fSumOver = aSumOver; }
    ktboost::optional<SumOver> getSumOver() const { return fSumOver; }
    // The dimension is used under `SumOver::SpecifiedDimension` only. A negative index selects
    // `SumOver::AllDimensions`.
    void setDimensionToSumOverOneBasedIndex(ktboost::optional<unsigned long> const& aIndex) { fDimension = aIndex; }
    void setDimensionToSumOverOneBasedIndex(unsigned long aIndex) { fDimension = aIndex; }
    void setDimensionToSumOverOneBasedIndex(int aIndex);
    void setDimensionToSumOverZeroBasedIndex(ktboost::optional<unsigned long> const& aIndex);
    void setDimensionToSumOverZeroBasedIndex(unsigned long aIndex) { fDimension = aIndex + 1; }
    void setDimensionToSumOverZeroBasedIndex(int aIndex);
    ktboost::optional<unsigned long> getDimensionToSumOverOneBasedIndex() const { return fDimension; }
    ktboost::optional<unsigned long> getDimensionToSumOverZeroBasedIndex() const;

    /// Returns the number of additions that sum up the elements of the first input; an unknown length counts as 1.
    /// Throws `fxpGeneralMsg` for 2^63 addends or more, and when the specified dimension is missing or 0.
    unsigned long getNumberOfSumsForOneInput() const;
    /// Returns the number of additions needed for one element of the output.
    unsigned long getNumberOfSums() const;
    unsigned long getNumberOfAddends() const { return getNumberOfSums() + 1; }
    /// Returns one entry for each input. It is empty where the operator is neither plus nor minus.
    std::vector<ktboost::optional<fxpSign>> getSigns() const;

    /// Returns the first known length above 1, or 1 if there is none.
    static unsigned long find_leading_dimension(ktvarnex::SignalDimensions const& aDimensions);
    /// Returns the length at a one-based index, or 1 if it is unknown or past the last dimension. Index 0 throws
    /// `fxpGeneralMsg`.
    static unsigned long get_specified_dimension(ktvarnex::SignalDimensions const& aDimensions, unsigned long aIndex);

private:
    std::shared_ptr<SumRuleBase> fRule;
    SignalType fOutputType, fAccumulatorType;
    ktboost::optional<SumAccumulatorAnalysis> fAnalysis;
    SignalType fOutputArchetype, fAccumulatorArchetype;
    ktboost::optional<int> fMaxWordLength;
    ktboost::optional<fxpOperationChoices> fChoices;
    ktboost::logic::tribool fIsOutputAccumulator = ktboost::logic::indeterminate;
    ktboost::logic::tribool fIsFixedPointMode = ktboost::logic::indeterminate;
    ktboost::optional<SumOver> fSumOver;
    ktboost::optional<unsigned long> fDimension; ///< one-based
};

} // namespace DatatypeRules
