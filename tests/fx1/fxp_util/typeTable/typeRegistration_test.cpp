#include <ktvarnex/fx1/fxp_util/typeTable/typeRegistration.h>

#include "client/blockClient.h"
#include "client/testClient.h"
#include "fx1/fxp_util/typeTable/builtinContainer.h"
#include "ownNames.h"

#include <ktplatform/diagnostic.h>
#include <ktvarnex/client/internalClients.h>
#include <ktvarnex/fx1/fxp_util/typeTable/typeCallbacks.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>
#include <vector>

using namespace TSTypeSys;

namespace {

constexpr double kInf = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
const std::string kIllegal = "IllegalFixedPointDataType_";

struct TypeRegistration : testing::Test {
    TypeRegistration()
    {
        strictClient->access = access;
        strict.setFxpClientProp(strictClient);
        fxpBlockProp_SetDtaPath(&lenient, &access);
    }

    /// Returns the name registered under an id, or "-" for `kNoDataType`.
    std::string nameOf(int aId) const
    {
        DataType const* const type = table.getDataTypeAliasedThruTo(aId);
        return type != nullptr ? type->fIdentifier : aId == kNoDataType ? "-" : "unknown id";
    }
    bool isTableUntouched() const { return table.getDataTypeAliasedThruTo(kBuiltinDataTypes) == nullptr; }

    DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    BlockClient* const strictClient = new BlockClient; ///< stops at every error
    fxpBlockProperties strict, lenient;                ///< `lenient` ignores all errors
};

std::string idsOf(DiagnosticRecorder const& aRecorder)
{
    std::string ids;
    for (auto const& message : aRecorder.messages()) {
        const bool isIllegal = message.fId.starts_with(kIllegal);
        if (!ids.empty()) ids += ' ';
        ids += message.fId.substr(isIllegal ? kIllegal.size() : 0);
    }
    return ids;
}

} // namespace

TEST_F(TypeRegistration, ChecksATypeAsItWasGiven)
{
    // The reports that a lenient client receives, and the type that is registered despite them.
    struct {
        fxpDataTypeProp type;
        std::string messages;
        char const* name;
    } const cases[] = {
        {makeFixedPoint(true, 1), "signed_one_bit", "sfix1"},
        {makeFixedPoint(true, 0), "signed_one_bit", "-"},
        {makeFixedPoint(false, 0), "unsigned_zero_bits", "-"},
        {makeFixedPoint(true, 129), "too_many_bits", "-"},
        {makeFixedPoint(false, 1 << 20), "too_many_bits", "-"},
        {makeFixedPoint(true, 16, 0, 3.0), "slope_not_normalized", "sfix16_F1p5_E1"},
        {makeFixedPoint(true, 16, 0, -1.0), "SlopeWasNotStrictlyPositive slope_not_normalized", "int16"},
        {makeFixedPoint(true, 16, 0, kInf), "SlopeWasNotFinite slope_Inf slope_not_normalized", "int16"},
        {makeFixedPoint(true, 16, 0, kNaN), "SlopeWasNotFinite slope_NaN", "int16"},
        {makeFixedPoint(true, 16, 0, 1.0, -kInf), "bias_Inf", "sfix16_Bninf"},
        {makeFixedPoint(true, 16, 0, 1.0, kNaN), "bias_NaN", "sfix16_Bnan"},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 1, 0, 2.0, kInf), "bias_Inf slope_not_normalized signed_one_bit",
         "flts1_E1_Binf"},
        {makeType(fxpModeDataType(7), true, 16, 0, 1.0, kInf), "unknown_data_type_mode", "flts16_e7e0_Binf"},
        {makeType(FXP_MODE_HALF, true, 12), "unknown_data_type_mode", "flts12_e5e5"},
        {makeType(FXP_MODE_HALF, true, 0), "unknown_data_type_mode", "-"},
        {makeType(FXP_MODE_HALF, true, 129), "unknown_data_type_mode", "-"},
        {makeType(fxpModeDataType(7), true, -5), "unknown_data_type_mode", "-"},
        {makeFixedPoint(false, 1), "", "ufix1"},
        {makeFixedPoint(true, 128, 7, 1.25, -3.0), "", "sfix128_F1p25_E7_Bn3"},
        {makeType(FXP_MODE_DOUBLE, false, 0, 0, 1.0, kInf), "", "fltu0_e2e11_Binf"},
    };
    const std::u16string origin = u"TessarilFixedPoint:util:fxpThisOriginatedFrom(model/gain)";
    for (auto const& [type, messages, name] : cases) {
        SCOPED_TRACE(fxpDataTypeToIdentifierString(&type) + " " + messages);
        if (!messages.empty()) {
            const DiagnosticRecorder recorder;
            int id = 77;
            const std::unique_ptr<tssvDiagnosticImpl> diagnostic(fxpDataTypeRegisterWithCheck(&strict, &id, &type));
            ASSERT_NE(diagnostic, nullptr);
            EXPECT_TRUE(messages.starts_with(idsOf(recorder))) << idsOf(recorder);
            EXPECT_TRUE(diagnostic->fMessage.fId.starts_with(kIllegal));
            EXPECT_EQ(diagnostic->fMessage.fArguments, (std::vector<resource_core::BaseMsgID::Argument>{origin}));
            EXPECT_EQ(id, 77);
            EXPECT_EQ(table.getDataTypeId(fxpDataTypeToIdentifierString(&type)), kNoDataType);
        }
        const DiagnosticRecorder recorder;
        int id = 77;
        EXPECT_EQ(fxpDataTypeRegister(&lenient, &id, &type), nullptr);
        EXPECT_EQ(nameOf(id), name);
        EXPECT_EQ(idsOf(recorder), messages);
        EXPECT_EQ(recorder.living(), 0);
    }
}

TEST_F(TypeRegistration, KnowsHalfOnlyWhenItIsSwitchedOn)
{
    for (const bool isOn : {false, true}) {
        const TsScopedValue support(*TSFEAT_TSHalfPrecisionSupport, isOn);
        int id = kNoDataType;
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(fxpDataTypeRegister(&strict, &id, &kHalfType));
        EXPECT_EQ(nameOf(id), isOn ? "half" : "-");
        ASSERT_EQ(diagnostic == nullptr, isOn);
        if (isOn) continue;
        EXPECT_EQ(diagnostic->fMessage,
                  resource_core::BaseMsgID("TessarilFixedPoint:util", kIllegal + "unknown_data_type_mode",
                                           std::u16string(u"model/gain")));
    }
}

TEST_F(TypeRegistration, TellsTheTableAllAboutTheType)
{
    fxpDataTypeProp given = makeFixedPoint(false, 12, -2, 1.5, -3.0);
    given.dtoMode = FXP_DTO_EXEMPT;
    int id;
    ASSERT_EQ(fxpDataTypeRegister(&strict, &id, &given), nullptr);
    DataType const& type = *table.getDataTypeAliasedThruTo(id);
    EXPECT_EQ(type.fKind, DataTypeKind::FixedPoint);
    EXPECT_EQ(type.fOriginPath, "model/gain");
    EXPECT_EQ(type.fElementSize, 2);
    EXPECT_TRUE(sameType(type.fProperties, given));
    EXPECT_EQ(type.fProperties.dtoMode, FXP_DTO_ALLOWED);
    EXPECT_EQ(type.fGroundValue[0], 8); // 8 * 1.5 / 4 - 3 = 0
    EXPECT_TRUE(type.fHasNonZeroBias);
    EXPECT_EQ(type.fContainerId, 5);
    EXPECT_TRUE(type.getCanContainNegativeNumbers());
    EXPECT_TRUE(type.getIsValidFixptType());
    EXPECT_EQ(type.fConvertBetween, FixPt_DtConvertBetween);
    EXPECT_EQ(type.fGreaterThan, fxpDtGreaterThan);
    EXPECT_EQ(type.fGreaterThanZero, fxpDtGreaterThanZero);

    const int tenUp = fxpDataTypeRegisterFull(&strict, FXP_MODE_FIXPT, 8, 0, 0, 1.0, 10.0, 5);
    EXPECT_FALSE(table.getDataTypeAliasedThruTo(tenUp)->getCanContainNegativeNumbers());
    EXPECT_EQ(fxpDataTypeZero2Dbl(&strict, id), 0.0);
    EXPECT_EQ(fxpDataTypeZero2Dbl(&strict, tenUp), 10.0); // the value nearest to zero
    EXPECT_EQ(fxpDataTypeZero2Dbl(&strict, 1000), 0.0);
    EXPECT_EQ(fxpDataTypeZero2Dbl(nullptr, id), 0.0);
}

TEST_F(TypeRegistration, GivesEqualTypesOneId)
{
    const auto idOf = [&](fxpDataTypeProp const& aType) {
        int id = 77;
        EXPECT_EQ(fxpDataTypeRegister(&lenient, &id, &aType), nullptr);
        return id;
    };
    const int id = idOf(makeFixedPoint(true, 16, 1, 1.5, -0.0));
    EXPECT_FALSE(std::signbit(table.getDataTypeAliasedThruTo(id)->fProperties.bias));
    fxpDataTypeProp oddlyUnsigned = makeFixedPoint(false, 12);
    oddlyUnsigned.isSigned = 2;
    EXPECT_EQ(table.getDataTypeAliasedThruTo(idOf(oddlyUnsigned))->fProperties.isSigned, 0u);
    EXPECT_EQ(idOf(makeFixedPoint(true, 16, 1, 1.5)), id);
    EXPECT_EQ(idOf(makeFixedPoint(true, 16, -1, 6.0)), id);
    EXPECT_NE(idOf(makeFixedPoint(false, 16, 1, 1.5)), id);
    EXPECT_EQ(idOf(makeFixedPoint(true, 16)), 4);
    EXPECT_EQ(idOf(kBooleanType), 8);
}

TEST_F(TypeRegistration, GivesEqualTypesOneIdOnEveryThread)
{
    constexpr int kTypes = 100;
    std::vector<std::vector<int>> ids(8, std::vector<int>(kTypes, kNoDataType));
    std::vector<std::thread> threads;
    for (auto& own : ids)
        threads.emplace_back([&] {
            for (int index = 0; index < kTypes; ++index) {
                const fxpDataTypeProp type = makeFixedPoint(true, 20, index + 1);
                fxpDataTypeRegister(&strict, &own[index], &type);
            }
        });
    for (std::thread& thread : threads) thread.join();

    for (auto const& own : ids) EXPECT_EQ(own, ids.front());
    for (int index = 0; index < kTypes; ++index)
        EXPECT_EQ(nameOf(ids.front()[index]), "sfix20_E" + std::to_string(index + 1));
    EXPECT_EQ(table.getDataTypeAliasedThruTo(kBuiltinDataTypes + kTypes), nullptr);
}

TEST_F(TypeRegistration, LeavesTheTableAloneWithoutAClientThatNeedsTypes)
{
    const fxpDataTypeProp type = makeFixedPoint(true, 12), illegal = makeFixedPoint(true, 129, 0, 7.0);
    fxpBlockProperties withoutClient;
    TestBlock withoutTable, accelerated;
    accelerated.fTestClient->fSimMode = 1;
    const DiagnosticRecorder recorder;
    int id = 77;
    EXPECT_EQ(fxpDataTypeRegister(&accelerated, &id, &illegal), nullptr);
    EXPECT_EQ(id, 0);
    for (fxpBlockProperties* const block :
         {static_cast<fxpBlockProperties*>(nullptr), &withoutClient, static_cast<fxpBlockProperties*>(&withoutTable)}) {
        id = 77;
        EXPECT_EQ(fxpDataTypeRegister(block, &id, &type), nullptr);
        EXPECT_EQ(id, kNoDataType);
    }
    strictClient->setHoldErrorFlag();
    EXPECT_EQ(fxpDataTypeRegisterFull(&strict, FXP_MODE_FIXPT, 129, 1, 0, 7.0, 0.0, 5), kNoDataType);
    EXPECT_TRUE(recorder.messages().empty());
    EXPECT_TRUE(isTableUntouched());
}

TEST_F(TypeRegistration, ReturnsWhatTheTableThrows)
{
    struct : DataTypeTable {
        int registerDataType(std::unique_ptr<DataType>) override
        {
            if (isFull) return kNoDataType;
            throw foundation::core::except::Exception(resource_core::BaseMsgID("Host:table", "Closed"));
        }
        bool isFull = false;
    } closed;
    access.fTable = &closed;
    const fxpDataTypeProp type = makeFixedPoint(true, 12);
    int id = 77;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(fxpDataTypeRegister(&lenient, &id, &type));
    ASSERT_NE(diagnostic, nullptr);
    EXPECT_EQ(diagnostic->fMessage.fId, "Closed");
    EXPECT_EQ(id, kNoDataType);

    closed.isFull = true;
    EXPECT_EQ(fxpDataTypeRegister(&lenient, &id, &type), nullptr);
    EXPECT_EQ(id, kNoDataType);
}

TEST_F(TypeRegistration, BuildsATypeFromItsPartsAndOverridesIt)
{
    const TsScopedValue support(*TSFEAT_TSHalfPrecisionSupport, 1);
    struct {
        fxpModeDataType mode;
        unsigned int wordLength;
        int override;
        char const* name;    ///< with exponent 3, slope 1.5 and bias 2
        char const* nominal; ///< without
    } const cases[] = {
        {FXP_MODE_FIXPT, 12, 5, "sfix12_F1p5_E3_B2", "sfix12"},
        {FXP_MODE_FIXPT, 12, 1, "flts12_F1p5_E3_B2", "flts12"},
        {FXP_MODE_FIXPT, 12, 2, "double", "double"},
        {FXP_MODE_FIXPT, 12, 3, "single", "single"},
        {FXP_MODE_SCALED_DOUBLE, 12, 4, "sfix12_F1p5_E3_B2", "sfix12"},
        {FXP_MODE_SCALED_DOUBLE, 12, 5, "flts12_F1p5_E3_B2", "flts12"},
        {FXP_MODE_HALF, 16, 5, "flts16_e5e5_F1p5_E3_B2", "half"},
        {FXP_MODE_DOUBLE, 40, 5, "flts40_e2e11_F1p5_E3_B2", "flts40_e2e11"},
        {FXP_MODE_FIXPT, 129, 5, "-", "-"},
    };
    for (auto const& [mode, wordLength, override, name, nominal] : cases) {
        SCOPED_TRACE(std::string(name) + " " + std::to_string(override));
        EXPECT_EQ(nameOf(fxpDataTypeRegisterFull(&strict, mode, wordLength, 2, 3, 1.5, 2.0, override)), name);
        int id = 77;
        tssvDiagnosticImpl* diagnostic =
            fxpDataTypeRegisterFullWithCheck(&strict, mode, wordLength, 1, 3, 1.5, 2.0, override, &id);
        EXPECT_EQ(diagnostic != nullptr, id == kNoDataType);
        tssvDiscardDiagnostic(diagnostic);
        EXPECT_EQ(nameOf(id), name);
        id = 77;
        diagnostic = fxpDataTypeRegisterNominalScalingWithCheck(&strict, mode, wordLength, 1, override, &id);
        tssvDiscardDiagnostic(diagnostic);
        EXPECT_EQ(nameOf(id), nominal);
    }
    // The checked forms keep the signedness as given, and only 1 means signed.
    int id;
    EXPECT_EQ(fxpDataTypeRegisterNominalScalingWithCheck(&strict, FXP_MODE_FIXPT, 11, 2, 5, &id), nullptr);
    EXPECT_EQ(nameOf(id), "ufix11");
}

TEST_F(TypeRegistration, RegistersATypeWithLessScaling)
{
    const fxpDataTypeProp given = makeFixedPoint(true, 16, -3, 1.25, 2.0), tooLong = makeFixedPoint(true, 129);
    struct {
        fxpDataTypeProp const* (*derive)(fxpBlockProperties*, fxpDataTypeProp const*);
        fxpDataTypeProp expected;
    } const cases[] = {
        {fxpGetDataTypePropNoBias, makeFixedPoint(true, 16, -3, 1.25)},
        {fxpGetDataTypePropNoFrac, makeFixedPoint(true, 16, -3, 1.0, 2.0)},
        {fxpGetDataTypePropNoScaling, makeFixedPoint(true, 16)},
    };
    for (auto const& [derive, expected] : cases) {
        SCOPED_TRACE(fxpDataTypeToIdentifierString(&expected));
        fxpDataTypeProp const* const found = derive(&strict, &given);
        ASSERT_NE(found, nullptr);
        EXPECT_TRUE(sameType(*found, expected));
        EXPECT_EQ(derive(&lenient, &given), found); // the table's own record

        const DiagnosticRecorder recorder;
        for (fxpBlockProperties* const block : {&strict, &lenient, static_cast<fxpBlockProperties*>(nullptr)})
            EXPECT_EQ(derive(block, &tooLong), nullptr);
        EXPECT_EQ(recorder.living(), 0);
    }
}

TEST(TypeToBuiltinId, IsTheTypeOfTheContainer)
{
    struct {
        fxpDataTypeProp type;
        int id;
    } const cases[] = {
        {makeFixedPoint(true, 8, -3, 1.5, 2.0), 2},
        {makeFixedPoint(false, 1), 3},
        {makeFixedPoint(true, 9), 4},
        {makeFixedPoint(false, 16), 5},
        {makeFixedPoint(true, 17), 6},
        {makeFixedPoint(false, 32), 7},
        {makeFixedPoint(true, 33), kNoDataType},
        {kBooleanType, 3},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8), 0},
        {kDoubleType, 0},
        {kSingleType, 1},
        {kHalfType, kNoDataType},
        {makeType(fxpModeDataType(6), true, 8), kNoDataType},
    };
    for (auto const& [type, id] : cases)
        EXPECT_EQ(fxpDataTypeToBuiltinId(&type), id) << fxpDataTypeToIdentifierString(&type);
}
