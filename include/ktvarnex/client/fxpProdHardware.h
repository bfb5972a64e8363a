#pragma once

#include <ktvarnex/client/HWIntegerWordLengths.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>

class VarnexClientInterface;

enum ProdHWDeviceType : std::uint32_t { HW_MICROPROCESSOR = 0, HW_ASIC = 1 };

/// How the target's integer division rounds.
enum FxpHardwareRounding : std::uint32_t { HW_ROUND_ZERO = 0, HW_ROUND_FLOOR = 1, HW_ROUND_UNSET = 2 };

/// The hardware on which the generated code will run. A copy has its own word lengths.
class KTVARNEX_API fxpProdHardware {
public:
    fxpProdHardware();
    fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                    unsigned int aLong, FxpHardwareRounding aRounding);
    fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                    unsigned int aLong, unsigned int aLongLong, FxpHardwareRounding aRounding);
    /// Programmable logic's word lengths, whatever the type.
    fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding);
    fxpProdHardware(fxpProdHardware const& aOther);
    fxpProdHardware(fxpProdHardware&&) = default;
    fxpProdHardware& operator=(fxpProdHardware const& aOther);

    static fxpProdHardware getASICTypeHardware(FxpHardwareRounding aRounding = HW_ROUND_ZERO);
    /// Shares the host's word lengths with all others who ask.
    static fxpProdHardware getCalvaneHost();

    void createAsicDevice(FxpHardwareRounding aRounding = HW_ROUND_ZERO);
    void createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong);
    void createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong,
                           unsigned int aLongLong);
    void setHWDeviceType(ProdHWDeviceType aType) { fType = aType; }
    void setHWIntDivRndMode(FxpHardwareRounding aRounding) { fRounding = aRounding; }
    void setProdHW(std::shared_ptr<HWIntegerWordLengths> const& aWordLengths) { fWordLengths = aWordLengths; }

    ProdHWDeviceType getHWDeviceType() const { return fType; }
    FxpHardwareRounding getHWIntDivRndMode() const { return fRounding; }
    std::shared_ptr<HWIntegerWordLengths> const& getHWIntegerWordlengths() const { return fWordLengths; }
    std::shared_ptr<HWIntegerWordLengths> const& getTestHWIntergerWordlengths() { return fWordLengths; }
    bool isHWDeviceTypeASIC() const { return fType == HW_ASIC; }
    bool isHWDeviceTypeMicropcessor() const { return fType == HW_MICROPROCESSOR; }
    std::uint64_t getHashValue() const;

private:
    fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding,
                    std::shared_ptr<HWIntegerWordLengths> aWordLengths);

    ProdHWDeviceType fType;
    FxpHardwareRounding fRounding;
    std::shared_ptr<HWIntegerWordLengths> fWordLengths; ///< never null
};
