/*
 * Checks descriptions of the production hardware: device type, rounding of integer division and
 * the word lengths behind them. Descriptions are built or converted in several ways and compared
 * with a table. The other tests deal with sharing, since several descriptions can refer to one set
 * of word lengths: a change through one is seen by the others and alters their hashes.
 */
#include <ktvarnex/client/fxpProdHardware.h>

#include "client/clientQueries.h"

#include <ktvarnex/client/clients.h>

#include <gtest/gtest.h>

#include <utility>

TEST(ProdHardware, DescribesItsTarget)
{
    // Starts as an ASIC and is then turned into a microprocessor. This conversion keeps the
    // rounding, whereas createAsicDevice() below replaces FLOOR with ZERO.
    fxpProdHardware micro(HW_ASIC, HW_ROUND_FLOOR);
    micro.createMicroDevice(8, 16, 16, 32);
    fxpProdHardware asic(HW_MICROPROCESSOR, 8, 16, 16, 32, 64, HW_ROUND_FLOOR);
    asic.createAsicDevice();
    fxpProdHardware wide(HW_ASIC, HW_ROUND_FLOOR);
    wide.createMicroDevice(8, 16, 32, 32, 64);

    struct {
        char const* name;
        fxpProdHardware hardware;
        ProdHWDeviceType type;
        FxpHardwareRounding rounding;
        unsigned int nominal, largest;
    } const cases[] = {
        {"default", {}, HW_ASIC, HW_ROUND_UNSET, 32, 128},
        {"ASIC", fxpProdHardware::getASICTypeHardware(), HW_ASIC, HW_ROUND_ZERO, 32, 128},
        {"host", fxpProdHardware::getCalvaneHost(), HW_MICROPROCESSOR, HW_ROUND_ZERO, 32, 64},
        {"became a microprocessor", micro, HW_MICROPROCESSOR, HW_ROUND_FLOOR, 16, 32},
        {"became one with a long long", wide, HW_MICROPROCESSOR, HW_ROUND_FLOOR, 32, 64},
        {"became an ASIC", asic, HW_ASIC, HW_ROUND_ZERO, 32, 128},
    };
    for (auto const& [name, hardware, type, rounding, nominal, largest] : cases) {
        SCOPED_TRACE(name);
        EXPECT_EQ(hardware.getHWDeviceType(), type);
        EXPECT_EQ(hardware.getHWIntDivRndMode(), rounding);
        EXPECT_EQ(hardware.getHWIntegerWordlengths()->getBitsPerNominalInteger(), nominal);
        EXPECT_EQ(hardware.getHWIntegerWordlengths()->getBitsPerLargestInteger(), largest);
        // Half of the nominal int, not of the largest width: an int of 16 gives 8 even though the
        // target also has 32.
        EXPECT_EQ(getHalfHardwareWordLength(FxpClientFullPrecision(hardware)), nominal / 2);
    }
    // The null client has no hardware to ask, so this is the fallback value.
    EXPECT_EQ(getHalfHardwareWordLength(getNullClient()), 16u);
}

TEST(ProdHardware, HashFollowsEveryChange)
{
    fxpProdHardware hardware(HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_FLOOR);
    EXPECT_EQ(hardware.getHashValue(), 0x2d2bc432cb1011d1U);
    fxpProdHardware sharing;
    // Takes over the same word lengths object, not a copy. The hashes still differ until device
    // type and rounding agree as well.
    sharing.setProdHW(hardware.getHWIntegerWordlengths());
    sharing.setHWDeviceType(HW_MICROPROCESSOR);
    EXPECT_NE(sharing.getHashValue(), hardware.getHashValue());
    sharing.setHWIntDivRndMode(HW_ROUND_FLOOR);
    EXPECT_EQ(sharing.getHashValue(), hardware.getHashValue());

    // The width is added through one description and changes the hash of both. A hash stored
    // before such a change would be stale, so it must follow the current widths.
    hardware.getHWIntegerWordlengths()->addNewWordLength(64);
    EXPECT_NE(hardware.getHashValue(), 0x2d2bc432cb1011d1U);
    EXPECT_EQ(sharing.getHashValue(), hardware.getHashValue());
}

TEST(ProdHardware, OnlyTheHostsOwnDescriptionsShareItsWordLengths)
{
    const fxpProdHardware host = fxpProdHardware::getCalvaneHost();
    EXPECT_EQ(host.getHWIntegerWordlengths(), fxpProdHardware::getCalvaneHost().getHWIntegerWordlengths());

    // Copying and assigning give the target its own word lengths. If they shared the host's, the
    // 128 added below would show up in every description obtained from getCalvaneHost().
    const fxpProdHardware copy = host;
    fxpProdHardware assigned;
    assigned = host;
    for (fxpProdHardware const* other : {&copy, &std::as_const(assigned)}) {
        EXPECT_EQ(other->getHashValue(), host.getHashValue());
        other->getHWIntegerWordlengths()->addNewWordLength(128);
        EXPECT_EQ(host.getHWIntegerWordlengths()->getBitsPerLargestInteger(), 64u);
    }
}
