/*
 * Selects the output type of a sum and the type of its accumulator. For the accumulator, floating
 * cases are settled by promotion alone. Otherwise the inputs are measured in units of the output,
 * SumRange follows the lowest and highest partial sums through them in order, and the resulting
 * bounds are turned back into a type with the output's slope and bias. That type is then fitted to
 * the hardware's words. Signs and inputs are matched by index throughout.
 */
#include <ktvarnex/fx1/fxp_util/selection/sumTypes.h>

#include "client/clientQueries.h"
#include "dataTypeUtil/promotionSteps.h"
#include "dataTypeUtil/referenceScaling.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/ExactValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/exception.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/commonType.h>
#include <ktvarnex/dataTypeUtil/quantize.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/dataTypeUtil/typeRelations.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

using VARNEX::FxpVector;

tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aOutType,
                                                 FxpVector<fxpDataTypeProp> const& aInputs)
{
    return fxpDataTypeOvercoatProps(&aClient, aInputs, makeOvercoatOptions(OvercoatOptions::SumSpecialMode))
        .getOvercoatDataType(&aOutType, nullptr);
}

tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                 fxpDataTypeProp const* aInputs, int aCount)
{
    // The count is cast to an unsigned size, so it must not be negative.
    return fxpSelectSumBlockOutDataType(aClient, *aOutType, FxpVector<fxpDataTypeProp>(std::size_t(aCount), aInputs));
}

namespace {

double netBiasOf(FxpVector<fxpDataTypeProp> const& aInputs, FxpVector<fxpSign> const& aSigns,
                 fxpDataTypeProp const& aOutType)
{
    // The output's bias is subtracted because the accumulator carries that same bias. With input
    // biases 3 and 1, signs plus and minus, an output bias of 0 and a slope of 0.5, the result is
    // (3 - 1) / 0.5 = 4 units.
    double bias = -aOutType.bias;
    for (std::size_t index = 0; index < aInputs.size(); ++index)
        bias += aSigns[index] == FXP_SIGN_MINUS ? -aInputs[index].bias : aInputs[index].bias;
    return bias / totalSlope(aOutType);
}

/// The inputs without their biases, as binary-point types in units of the output. Equal inputs, which may be the many
/// elements of one signal, get one entry for all.
tssvDiagnosticImpl* measureInputs(VarnexClientInterface& aClient, FxpVector<fxpDataTypeProp> const& aInputs,
                                  fxpDataTypeProp const& aOutType, std::vector<fxpDataTypeProp>& aTypes)
{
    // The minimum keeps an empty list at zero entries, so that no first element is read.
    const std::size_t count = aInputs.areAllElementsSame() ? std::min<std::size_t>(aInputs.size(), 1) : aInputs.size();
    for (std::size_t index = 0; index < count; ++index) {
        fxpDataTypeProp const& input = aInputs[index];
        // Equal neighbours reuse the measured type but still get their own entry, which keeps the
        // list in step with the signs.
        if (index > 0 && sameType(input, aInputs[index - 1])) {
            aTypes.push_back(aTypes.back());
            continue;
        }
        // Subtracting exponents and dividing slope factors gives the step relative to the output.
        // An input exponent of -4 against an output exponent of -2 becomes -2, a quarter of an
        // output step.
        fxpDataTypeProp relative =
            makeFixedPoint(isSigned(input), input.wordLength, input.fixedExponent - aOutType.fixedExponent,
                           input.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor);
        tssvDiagnosticImpl* const diagnostic = reportExceptions(aClient, [&] {
            // The quotient of two slope factors can fall below 1, as 1.0 / 1.6 = 0.625 does, so
            // the slope is normalized before a binary-point type is chosen.
            VARNEX::slopeNormalize(aClient, &relative);
            VARNEX::selectRadixDataTypeMax(aClient, &aTypes.emplace_back(), &relative);
        });
        if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
    }
    return nullptr;
}

/// Shortens a type to a limit, or to the reference if that is longer, and returns whether it dropped any bit.
bool cut(fxpDataTypeProp& aType, fxpDataTypeProp const& aReference, unsigned int aLimit)
{
    const int before = aType.wordLength;
    VARNEX::discardBitsForMaxSize(int(aLimit), &aType, &aReference, nullptr, nullptr, nullptr);
    return aType.wordLength != before;
}

/// The lower or upper bound of the partial sums, in units of the output, and the type that holds it. The value has the
/// type's precision, except that the net bias of a scaled double may be finer.
struct Bound {
    Bound(Integer const& aValue, fxpDataTypeProp const& aType) : value{aValue, aType}, type(aType) {}
    Bound(mpr::ExactValue const& aValue, fxpDataTypeProp const& aType) : value(aValue), type(aType) {}

    /// Drops the most significant bits that the value doesn't use.
    void shrink()
    {
        // The complement of a negative value counts the bits that two's complement needs: -128
        // becomes 127, which takes 7 bits, and the sign makes 8.
        const int length = int((value.value < 0 ? ~value.value : value.value).length());
        // Zero gets two bits whatever the sign. The minimum of 1 covers -1, whose complement is 0
        // and has no bits of its own.
        type.wordLength = value.value.sign() == 0 ? 2 : std::max(length, 1) + isSigned(type);
    }

    mpr::ExactValue value;
    fxpDataTypeProp type;
};

/// Follows the interval of partial sums, input by input.
class SumRange {
public:
    SumRange(FxpVector<fxpDataTypeProp> const& aTypes, FxpVector<fxpSign> const& aSigns, double aNetBias,
             fxpModeDataType aMode, fxpDataTypeProp const& aOutType);
    fxpDataTypeProp accumulatorType(VarnexClientInterface const& aClient, fxpModeOverflow aOverflow);
    bool areBitsDiscarded() const { return fAreBitsDiscarded; }

private:
    void add(Bound& aBound, Integer const& aValue, fxpDataTypeProp const& aInput, bool aIsSubtracted);

    const fxpModeDataType fMode;
    // Kept as a reference, so the output type must outlive this object.
    fxpDataTypeProp const& fOutType;
    Bound fLow{0, makeFixedPoint(false, 1)}, fHigh = fLow;
    bool fAreBitsDiscarded = false;
    bool fHasLostSign = false; ///< the limit of 128 bits made a bound unsigned, which clips it at 0
};

SumRange::SumRange(FxpVector<fxpDataTypeProp> const& aTypes, FxpVector<fxpSign> const& aSigns, double aNetBias,
                   fxpModeDataType aMode, fxpDataTypeProp const& aOutType)
    : fMode(aMode), fOutType(aOutType)
{
    const std::size_t count = aTypes.size();
    // It stays equal to the count when no input is chosen, and then the loop below adds every
    // input.
    std::size_t start = count; // the input whose range the bounds begin with
    if (aNetBias != 0.0) {
        constexpr double kMost = std::numeric_limits<double>::max();
        // NaN counts as no bias and infinities are pulled to the largest finite double, since the
        // exact value below needs a finite number.
        const double finite = std::isnan(aNetBias) ? 0.0 : std::clamp(aNetBias, -kMost, kMost);
        fxpDataTypeProp type = makeType(fMode, true, 16);
        fxpGetSmallestDTFromRwvDbl(finite, &type);
        // The bias shifts the interval without widening it, so both bounds begin at the same
        // point.
        fLow = fHigh = {mpr::exactFloat(finite), type};
    } else {
        // The first input that isn't subtracted can serve as the starting interval without being
        // negated. If all are subtracted, the bounds keep their initial zero.
        for (start = 0; start < count && aSigns[start] == FXP_SIGN_MINUS;) ++start;
        if (start < count) {
            fLow = {mpr::minStored<Integer>(aTypes[start]), aTypes[start]};
            fHigh = {mpr::maxStored<Integer>(aTypes[start]), aTypes[start]};
        }
    }
    for (std::size_t index = 0; index < count; ++index) {
        // This also passes over the shrinking step below when the starting index is 3, 7 and so
        // on.
        if (index == start) continue;
        fxpDataTypeProp const& type = aTypes[index];
        const Integer minimum = mpr::minStored<Integer>(type), maximum = mpr::maxStored<Integer>(type);
        const bool isSubtracted = aSigns[index] == FXP_SIGN_MINUS;
        // A subtracted input lowers the low bound by its maximum and the high bound by its
        // minimum. From 0, subtracting an unsigned 8-bit integer gives the bounds -255 and 0.
        add(fLow, isSubtracted ? maximum : minimum, type, isSubtracted);
        add(fHigh, isSubtracted ? minimum : maximum, type, isSubtracted);
        // Between two calls of `shrink` the bounds grow by a bit an input. Where 128 bits are too few, the number of
        // these calls decides which bits are cut off, and so the type of the sum.
        if (index % 4 == 3) {
            fLow.shrink();
            fHigh.shrink();
        }
    }
    fLow.shrink();
    fHigh.shrink();
}

void SumRange::add(Bound& aBound, Integer const& aValue, fxpDataTypeProp const& aInput, bool aIsSubtracted)
{
    // This refers into aBound, so it must not be read after aBound is assigned at the end.
    fxpDataTypeProp const& bound = aBound.type;
    const bool hasSign = isSigned(bound) || isSigned(aInput) || aIsSubtracted;
    // The tops are computed in 64 bits. An unsigned operand gets an extra bit when the other one
    // is signed, because its full magnitude must fit beside a sign.
    const std::int64_t boundTop =
        std::int64_t{bound.fixedExponent} + bound.wordLength + (!isSigned(bound) && isSigned(aInput));
    const std::int64_t inputTop =
        std::int64_t{aInput.fixedExponent} + aInput.wordLength + (hasSign && !isSigned(aInput));
    const int exponent = std::min(bound.fixedExponent, aInput.fixedExponent);
    // The extra 1 takes the carry. Signed 8-bit types with exponents 0 and -4 have tops 8 and 4,
    // so the sum gets 8 + 1 + 4 = 13 bits with exponent -4.
    fxpDataTypeProp type = makeFixedPoint(hasSign, int(std::max(boundTop, inputTop) + 1 - exponent), exponent);
    // The bounds are in units of the output, so the reference is the output's stored integer type
    // and not its scaled type.
    fAreBitsDiscarded |= cut(type, toStoredIntegerType(fOutType), FXP_MAX_BITS);
    fHasLostSign |= hasSign && !isSigned(type);

    const auto castToType = [&](mpr::ExactValue const& aExact) {
        return mpr::cast(aExact, type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
    };
    // Both operands are brought to the new type first, so that their integers have the same units:
    // 5 with exponent 0 becomes 80 with exponent -4.
    const Integer first = castToType(aBound.value), second = castToType({aValue, aInput});
    // Saturating keeps the bound inside a type that was cut, instead of letting it wrap to the
    // other end.
    aBound = {mpr::fit(aIsSubtracted ? first - second : first + second, type, FXP_OVERFLOW_SATURATE).value, type};
}

fxpDataTypeProp SumRange::accumulatorType(VarnexClientInterface const& aClient, fxpModeOverflow aOverflow)
{
    std::int64_t top = std::max(magnitudeTop(fLow.type), magnitudeTop(fHigh.type));
    // The bounds don't show the negative sums that were clipped. If these wrap, they need every bit of the output.
    if (fHasLostSign && aOverflow != FXP_OVERFLOW_SATURATE) top = std::max<std::int64_t>(top, fOutType.wordLength);

    const bool hasSign = isSigned(fLow.type) || isSigned(fHigh.type);
    const int exponent = std::min(fLow.type.fixedExponent, fHigh.type.fixedExponent);
    // The sign bit is added to the magnitude bits: a top of 9, an exponent of -4 and a sign give 9
    // + 4 + 1 = 14 bits. Adding the output's exponent leaves the units of the output again.
    fxpDataTypeProp type = makeType(fMode, hasSign, int(top - exponent + hasSign), exponent + fOutType.fixedExponent,
                                    fOutType.slopeAdjustmentFactor, fOutType.bias);
    fAreBitsDiscarded |= cut(type, fOutType, FXP_MAX_BITS);

    fxpProdHardware const& hardware = hardwareOf(aClient);
    const bool hasTarget = !aClient.isNullClient();
    if (hasTarget && hardware.isHWDeviceTypeMicropcessor()) {
        const unsigned int nominal = hardware.getHWIntegerWordlengths()->getBitsPerNominalInteger();
        // A saturating sum skips this cut, as its upper bits show whether the output overflows.
        // Bits dropped here are not recorded in fAreBitsDiscarded.
        if (aOverflow != FXP_OVERFLOW_SATURATE) cut(type, fOutType, nominal);
        // The word grows to its container and at least to the nominal integer: 14 bits in a 16-bit
        // container become 32 where the nominal integer has 32.
        type.wordLength = std::max(containerOf(hardware, type.wordLength), int(nominal));
    }
    // Growing to a container may pass the longest word, so the limit is applied last. Without a
    // target, the client's maximum word length takes its place.
    fAreBitsDiscarded |= cut(type, fOutType, hasTarget ? longestWordOf(aClient) : aClient.getMaxSupportedWordLength());
    return type;
}

} // namespace

tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aAccumulator,
                                                          fxpDataTypeProp const& aOutType,
                                                          FxpVector<fxpDataTypeProp> const& aInputs,
                                                          FxpVector<fxpSign> const& aSigns,
                                                          fxpOperationChoices const& aChoices, bool& aAreBitsDiscarded)
{
    using namespace DatatypeRules;
    // Cleared first, so that the floating and the failing returns leave it false too.
    aAreBitsDiscarded = false;
    const CommonScaling common = findCommonScaling(aClient, aInputs);
    FloatPromotion promotion = common.promotion;
    // A scaled double output doesn't take part in the promotion; only a true floating type does.
    if (isTrueFloat(aOutType))
        promotion = combineForOperation(&aClient, promotion, operationPromotionOf(&aClient, aOutType));
    if (promotion.needPromoteToFloat()) {
        aAccumulator = floatingType(combineForOperation(&aClient, promotion, promotion).priority);
        return nullptr;
    }
    // From here on the signs are read by input index, so the two lists must be equally long. The
    // floating return above doesn't need them.
    if (aSigns.size() != aInputs.size())
        fl_diag_terminate("numInputs == mInputTypes.size()", __FILE__, __LINE__, __func__);

    std::vector<fxpDataTypeProp> types;
    tssvDiagnosticImpl* const diagnostic = measureInputs(aClient, aInputs, aOutType, types);
    if (diagnostic != nullptr || aClient.getHoldErrorFlag()) return diagnostic;
    // A single measured type stands for all inputs and is expanded again, so that its list matches
    // the signs.
    const auto measured = types.size() == 1 ? FxpVector(aInputs.size(), types.front()) : FxpVector(std::move(types));
    SumRange range(measured, aSigns, netBiasOf(aInputs, aSigns, aOutType), common.mode, aOutType);
    aAccumulator = range.accumulatorType(aClient, aChoices.overflow);
    // Read after accumulatorType, which can still set the flag when it cuts the final type.
    aAreBitsDiscarded = range.areBitsDiscarded();
    return nullptr;
}

tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aAccumulator,
                                                          fxpDataTypeProp const* aOutType,
                                                          fxpDataTypeProp const* aInputs, fxpSign const* aSigns,
                                                          long aCount, fxpOperationChoices const* aChoices,
                                                          bool* aAreBitsDiscarded)
{
    const std::size_t count = std::size_t(aCount);
    return fxpSelectSumBlockIntermediateDataType(aClient, *aAccumulator, *aOutType,
                                                 FxpVector<fxpDataTypeProp>(count, aInputs),
                                                 FxpVector<fxpSign>(count, aSigns), *aChoices, *aAreBitsDiscarded);
}

tssvDiagnosticImpl* fxpSelectPrelookupBlockSubtractionDataType(fxpBlockProperties* aBlock,
                                                               fxpDataTypeProp const* aBreakpointType,
                                                               fxpDataTypeProp const* aInputType,
                                                               fxpDataTypeProp* aOutType, fxpOperationChoices aChoices)
{
    fxpDataTypeProp reference = *aBreakpointType;
    // A type isn't cut shorter than its reference, so the longest word here keeps the limits in
    // `cut` from shortening the difference. The breakpoint's scaling still sets the units.
    reference.wordLength = FXP_MAX_BITS;
    // Saturation keeps the difference from being cut to the nominal integer. The choices were
    // passed by value, so the caller's copy doesn't change.
    aChoices.overflow = FXP_OVERFLOW_SATURATE;
    bool unused;
    VarnexClientInterface& client =
        clientOf(aBlock) != nullptr ? clientOrNullClient(aBlock) : FxpClientCalvaneHost::getInstance();
    return fxpSelectSumBlockIntermediateDataType(client, *aOutType, reference,
                                                 FxpVector<fxpDataTypeProp>{*aInputType, *aBreakpointType},
                                                 FxpVector<fxpSign>{FXP_SIGN_PLUS, FXP_SIGN_MINUS}, aChoices, unused);
}
