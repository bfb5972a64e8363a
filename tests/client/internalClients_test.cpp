/*
 * Installs internal clients on block contexts and compares their answers with a table, one row per
 * context. Each row is asked twice, once through the context it was installed on and once through
 * a second one filled by `copyFrom`, so a copy that lost a setting would show. The data manager is
 * one object for the whole process, so the test resets it before it starts and after it ends.
 */
#include <ktvarnex/client/internalClients.h>

#include <ktplatform/dataManager.h>
#include <ktplatform/typeTable.h>

#include <gtest/gtest.h>

#include <string>

TEST(InternalClients, AnswerAsInstalledAlsoWhenCopied)
{
    using Division = FxpUseDivisionForNetSlopeComputation;
    auto& manager = IRInstrumentation::DataManager::getInstance();
    manager.reset();

    _tsDataTypeAccess_tag access{};
    std::string name = "Größe";
    fxpBlockProperties dtaPath, internalCalc, cex, slopeDivCheck, nameless;
    fxpBlockProp_SetDtaPath(&dtaPath, &access);
    fxpBlockProp_SetInternalCalc(&internalCalc);
    fxpBlockProp_SetSlopeDivCheck(&slopeDivCheck, name.c_str(), Division::AnyFraction);
    // Installing the Cex client is what gives the manager client properties, so it comes after the
    // three setters above, which must leave the manager without them.
    EXPECT_FALSE(manager.hasClientProperties());
    fxpBlockProp_SetCex(&cex, name.c_str());
    EXPECT_TRUE(manager.hasClientProperties());
    fxpBlockProp_SetCex(&nameless, nullptr);
    // The length stays the same, so the characters are overwritten in place and a client that had
    // kept the pointer would answer with question marks.
    name.assign(name.size(), '?'); // the clients must have copied the name

    struct {
        fxpBlockProperties const& block;
        std::string className;
        std::u16string identifier;
        FxpHardwareRounding rounding;
        int logSetting;
        Division division;
        _tsDataTypeAccess_tag* access;
    } const cases[] = {
        {dtaPath, "fxpClientPropDtaPath", u"", HW_ROUND_UNSET, 0, Division::Never, &access},
        {internalCalc, "fxpClientPropInternalCalc", u"", HW_ROUND_ZERO, 2, Division::Never, nullptr},
        {cex, "fxpClientPropCex", u"Größe", HW_ROUND_UNSET, 0, Division::Never, nullptr},
        {nameless, "fxpClientPropCex", u"", HW_ROUND_UNSET, 0, Division::Never, nullptr},
        {slopeDivCheck, "fxpClientPropSlopeDivCheck", u"Größe", HW_ROUND_UNSET, 0, Division::AnyFraction, nullptr},
    };
    for (auto const& row : cases) {
        fxpBlockProperties copy;
        copy.copyFrom(row.block);
        for (fxpClientProp* const client : {row.block.getFxpClientProp(), copy.getFxpClientProp()}) {
            SCOPED_TRACE(row.className);
            EXPECT_EQ(client->getClassName(), row.className);
            EXPECT_EQ(client->getUStrIdentifier(), row.identifier);
            EXPECT_TRUE(client->getProductionHardware()->isHWDeviceTypeASIC());
            EXPECT_EQ(client->getProductionHardware()->getHWIntDivRndMode(), row.rounding);
            EXPECT_EQ(client->getSystemSettingForDoMinMaxLog(), row.logSetting);
            // The log setting 2 of the internal calculation gives log mode 2; the setting 0 of the
            // other rows gives 3.
            EXPECT_EQ(client->getFxpLogs()->logMode, row.logSetting == 2 ? 2 : 3);
            EXPECT_EQ(client->getNetSlopeCorrectionMethod(), row.division);
            EXPECT_EQ(client->getDataTypeAccess(), row.access);
            EXPECT_EQ(client->getPendingErrorDiagnostic(), nullptr);
        }
    }
    manager.reset();
}
