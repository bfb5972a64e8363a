/*
 * Checks how a block's properties hold a client and keep it informed of the block's path. Setting
 * a path or a client passes the path on, and copying a block clones its client. Two free functions
 * then look through block and client for a type table and a held error, and must cope with a gap
 * at any step.
 */
#include <ktvarnex/client/fxpBlockProperties.h>

#include "client/clientQueries.h"

#include <ktplatform/typeTable.h>

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace {

// The smallest client that the tests need: it notes the path it is told and hands out a type table
// access chosen by the test. The start value "not told" shows whether a path ever arrived.
class PathClient final : public fxpClientProp {
public:
    PathClient* clone() const override { return new PathClient(*this); }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    void setInstrumentationIdentifier(std::u16string const& aPath) override { fPath = aPath; }
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return fAccess; }

    std::u16string fPath = u"not told";
    _tsDataTypeAccess_tag* fAccess = nullptr;
};

} // namespace

TEST(BlockProperties, TellEachClientThePath)
{
    fxpBlockProperties block;
    EXPECT_EQ(block.getVarnexClientInterface(), nullptr);
    EXPECT_EQ(block.getFxpClientPropBase(), nullptr);

    block.setPathItem("model/Gain");
    // The test keeps a share of the client so that it can look into it while the block uses it.
    const ktboost::shared_ptr<PathClient> client(new PathClient);
    block.setFxpClientProp(client);
    EXPECT_EQ(client->fPath, u"model/Gain");
    block.setPathItem("Größe");
    // A null path is ignored: block and client keep the former one.
    block.setPathItem(nullptr);
    EXPECT_EQ(client->fPath, u"Größe");
    EXPECT_EQ(block.getPathItem(), u"Größe");

    // A mark in the source's log, by which the copy below shows that logs are cloned too.
    client->getFxpLogs()->zeros = 5;
    fxpBlockProperties other;
    other.setPathItem("other");
    // The clone is told the path of its new block, "other", and not that of the block it came
    // from.
    other.copyFrom(block);
    auto const* const copy = dynamic_cast<PathClient*>(other.getFxpClientProp());
    ASSERT_NE(copy, nullptr);
    EXPECT_NE(copy, client.get());
    EXPECT_EQ(copy->fPath, u"other");
    EXPECT_EQ(other.getFxpClientProp()->getFxpLogs()->zeros, 5u);
    EXPECT_EQ(client->fPath, u"Größe");

    // Copying from a block without a client removes the client held so far.
    other.copyFrom(fxpBlockProperties());
    EXPECT_EQ(other.getFxpClientProp(), nullptr);
}

TEST(BlockProperties, FindTheTypeTableAndAHeldErrorAsFarAsThereIsAClient)
{
    TSTypeSys::DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block;
    // A null block and a block without a client must give the same answers.
    for (fxpBlockProperties const* missing : {static_cast<fxpBlockProperties const*>(nullptr), &std::as_const(block)}) {
        EXPECT_EQ(fxpBlockPropertiesGetDataTypeTable(missing), nullptr);
        EXPECT_FALSE(holdsError(missing));
    }

    // The test never deletes this client; it leaves that to the block.
    auto* const client = new PathClient;
    block.setFxpClientProp(client);
    EXPECT_EQ(fxpBlockPropertiesGetDataTypeTable(&block), nullptr);
    client->fAccess = &access;
    EXPECT_EQ(fxpBlockPropertiesGetDataTypeTable(&block), &table);
    EXPECT_FALSE(holdsError(&block));
    client->setHoldErrorFlag();
    EXPECT_TRUE(holdsError(&block));
}
