#pragma once

#include <ktvarnex/client/HWIntegerWordLengths.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>

/// The production hardware: the target on which generated code will run. Its integer widths decide which types are
/// chosen for intermediate results, and its integer division decides what the simplest rounding of a quotient is.

class VarnexClientInterface;

enum ProdHWDeviceType : std::uint32_t { HW_MICROPROCESSOR = 0, HW_ASIC = 1 };

/// How the target's integer division rounds.
enum FxpHardwareRounding : std::uint32_t { HW_ROUND_ZERO = 0, HW_ROUND_FLOOR = 1, HW_ROUND_UNSET = 2 };

/// Copying clones the word-length model; only `setProdHW` and `getCalvaneHost` share one. After a move, the source may
/// only be assigned to or destroyed.
class KTVARNEX_API fxpProdHardware {
public:
    /// An ASIC whose division rounding is unset.
    fxpProdHardware();
    /// These two take the widths of the target's C integer types in bits, in ascending order.
    fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                    unsigned int aLong, FxpHardwareRounding aRounding);
    fxpProdHardware(ProdHWDeviceType aType, unsigned int aChar, unsigned int aShort, unsigned int aInt,
                    unsigned int aLong, unsigned int aLongLong, FxpHardwareRounding aRounding);
    /// Uses the word lengths of an ASIC, whatever `aType` is.
    fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding);
    fxpProdHardware(fxpProdHardware const& aOther);
    fxpProdHardware(fxpProdHardware&&) = default;
    fxpProdHardware& operator=(fxpProdHardware const& aOther);

    static fxpProdHardware getASICTypeHardware(FxpHardwareRounding aRounding = HW_ROUND_ZERO);
    /// Describes the machine that the library runs on. All results share one word-length model: don't change it.
    static fxpProdHardware getCalvaneHost();

    void createAsicDevice(FxpHardwareRounding aRounding = HW_ROUND_ZERO);
    /// These two keep the division rounding.
    void createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong);
    void createMicroDevice(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong,
                           unsigned int aLongLong);
    void setHWDeviceType(ProdHWDeviceType aType) { fType = aType; }
    void setHWIntDivRndMode(FxpHardwareRounding aRounding) { fRounding = aRounding; }
    /// Shares the model, which must not be null.
    void setProdHW(std::shared_ptr<HWIntegerWordLengths> const& aWordLengths) { fWordLengths = aWordLengths; }

    ProdHWDeviceType getHWDeviceType() const { return fType; }
    FxpHardwareRounding getHWIntDivRndMode() const { return fRounding; }
    std::shared_ptr<HWIntegerWordLengths> const& getHWIntegerWordlengths() const { return fWordLengths; }
    std::shared_ptr<HWIntegerWordLengths> const& getTestHWIntergerWordlengths() { return fWordLengths; }
    bool isHWDeviceTypeASIC() const { return fType == HW_ASIC; }
    bool isHWDeviceTypeMicropcessor() const { return fType == HW_MICROPROCESSOR; }
    /// Hashes the device type, the division rounding and the word lengths.
    std::uint64_t getHashValue() const;

private:
    fxpProdHardware(ProdHWDeviceType aType, FxpHardwareRounding aRounding,
                    std::shared_ptr<HWIntegerWordLengths> aWordLengths);

    ProdHWDeviceType fType;
    FxpHardwareRounding fRounding;
    std::shared_ptr<HWIntegerWordLengths> fWordLengths; ///< never null
};
