#include <ktvarnex/mpr/designRange/DesignRangeCheck.h>

#include "fx1/fxp_util/scalar/elementCasts.h"
#include "mpr/designRange/ExtremesScan.h"
#include "mpr/designRange/valueText.h"
#include "mpr/exact/element.h"
#include "mpr/numericError/NumericErrorToleranceCheck.h"
#include "mpr/numericError/measuredType.h"
#include "ownNames.h"
#include "type_basic/subscripts.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>
#include <optional>
#include <stdexcept>

namespace {

using Bytes = std::vector<std::byte>;
using OptionalTolerances = std::optional<NumericErrorToleranceCheck>;

fxpDataTypeProp checkedType(fxpDataTypeProp const& aType)
{
    if (aType.mode > FXP_MODE_HALF) throw std::invalid_argument("a data type has an unknown mode");
    return mpr::measuredType(aType);
}

Bytes copyOfBound(void const* aBound, fxpDataTypeProp const& aType)
{
    if (aBound == nullptr) throw std::invalid_argument("a design bound is null");
    auto const* const first = static_cast<std::byte const*>(aBound);
    return {first, first + fxpDataTypeProp_GetSize(&aType)};
}

/// Casts a bound with the ordinary element cast, so that it is rounded exactly as a converted data value would be.
Bytes quantizeToElementType(mpr::Element const& aBound, fxpDataTypeProp const& aDataType)
{
    if (isBoolean(aDataType)) return {std::byte(mpr::compareAsMeant(aBound, 0.0) != 0)};

    FxpClientFullPrecision client;
    const fxpDataTypeProp boundType = isBoolean(aBound.type) ? makeFixedPoint(false, 8) : aBound.type;
    Bytes quantized(fxpDataTypeProp_GetSize(&aDataType));
    ElementCast(client, aDataType, boundType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)
        .apply(quantized.data(), aBound.data);
    return quantized;
}

/// The design minimum or the design maximum.
struct RangeSide {
    /// `aQuantizesTo` is the type in which the bound is compared, or null if it is compared as it is given.
    RangeSide(bool aIsMin, void const* aBound, fxpDataTypeProp const& aType, fxpDataTypeProp const* aQuantizesTo)
        : isMin(aIsMin), givenType(aType), type(checkedType(aType)), given(copyOfBound(aBound, type))
    {
        isOff = mpr::isNaN(bound()) || (!mpr::isFinite(bound()) && mpr::sign(bound()) == outward());
        if (aQuantizesTo == nullptr) return;

        quantized = quantizeToElementType(bound(), *aQuantizesTo);
        if (isBoolean(*aQuantizesTo)) {
            // A minimum of -1 is cast to true, and false would violate it. So a bound that both false and true satisfy
            // is switched off.
            const double limit = isMin ? 0.0 : 1.0;
            if (mpr::compareAsMeant(bound(), limit) != -outward()) isOff = true;
        }
    }

    mpr::Element bound() const { return {given.data(), type}; }
    /// What `mpr::compare` returns for a value beyond the bound.
    int outward() const { return isMin ? -1 : 1; }

    bool isMin;
    fxpDataTypeProp givenType; ///< the caller's record, for the diagnostics
    fxpDataTypeProp type;
    Bytes given, quantized;
    bool isOff;
    std::byte const* violation = nullptr; ///< the scalar of the last buffer that lies furthest beyond the bound
};

class DesignMinMaxCheck final : public DesignRangeCheckInterface {
public:
    DesignMinMaxCheck(void const* aMin, fxpDataTypeProp const& aMinType, void const* aMax,
                      fxpDataTypeProp const& aMaxType, fxpDataTypeProp const& aDataType, bool aIsComplex,
                      OptionalTolerances const& aTolerances)
        : fGivenDataType(aDataType), fScan(checkedType(aDataType)), fIsComplex(aIsComplex), fTolerances(aTolerances),
          fScanDecides(!aTolerances && !isScaledDouble(aDataType)),
          fMin(true, aMin, aMinType, aTolerances ? nullptr : &fScan.type()),
          fMax(false, aMax, aMaxType, aTolerances ? nullptr : &fScan.type())
    {
    }

    bool check(void const* aData, unsigned long aCount) override
    {
        fMin.violation = fMax.violation = nullptr;
        if (aCount == 0 || (fMin.isOff && fMax.isOff)) return false;
        if (aData == nullptr) throw std::invalid_argument("the data to check are null");

        fData = static_cast<std::byte const*>(aData);
        const std::size_t scalars = fIsComplex ? 2 * aCount : aCount;
        const auto [min, max] = fScanDecides
                                    ? fScan.findBeyond({fMin.quantized.data(), fMax.quantized.data()}, fData, scalars)
                                    : judgeExtremes(scalars);
        if (min == nullptr && max == nullptr) return false;
        if (!fMin.isOff) fMin.violation = min;
        if (!fMax.isOff) fMax.violation = max;
        return fMin.violation != nullptr || fMax.violation != nullptr;
    }

    std::vector<DesignMinMaxDiagnostic> diagnostics(std::vector<unsigned long> const& aDims) const override
    {
        std::vector<DesignMinMaxDiagnostic> records;
        for (RangeSide const* const side : {&fMin, &fMax})
            if (side->violation != nullptr) records.push_back(describe(*side, aDims));
        return records;
    }

private:
    mpr::Element scalarAt(std::byte const* aScalar) const { return {aScalar, fScan.type()}; }

    /// The bound that the data are compared with.
    mpr::Element comparedBound(RangeSide const& aSide) const
    {
        return fTolerances ? aSide.bound() : scalarAt(aSide.quantized.data());
    }

    bool violates(std::byte const* aExtreme, RangeSide const& aSide) const
    {
        if (aSide.isOff || aExtreme == nullptr) return false;
        if (!fTolerances) return mpr::compare(scalarAt(aExtreme), comparedBound(aSide)) == aSide.outward();
        return fTolerances->checkTolerances({scalarAt(aExtreme), aSide.bound()},
                                            aSide.isMin ? ToleranceSide::Below : ToleranceSide::Above);
    }

    /// Finds the extremes of the buffer and returns those that violate their bounds. It is not inlined, so that
    /// `check` needs no large stack frame when `fScanDecides` is set.
    [[gnu::noinline]] ExtremesScan::Extremes judgeExtremes(std::size_t aScalars) const
    {
        const auto [min, max] = fScan.findDataMinMax(fData, aScalars);
        return {violates(min, fMin) ? min : nullptr, violates(max, fMax) ? max : nullptr};
    }

    std::complex<double> elementToComplexDouble(std::size_t aIndex) const
    {
        const auto part = [&](std::size_t aScalar) { return mpr::toDouble(scalarAt(fData + aScalar * fScan.size())); };
        return fIsComplex ? std::complex(part(2 * aIndex), part(2 * aIndex + 1)) : part(aIndex);
    }

    DesignMinMaxDiagnostic describe(RangeSide const& aSide, std::vector<unsigned long> const& aDims) const
    {
        const std::size_t scalar = std::size_t(aSide.violation - fData) / fScan.size();
        const unsigned long index = fIsComplex ? scalar / 2 : scalar;
        const bool isCovered = !aDims.empty() && index < getElementCountFromDims(aDims);
        const mpr::NumericErrorCalculator calculator(scalarAt(aSide.violation), aSide.bound());
        return {elementToComplexDouble(index),
                fGivenDataType,
                formatValueAsFiText(scalarAt(aSide.violation)),
                calculator.getReference(),
                aSide.givenType,
                formatValueAsFiText(comparedBound(aSide)),
                aSide.isMin,
                fIsComplex && scalar % 2 == 1,
                fIsComplex,
                std::fabs(calculator.getError()),
                std::fabs(calculator.getErrorInEps()),
                isCovered ? getSubscriptsFromLinearIndex(aDims, index) : std::vector{index + 1}};
    }

    fxpDataTypeProp fGivenDataType; ///< the caller's record, for the diagnostics
    ExtremesScan fScan;
    bool fIsComplex;
    OptionalTolerances fTolerances;
    /// True if the scan can compare the data with the quantized bounds itself. It can't for scaled doubles: the scan
    /// orders them by their rounded real-world values, but a bound is compared with the stored value.
    bool fScanDecides;
    RangeSide fMin, fMax;
    std::byte const* fData = nullptr; ///< the buffer of the last check
};

} // namespace

std::unique_ptr<DesignRangeCheckInterface>
DesignRangeCheck::makeMinMaxChecker(void const* aMin, fxpDataTypeProp const& aMinType, void const* aMax,
                                    fxpDataTypeProp const& aMaxType, fxpDataTypeProp const& aDataType,
                                    bool aIsComplex) const
{
    return std::make_unique<DesignMinMaxCheck>(aMin, aMinType, aMax, aMaxType, aDataType, aIsComplex, std::nullopt);
}

std::unique_ptr<DesignRangeCheckInterface> DesignRangeCheck::makeMinMaxChecker(
    void const* aMin, fxpDataTypeProp const& aMinType, void const* aMax, fxpDataTypeProp const& aMaxType,
    fxpDataTypeProp const& aDataType, bool aIsComplex, ktboost::optional<double> aAbsoluteTolerance,
    ktboost::optional<double> aRelativeTolerance, ktboost::optional<double> aBitsTolerance) const
{
    return std::make_unique<DesignMinMaxCheck>(
        aMin, aMinType, aMax, aMaxType, aDataType, aIsComplex,
        NumericErrorToleranceCheck{aAbsoluteTolerance, aRelativeTolerance, aBitsTolerance});
}
