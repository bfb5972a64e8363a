#include <ktvarnex/number/NumberBody.h>

#include "fx1/fxp_util/scalar/elementCasts.h"
#include "mpr/exact/element.h"
#include "mpr/exact/scaledComparison.h"
#include "number/bodyTypes.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>
#include <stdexcept>

namespace {

/// A client that ignores all events, but copies the one setting of another client that affects casts of doubles.
class SilentClient final : public FxpClientNull {
public:
    explicit SilentClient(VarnexClientInterface const& aClient) : fMultiplies(aClient.getUseFloatMulNetSlope()) {}
    bool getUseFloatMulNetSlope() const override { return fMultiplies; }

private:
    const bool fMultiplies;
};

std::int64_t truncated(double aValue)
{
    return aValue >= -0x1p63 && aValue < 0x1p63 ? std::int64_t(aValue) : std::numeric_limits<std::int64_t>::min();
}

std::int64_t signedWordOf(mpr::Element const& aElement)
{
    const std::optional<double> number = mpr::floatingNumber(aElement);
    return number ? truncated(*number) : std::int64_t(mpr::storedInteger(aElement).lowBits128());
}

std::uint64_t unsignedWordOf(mpr::Element const& aElement)
{
    const double number = mpr::floatingNumber(aElement).value_or(0.0);
    if (number >= 0x1p63) return std::uint64_t(truncated(number - 0x1p63)) ^ std::uint64_t{1} << 63;
    return std::uint64_t(signedWordOf(aElement));
}

double storedDoubleOf(mpr::Element const& aElement)
{
    const std::optional<double> number = mpr::floatingNumber(aElement);
    return number ? *number : mpr::toDouble(mpr::storedInteger(aElement), 0);
}

/// Under a decimal slope or bias, even the stored integer that stands for zero can miss it by a rounding error.
bool isZero(mpr::Element const& aElement)
{
    return mpr::signOfScaled(mpr::storedInteger(aElement), aElement.type) == 0;
}

[[noreturn]] void throwNoSuchElement() { throw std::out_of_range("the number has no such element"); }

} // namespace

NumberBody::NumberBody(unsigned long aCount, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
                       fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aIsComplex)
    : fRoundMode(aRounding), fOverflowMode(aOverflow), fClient(&aClient), fNumberOfElements(aCount),
      fIsComplex(aIsComplex), fShape(std::make_shared<Shape>())
{
    setDataType(aType);
    fPartSize = fxpDataTypeProp_GetSize(&fElementType);
    fShape->fExtents = {1, aCount};
}

NumberBody::NumberBody(NumberBody const& aSource, VARNEX::NumberUtils::CopyIndexOnly) : NumberBody(aSource)
{
    fIndex = 0;
}

NumberBody::~NumberBody() = default;

void NumberBody::setDataType(fxpDataTypeProp const& aType)
{
    fElementType = fDataType = aType;
    fIsWordless = aType.wordLength < 1 && isFixedPointOrScaledDouble(aType);
    if (fIsWordless) fElementType.wordLength = 1;
    if (aType.mode == FXP_MODE_HALF) fElementType.wordLength = kHalfType.wordLength;
}

// Storage

void NumberBody::checkCount(unsigned long aCount) const
{
    if (aCount > (fStorage ? fNumberOfElements : 0)) throwNoSuchElement();
}

NumberBody::Element NumberBody::element(unsigned long aIndex, int aPart) const
{
    static constexpr std::uint64_t kZero = 0;
    static constexpr fxpDataTypeProp kPlainBit = makeFixedPoint(false, 1);
    if (aIndex >= fNumberOfElements || !fStorage) throwNoSuchElement();
    if (aPart >= partCount()) return {{&kZero, kPlainBit}};
    return {{fIsWordless ? static_cast<void const*>(&kZero) : address(aIndex, aPart), fElementType}};
}

NumberBody::Element NumberBody::currentOf(NumberBody const& aBody, int aPart)
{
    return aBody.element(aBody.fIndex, aPart);
}

void* NumberBody::currentData(int aPart)
{
    if (fIndex >= fNumberOfElements || !fStorage) throwNoSuchElement();
    return address(fIndex, aPart);
}

bool NumberBody::clearIfWordless()
{
    void* const data = currentData();
    if (fIsWordless) std::memset(data, 0, partCount() * fPartSize);
    return fIsWordless;
}

void* NumberBody::getSIArray() const { return fStorage.get(); }

void NumberBody::setSIArray(void* aData)
{
    // A body that is handed its own storage must not free it.
    if (aData != fStorage.get()) fStorage = {std::shared_ptr<void>(), aData};
    fDataIsExternal = true;
}

void NumberBody::copyDataIntoSIArray(void const* aData, unsigned long aCount)
{
    checkCount(aCount);
    if (aCount != 0) std::memmove(fStorage.get(), aData, aCount * partCount() * fPartSize);
}

void NumberBody::setNumberOfElements(unsigned long aCount)
{
    const std::size_t elementSize = partCount() * fPartSize;
    std::ptrdiff_t size;
    if (__builtin_mul_overflow(aCount, elementSize, &size)) throw std::bad_array_new_length();

    std::shared_ptr<void> storage = std::make_shared<std::uint64_t[]>((std::size_t(size) + 7) / 8);
    const unsigned long kept = fStorage ? std::min(aCount, fNumberOfElements) : 0;
    if (kept != 0) std::memcpy(storage.get(), fStorage.get(), kept * elementSize);
    fStorage = std::move(storage);
    fDataIsExternal = false;
    fNumberOfElements = aCount;
    if (fIndex >= aCount) fIndex = 0;
}

void NumberBody::detach()
{
    fShape = std::make_shared<Shape>(*fShape);
    setNumberOfElements(fNumberOfElements);
}

void NumberBody::fillWithRealWorldZero()
{
    if (fElementType.bias == 0.0 || fIsWordless || fNumberOfElements == 0) return;
    SilentClient silent(*fClient);
    char* const first = address(0, kReal);
    storeRealWorldValue(silent, first, 0.0);

    // Each copy doubles the part of the storage that is filled.
    const std::size_t size = fNumberOfElements * partCount() * fPartSize;
    for (std::size_t filled = fPartSize; filled < size; filled *= 2)
        std::memcpy(first + filled, first, std::min(filled, size - filled));
}

int NumberBody::getNumChunks() const { return int((fPartSize + 7) / 8); }
bool NumberBody::isSingleWord() const { return getNumChunks() == 1; }
bool NumberBody::isMultiWord() const { return getNumChunks() > 1; }
bool NumberBody::isComplex() const { return fIsComplex; }

unsigned long NumberBody::currentChunkOffset() const
{
    return isMultiWord() ? fIndex * partCount() * getNumChunks() : fIndex;
}

// Getters

double NumberBody::getRWDoubleValue() const { return mpr::toDouble(currentOf(*this)); }
double NumberBody::getImagRWDoubleValue() const { return mpr::toDouble(currentOf(*this, kImag)); }
double NumberBody::getSIDoubleValue() const { return storedDoubleOf(currentOf(*this)); }
double NumberBody::getImagSIDoubleValue() const { return storedDoubleOf(currentOf(*this, kImag)); }
double NumberBody::getFloatingValue() const { return mpr::floatingNumber(currentOf(*this)).value_or(0.0); }
double NumberBody::getImagFloatingValue() const { return 0.0; }
std::string NumberBody::getSIArrayInHex() const { return "Need to implement"; }

std::uint64_t NumberBody::getSIArrayValueUnsigned() const { return getSIArrayValueUnsigned(fIndex); }
std::int64_t NumberBody::getSIArrayValueSigned() const { return getSIArrayValueSigned(fIndex); }
std::uint64_t NumberBody::getImagSIArrayValueUnsigned() const { return getImagSIArrayValueUnsigned(fIndex); }
std::int64_t NumberBody::getImagSIArrayValueSigned() const { return getImagSIArrayValueSigned(fIndex); }

std::int64_t NumberBody::getSIArrayValueSigned(unsigned long aIndex) const
{
    return signedWordOf(element(aIndex, kReal));
}

std::uint64_t NumberBody::getSIArrayValueUnsigned(unsigned long aIndex) const
{
    return unsignedWordOf(element(aIndex, kReal));
}

std::int64_t NumberBody::getImagSIArrayValueSigned(unsigned long aIndex) const
{
    return signedWordOf(element(aIndex, kImag));
}

std::uint64_t NumberBody::getImagSIArrayValueUnsigned(unsigned long aIndex) const
{
    return unsignedWordOf(element(aIndex, kImag));
}

// Assignment

void NumberBody::castElement(CastFrom const& aCast, unsigned long aIndex, NumberBody const& aOther,
                             unsigned long aOtherIndex)
{
    aCast.apply(address(aIndex, kReal), aOther.element(aOtherIndex, kReal).data);
    if (!fIsComplex) return;
    if (aOther.fIsComplex)
        aCast.apply(address(aIndex, kImag), aOther.element(aOtherIndex, kImag).data);
    else
        storeZero(address(aIndex, kImag));
}

void NumberBody::assignElement(NumberBody const* aOther)
{
    const mpr::Element real = currentOf(*aOther);
    if (clearIfWordless()) return;
    castElement(CastFrom(real.type, *this), fIndex, *aOther, aOther->fIndex);
}

void NumberBody::imagEquals(NumberBody const* aOther)
{
    if (!fIsComplex) return;
    const mpr::Element real = currentOf(*aOther);
    if (clearIfWordless()) return;
    CastFrom(real.type, *this).apply(currentData(kImag), real.data);
}

void NumberBody::storeRealWorldValue(VarnexClientInterface& aClient, void* aOut, double aValue) const
{
    if (isScaledDouble(fElementType))
        castFloatElement(aClient, aOut, fElementType, &aValue, kDoubleType, fRoundMode, fOverflowMode);
    else
        storeCalcValue(aClient, aOut, fElementType, fRoundMode, fOverflowMode, aValue);
}

void NumberBody::storeZero(void* aOut) const
{
    if (fElementType.bias == 0.0)
        std::memset(aOut, 0, fPartSize);
    else
        storeRealWorldValue(*fClient, aOut, 0.0);
}

void NumberBody::assignReal(double const* aValue)
{
    if (clearIfWordless()) return;
    storeRealWorldValue(*fClient, currentData(), *aValue);
    if (fIsComplex) storeZero(currentData(kImag));
}

void NumberBody::assignImag(double const* aValue)
{
    if (fIsComplex && !clearIfWordless()) storeRealWorldValue(*fClient, currentData(kImag), *aValue);
}

// Comparison

int NumberBody::compare(NumberBody const* aOther) const
{
    return mpr::compareRounded(currentOf(*this), currentOf(*aOther));
}

bool NumberBody::isEqualAt(unsigned long aIndex, NumberBody const& aOther, unsigned long aOtherIndex) const
{
    if (mpr::compareRounded(element(aIndex, kReal), aOther.element(aOtherIndex, kReal)) != 0) return false;
    if (!fIsComplex && !aOther.fIsComplex) return true;
    const mpr::Element own = element(aIndex, kImag), other = aOther.element(aOtherIndex, kImag);
    if (fIsComplex && aOther.fIsComplex) return mpr::compareRounded(own, other) == 0;
    return isZero(fIsComplex ? own : other);
}

bool NumberBody::isEqual(NumberBody const* aOther) const { return isEqualAt(fIndex, *aOther, aOther->fIndex); }

// Defaults for the operations that only fixed-point bodies have

void NumberBody::imag(NumberBody const*) {}
void NumberBody::conj() {}
void NumberBody::timesEquals(NumberBody const*) {}
void NumberBody::imagPlusEquals(NumberBody const*) {}
void NumberBody::isProductOf(NumberBody const*, NumberBody const*) {}
void NumberBody::isQuotientOf(NumberBody const*, NumberBody const*) {}
bool NumberBody::bitGet(unsigned int) const { return false; }
void NumberBody::bitSet(unsigned int, bool) {}
void NumberBody::bitShiftArith(int) {}
