/*
 * Checks how types are lengthened to the integers that a target offers, and a few functions that
 * change a type in place. Small wrappers give the promotions one signature, so that a single table
 * can run each of them against a 64-bit, a 32-bit and an ASIC target. They take the type by value,
 * which leaves the table's rows unchanged.
 */
#include <ktvarnex/dataTypeUtil/deploymentSize.h>

#include "client/testClient.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <gtest/gtest.h>

namespace {

// The odd slope, bias and exponent are there to be compared: a promotion that changed the scaling
// along with the length would fail.
constexpr fxpDataTypeProp s(int aWordLength) { return makeFixedPoint(true, aWordLength, -4, 1.5, 2.0); }
constexpr fxpDataTypeProp u(int aWordLength) { return makeFixedPoint(false, aWordLength, -4, 1.5, 2.0); }
constexpr fxpDataTypeProp kScaled = makeType(FXP_MODE_SCALED_DOUBLE, true, 12);

fxpDataTypeProp toSize(fxpBlockProperties* aBlock, fxpDataTypeProp aType)
{
    EXPECT_EQ(fxpPromoteToDeploymentSize(aBlock, &aType, false), nullptr);
    return aType;
}
fxpDataTypeProp toInt(fxpBlockProperties* aBlock, fxpDataTypeProp aType)
{
    EXPECT_EQ(fxpPromoteToDeploymentInt(aBlock, &aType), nullptr);
    return aType;
}
fxpDataTypeProp toIntOrUnsigned(fxpBlockProperties* aBlock, fxpDataTypeProp aType)
{
    EXPECT_EQ(fxpPromoteToDeploymentIntOrBiggerWL(aBlock, &aType), nullptr);
    return aType;
}
fxpDataTypeProp toHalfLong(fxpBlockProperties* aBlock, fxpDataTypeProp aType)
{
    fxpDataTypeProp out;
    EXPECT_EQ(fxpPromoteDataTypeToHalfLongLimitMaxWL(aBlock, &out, &aType), nullptr);
    return out;
}

TEST(DeploymentSize, SuitsTheTarget)
{
    // On the ASIC, s(70) stays as it is; elsewhere it takes whole words, 2 * 64 = 128 or 3 * 32 =
    // 96. The promotion in toIntOrUnsigned keeps the sign where the word grows, as from 12 to 32
    // bits, and drops it where the length stays. The one in toHalfLong has a lower bound, 16 bits
    // on the 32-bit target and 32 on the others, and turns booleans into integers.
    constexpr struct {
        fxpDataTypeProp (*promote)(fxpBlockProperties*, fxpDataTypeProp);
        fxpDataTypeProp type, on64, on32, onAsic;
    } kCases[] = {
        {toSize, s(12), s(16), s(16), s(12)},
        {toSize, s(40), s(64), s(64), s(40)},
        {toSize, s(70), s(128), s(96), s(70)}, // several words
        {toSize, kDoubleType, kDoubleType, kDoubleType, kDoubleType},
        {toSize, kBooleanType, kBooleanType, kBooleanType, kBooleanType},
        {toInt, s(12), s(32), s(32), s(12)},
        {toInt, s(40), s(64), s(64), s(40)},
        {toIntOrUnsigned, s(12), s(32), s(32), u(12)},
        {toIntOrUnsigned, s(16), s(32), s(32), u(16)},
        {toIntOrUnsigned, s(32), u(32), u(32), u(32)},
        {toIntOrUnsigned, s(64), u(64), u(64), u(64)},
        {toIntOrUnsigned, s(128), u(128), u(128), u(128)},
        {toIntOrUnsigned, u(12), u(32), u(32), u(12)},
        {toHalfLong, s(8), s(32), s(16), s(32)},
        {toHalfLong, s(40), s(64), s(64), s(40)},
        {toHalfLong, s(130), s(128), s(128), s(130)},
        {toHalfLong, kBooleanType, makeFixedPoint(false, 32), makeFixedPoint(false, 16), makeFixedPoint(false, 32)},
        {toHalfLong, kSingleType, kSingleType, kSingleType, kSingleType},
    };
    TestBlock on64, on32, onAsic;
    on64.fTestClient->setProductionHardware(micro64());
    on32.fTestClient->setProductionHardware(micro32());
    onAsic.fTestClient->setProductionHardware(fxpProdHardware::getASICTypeHardware());
    for (auto const& row : kCases) {
        SCOPED_TRACE(testing::Message() << "row " << &row - kCases << ": " << textOf(row.type));
        EXPECT_EQ(textOf(row.promote(&on64, row.type)), textOf(row.on64));
        EXPECT_EQ(textOf(row.promote(&on32, row.type)), textOf(row.on32));
        EXPECT_EQ(textOf(row.promote(&onAsic, row.type)), textOf(row.onAsic));
    }
    EXPECT_EQ(textOf(toSize(&on64, kScaled)), textOf(makeType(FXP_MODE_SCALED_DOUBLE, true, 16)));
    // Without a block the type stays as it is; a block without a client is treated as the ASIC is,
    // so s(12) only loses its sign.
    EXPECT_EQ(textOf(toInt(nullptr, s(12))), textOf(s(12)));
    fxpBlockProperties withoutClient;
    EXPECT_EQ(textOf(toIntOrUnsigned(&withoutClient, s(12))), textOf(u(12)));
}

TEST(TypeChanges, TouchOnlyTheirTypes)
{
    const auto limited = [](fxpDataTypeProp aType) {
        fxpLimitDataTypeToMax_DropPrecision(&aType);
        return textOf(aType);
    };
    EXPECT_EQ(limited(s(128)), textOf(s(128)));
    // Three of 131 bits have to go. They are taken from the low end, so the exponent rises by 3,
    // from -4 to -1, and the range is kept.
    EXPECT_EQ(limited(s(131)), textOf(makeFixedPoint(true, 128, -1, 1.5, 2.0))); // the highest bit stays

    // Both changes run on each type, which shows that each one leaves the other's types alone: the
    // boolean becomes u(8) in the first and passes through the second.
    const auto changed = [](fxpDataTypeProp aType) {
        fhp_DtChangeBooleanToUint8(&aType);
        fxpChangeFixptSigned2Unsigned(&aType);
        return textOf(aType);
    };
    EXPECT_EQ(changed(kBooleanType), textOf(makeFixedPoint(false, 8)));
    EXPECT_EQ(changed(s(8)), textOf(u(8)));
    EXPECT_EQ(changed(kScaled), textOf(kScaled));

    for (fxpDataTypeProp type : {s(12), kScaled, kBooleanType, kHalfType, kSingleType, kDoubleType}) {
        const int before = type.wordLength;
        fxpChangeFixptMantbits(&type, 20);
        // Only singles and doubles keep their length; halves, booleans and scaled doubles take the
        // new one like fixed-point types.
        EXPECT_EQ(type.wordLength, isSingleMode(type) || isDoubleMode(type) ? before : 20);
    }
}

} // namespace
