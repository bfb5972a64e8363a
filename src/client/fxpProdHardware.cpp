/*
 * Describes a target by its device type, a rounding mode and an object with its integer word
 * lengths. The constructors all end in the first one and differ in the word lengths they build,
 * while the create functions turn an existing object into another device. Copies clone the word
 * lengths, so two targets made that way don't share them although they sit behind a shared
 * pointer.
 */
#include <ktvarnex/client/fxpProdHardware.h>

#include "client/combineHash.h"

#include <ktplatform/hostInfo.h>
#include <ktvarnex/client/VarnexClientInterface.h>

#include <utility>

// Takes the word lengths as they are, without a clone, so a caller that keeps the pointer shares
// them. They must not be null, because copying and hashing dereference them.
fxpProdHardware::fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding,
                                 std::shared_ptr<HWIntegerWordLengths> aWordLengths)
    : fType(aType), fRounding(aRounding), fWordLengths(std::move(aWordLengths))
{
}

fxpProdHardware::fxpProdHardware() : fxpProdHardware(HW_ASIC, HW_ROUND_UNSET) {}

fxpProdHardware::fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding)
    : fxpProdHardware(aType, aRounding, std::make_shared<AsicIntegerWordLengths>())
{
}

fxpProdHardware::fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                                 unsigned int aLong, FxpHardwareRounding aRounding)
    : fxpProdHardware(aType, aRounding, std::make_shared<MicroIntegerWordLengths>(aChar, aShort, aInt, aLong))
{
}

fxpProdHardware::fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                                 unsigned int aLong, unsigned int aLongLong, FxpHardwareRounding aRounding)
    : fxpProdHardware(aType, aRounding,
                      std::make_shared<MicroIntegerWordLengths>(aChar, aShort, aInt, aLong, aLongLong))
{
}

fxpProdHardware::fxpProdHardware(fxpProdHardware const& aOther)
    : fxpProdHardware(aOther.fType, aOther.fRounding, aOther.fWordLengths->clone())
{
}

fxpProdHardware& fxpProdHardware::operator=(fxpProdHardware const& aOther)
{
    fType = aOther.fType;
    fRounding = aOther.fRounding;
    // Assignment to itself keeps the current object; a clone would replace it and leave references
    // to the old word lengths dangling.
    if (this != &aOther) fWordLengths = aOther.fWordLengths->clone();
    return *this;
}

fxpProdHardware fxpProdHardware::getASICTypeHardware(FxpHardwareRounding aRounding) { return {HW_ASIC, aRounding}; }

fxpProdHardware fxpProdHardware::getCalvaneHost()
{
    return {HW_MICROPROCESSOR, FxpHardwareRounding(VARNEX::CalvaneHostInfo::getIntDivRndMode()),
            HWIntegerWordLengthsFactory::getCalvaneHostHardware()};
}

void fxpProdHardware::createAsicDevice(FxpHardwareRounding aRounding)
{
    fType = HW_ASIC;
    fRounding = aRounding;
    fWordLengths = std::make_shared<AsicIntegerWordLengths>();
}

// Leaves the rounding as it was, unlike createAsicDevice, which takes a new one.
void fxpProdHardware::createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong)
{
    fType = HW_MICROPROCESSOR;
    fWordLengths = std::make_shared<MicroIntegerWordLengths>(aChar, aShort, aInt, aLong);
}

void fxpProdHardware::createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong,
                                        unsigned int aLongLong)
{
    fType = HW_MICROPROCESSOR;
    fWordLengths = std::make_shared<MicroIntegerWordLengths>(aChar, aShort, aInt, aLong, aLongLong);
}

std::uint64_t fxpProdHardware::getHashValue() const
{
    // combineHash treats its two arguments differently, so changing the order of the parts changes
    // the hash. The word lengths contribute a hash of their own rather than their address.
    return combineHash(combineHash(combineHash(0, fType), fRounding), fWordLengths->getHashValue());
}
