/*
 * Pins what the fixture builders return, so that rule tests can rely on their defaults. One test
 * covers default and given port properties, one the signals made from a list of types, and one the
 * identifier of a block's client and of its clone.
 */
#include <ktvarnex/harness/sampleFixtures.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

// The text of the sample block, in ruleInputText_test.cpp, pins the sample inputs and the hardware.
namespace RuleTest {
namespace {

TEST(SampleFixtures, AttributesHoldTheSampleInputsOrTheGivenOnes)
{
    // The product sample is the sum sample with the operator of ports 0 to 2 replaced by kTimes; a
    // difference in any other property fails the comparison.
    PortProperties products = getSamplePortProperties_Sum();
    for (unsigned long port = 0; port < 3; ++port) products.setOperator(port, kTimes);
    EXPECT_TRUE(getSamplePortProperties_Mul() == products);

    const auto sum = getBaseInterfaceAttributesImpl_Instance(),
               product = getBaseInterfaceAttributesImpl_Instance(products);
    EXPECT_TRUE(sum->getPortProperties() == getSamplePortProperties_Sum());
    EXPECT_TRUE(product->getPortProperties() == products);
    EXPECT_EQ(sum->getFixedOpFloatingYields(), FixedOpFloatingYields::FloatingPoint);
    EXPECT_EQ(sum->getClient()->getMaxSupportedWordLength(), 65535U);
    // The production hardware compares as different for the two instances, so a test must not
    // expect them to share it.
    EXPECT_NE(sum->getClient()->getProductionHardware(), product->getClient()->getProductionHardware());
}

TEST(SampleFixtures, ABlockFromTypesKnowsTheSizeOfItsFirstInputOnly)
{
    const auto inputsFor = [](std::vector<SignalType> const& aTypes) {
        return getMock_GenericBlock_Instance_plat64x(aTypes)->getPortProperties();
    };
    const auto signal = [](SignalType const& aType, boost::optional<unsigned long> aLength) {
        return Signal(aType, kNoOperator, {aLength}, boost::indeterminate, boost::indeterminate, {});
    };
    // An empty list still gives one input, of unknown type and length 1. With three types, the
    // first has length 1 and the other two have no length.
    EXPECT_TRUE(inputsFor({}) == portsOf({signal(kUnknown, 1)}));
    EXPECT_TRUE(inputsFor({s(8), u(9), kUnknown}) ==
                portsOf({signal(s(8), 1), signal(u(9), boost::none), signal(kUnknown, boost::none)}));
}

TEST(SampleFixtures, TheBlocksClientNamesItselfButItsCloneDoesNot)
{
    const auto client = getMock_GenericBlock_Instance_plat64x()->getClient();
    EXPECT_EQ(client->getUStrIdentifier(), u"ErrorReportingClient");
    // The unique_ptr deletes the raw pointer that clone() returns.
    EXPECT_EQ(std::unique_ptr<VarnexClientInterface>(client->clone())->getUStrIdentifier(), u"");
}

} // namespace
} // namespace RuleTest
