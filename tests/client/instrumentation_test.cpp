/*
 * Checks the log that a block's client keeps of its values: range, histogram by magnitude, zeros,
 * event counts and whether all values were integers. fxpLogStruct_Init fixes the mode and may
 * register the client with the data manager; later updates then go into the log, to the manager or
 * nowhere. The first tests read the block's own log. Those with the fixture follow the values to
 * the manager, a single instance whose state would otherwise pass from test to test.
 */
#include <ktvarnex/client/instrumentation.h>

#include "client/testClient.h"
#include "ownNames.h"

#include <ktvarnex/client/BlockClientProperties.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <tuple>

using IRInstrumentation::DataManager;

namespace {

// An empty log has kLargest as minimum and -kLargest as maximum, so that the first number replaces
// both. The tests use this pair as the sign that nothing was logged.
constexpr double kLargest = std::numeric_limits<double>::max();
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
// The counts are unsigned but stop at this value, the largest signed 32-bit number.
constexpr std::uint32_t kMostEvents = 2147483647;

using Bins = std::vector<std::tuple<int, unsigned, unsigned>>;
// Turns the histogram into comparable tuples of exponent, positive count and other count. The
// order is kept, so a comparison also checks that the bins are sorted.
Bins binsOf(fxpLogStruct_tag const& aLog)
{
    Bins bins;
    for (auto const& [exponent, positive, other] : aLog.histogram) bins.emplace_back(exponent, positive, other);
    return bins;
}

void log(TestBlock& aBlock, std::vector<double> aValues, fxpDataTypeProp const* aType = &kDoubleType)
{
    fxpLogUpdateMinMax(&aBlock, aType, aValues.data(), aValues.size());
}

TEST(Instrumentation, ChoosesTheModeFromBothSettings)
{
    struct Case {
        int system, local, mode;
        bool isActive;
    };
    // A system setting of 1 or 2 is active; a local 0 then follows it, and a local 2 turns 1 into
    // 2. System setting 3 wins over the local one, and unknown settings such as 0, 4 or -1 also
    // end in the inactive mode 3.
    for (const auto& [system, local, mode, isActive] :
         {Case{1, 0, 1, true}, Case{1, 1, 1, true}, Case{1, 2, 2, true}, Case{2, 0, 2, true}, Case{3, 2, 3, false},
          Case{0, 2, 3, false}, Case{4, 1, 3, false}, Case{-1, 1, 3, false}}) {
        SCOPED_TRACE(std::to_string(system) + ", " + std::to_string(local));
        TestBlock block;
        EXPECT_FALSE(fxpLogActive(&block));
        // Must be set before the call below, which works out the mode and stores it in the log.
        block.fTestClient->fLogSetting = system;
        fxpLogStruct_Init(&block, local, false);
        EXPECT_EQ(block.log().logMode, mode);
        EXPECT_EQ(fxpLogActive(&block), isActive);

        // A value in a caller's buffer, or in its fat form, is logged in mode 1 only.
        const std::int8_t thin[] = {-3, 5};
        // Stored integers count in halves: -3 stands for -1.5, 5 for 2.5, the fat 20 for 10.0 and
        // -128 for -64.0.
        const fxpDataTypeProp type = makeFixedPoint(true, 8, -1);
        fxpLogUpdateMinMaxVec(&block, reinterpret_cast<char const*>(thin), &type, 2);
        // A negative number of values must add nothing; the range checked below is that of the two
        // values alone.
        fxpLogUpdateMinMaxVec(&block, reinterpret_cast<char const*>(thin), &type, -1);
        EXPECT_EQ(block.log().minimum, mode == 1 ? -1.5 : kLargest);
        EXPECT_EQ(block.log().maximum, mode == 1 ? 2.5 : -kLargest);
        fxpScalarOversized fat = {{20}};
        fxpLogUpdateMinMax(&block, &fat, &type);
        EXPECT_EQ(block.log().maximum, mode == 1 ? 10.0 : -kLargest);
        const std::int8_t least = -128;
        fxpLogUpdateMinMaxSc(&block, reinterpret_cast<char const*>(&least), &type);
        EXPECT_EQ(block.log().minimum, mode == 1 ? -64.0 : kLargest);
    }
}

TEST(Instrumentation, StartsAnewButKeepsMagnitudesAndRegistration)
{
    TestBlock block;
    EXPECT_EQ(block.log().alwaysInteger, 0);
    // Logged before the first initialisation, so that there are magnitudes for it to keep.
    log(block, {0.0, 2.5});
    block.log().overflows = block.log().saturations = block.log().divisionsByZero = 7;
    // Any id other than the unregistered one will do: the call below asks for registration but
    // must leave an existing id alone.
    block.log().dataManagerId = 42;
    fxpLogStruct_SetLogDataType(&block, 3);
    EXPECT_EQ(block.log().hasLoggingType, 1);
    EXPECT_EQ(block.log().loggingTypeId, 3);

    fxpLogStruct_Init(&block, 0, true);
    fxpLogStruct_tag const& log = block.log();
    EXPECT_EQ(log.overflows + log.saturations + log.divisionsByZero, 0U);
    EXPECT_EQ(log.minimum, kLargest);
    EXPECT_EQ(log.maximum, -kLargest);
    // 2 means that no value has been seen yet. It differs from the 0 of a log that was never
    // initialised.
    EXPECT_EQ(log.alwaysInteger, 2);
    EXPECT_EQ(log.hasLoggingType, 0);
    EXPECT_EQ(log.loggingTypeId, -10);
    EXPECT_EQ(binsOf(log), (Bins{{1, 1, 0}}));
    EXPECT_EQ(log.zeros, 1U);
    EXPECT_EQ(log.dataManagerId, 42U);
}

TEST(Instrumentation, SortsValuesByMagnitude)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    // A value's bin is its binary exponent: 3.0 falls in bin 1, 0.5 in bin -1 and the smallest
    // subnormal in bin -1074. Infinity has no exponent and joins 1.0 in bin 0, which gives the 2
    // there. Both zeros are counted apart, and negative values go into the last column.
    log(block, {1.0, 3.0, 0.5, -4.0, 0.0, -0.0, 0x1p-1074, -kLargest, kInfinity});
    EXPECT_EQ(binsOf(block.log()), (Bins{{-1074, 1, 0}, {-1, 1, 0}, {0, 2, 0}, {1, 1, 0}, {2, 0, 1}, {1023, 0, 1}}));
    EXPECT_EQ(block.log().zeros, 2U);
    EXPECT_EQ(block.log().minimum, -kLargest);
    EXPECT_EQ(block.log().maximum, kInfinity);

    TestBlock other;
    fxpLogStruct_Init(&other, 0, false);
    // NaN leaves range, histogram and zeros alone but still counts as a value that is no integer.
    log(other, {kNaN});
    EXPECT_EQ(other.log().minimum, kLargest);
    EXPECT_EQ(other.log().maximum, -kLargest);
    EXPECT_EQ(other.log().alwaysInteger, 0);
    EXPECT_TRUE(other.log().histogram.empty());
    EXPECT_EQ(other.log().zeros, 0U);

    other.log().zeros = kMostEvents; // the count saturates here
    log(other, {0.0});
    EXPECT_EQ(other.log().zeros, kMostEvents);
}

TEST(Instrumentation, SortsASingleValueIntoTheHistogram)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    // 5.0 and 4.0 lie between 4 and 8 and share bin 2 with -5.0, which goes into the other column.
    // 0.3 lies between 0.25 and 0.5, hence bin -2.
    for (const double value : {5.0, -5.0, 4.0, 0.0, 0.3}) fxpLogHistogram(&block, &kDoubleType, value);
    EXPECT_EQ(binsOf(block.log()), (Bins{{-2, 1, 0}, {2, 2, 1}}));
    EXPECT_EQ(block.log().zeros, 1U);
}

TEST(Instrumentation, RemembersWhetherAllWereIntegers)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    // Infinity doesn't end the state 1, whereas 2.5 does. The 0 then stays, even though 4.0 is an
    // integer.
    for (const auto& [value, state] : {std::pair{2.0, 1}, {kInfinity, 1}, {2.5, 0}, {4.0, 0}}) {
        log(block, {value});
        EXPECT_EQ(block.log().alwaysInteger, state) << value;
    }
    // Only a type without any scaling sets the state to 1 whatever the value is.
    const fxpDataTypeProp integer = makeFixedPoint(false, 9), halves = makeFixedPoint(false, 9, -1),
                          biased = makeFixedPoint(false, 9, 0, 1.0, 0.5);
    // Either a scale of one half or an offset of 0.5 is enough to make the values decide, so the
    // earlier 0 remains.
    for (auto const* const type : {&halves, &biased}) {
        log(block, {4.0}, type);
        EXPECT_EQ(block.log().alwaysInteger, 0);
    }
    log(block, {0.5}, &integer);
    EXPECT_EQ(block.log().alwaysInteger, 1);
}

TEST(Instrumentation, MergesLogs)
{
    TestBlock first, second;
    fxpLogStruct_Init(&first, 0, false);
    // Initialised with another mode and later given an id, to show that a merge takes over
    // neither.
    fxpLogStruct_Init(&second, 2, false);
    log(first, {1.0, 4.0, 0.0});
    log(second, {-1.5, 2.0, 0.0});
    first.log().overflows = kMostEvents;
    second.log().overflows = 5;
    first.log().saturations = 2;
    second.log().saturations = 3;
    second.log().dataManagerId = 9;

    // Merges the second log into the first. 1.0 and -1.5 both have exponent 0, which gives one
    // count in each column of that bin; the other bins come from one side each. 5 more overflows
    // can't raise a count already at its limit.
    fxpLogUpdateMinMax(&first, &second);
    EXPECT_EQ(first.log().minimum, -1.5);
    EXPECT_EQ(first.log().maximum, 4.0);
    EXPECT_EQ(binsOf(first.log()), (Bins{{0, 1, 1}, {1, 1, 0}, {2, 1, 0}}));
    EXPECT_EQ(first.log().zeros, 2U);
    EXPECT_EQ(first.log().overflows, kMostEvents);
    EXPECT_EQ(first.log().saturations, 5U);
    EXPECT_EQ(first.log().logMode, 1);
    EXPECT_EQ(first.log().dataManagerId, fxpLogStruct_tag::kNotRegistered);

    // The merged state is the smaller of the two: a single 0 decides, and 2 remains only if
    // neither log has seen a value.
    constexpr int kMerged[3][3] = {{0, 0, 0}, {0, 1, 1}, {0, 1, 2}};
    for (int one = 0; one < 3; ++one)
        for (int other = 0; other < 3; ++other) {
            // Both states are set anew for each pair because the merge overwrites the first. The
            // other counts go on growing and aren't checked here.
            first.log().alwaysInteger = one;
            second.log().alwaysInteger = other;
            fxpLogUpdateMinMax(&first, &second);
            EXPECT_EQ(first.log().alwaysInteger, kMerged[one][other]) << one << ", " << other;
        }
}

TEST(Instrumentation, CollectsValuesForOnePass)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    std::vector<double> values;
    fxpScalarOversized value;
    value.FltPt = 3.0;
    // With the flag false and a vector given, the value is neither collected nor logged.
    addToInstrumentationVector(&block, &kDoubleType, &value, false, &values);
    EXPECT_TRUE(values.empty());
    addToInstrumentationVector(&block, &kDoubleType, &value, true, &values);
    EXPECT_EQ(values, std::vector{3.0});
    // The dispatcher's flag works the same way: false leaves the log untouched even though a value
    // is waiting.
    instrumentationDispatcher(&block, values, &kDoubleType, false);
    EXPECT_EQ(block.log().maximum, -kLargest);
    instrumentationDispatcher(&block, values, &kDoubleType, true);
    EXPECT_EQ(block.log().maximum, 3.0);
    value.FltPt = 5.0;
    // Without a vector the value is logged at once, even though the flag is false.
    addToInstrumentationVector(&block, &kDoubleType, &value, false, nullptr);
    EXPECT_EQ(block.log().maximum, 5.0);
}

TEST(Instrumentation, IgnoresBlocksWithoutClient)
{
    fxpBlockProperties empty;
    std::vector<double> values = {1.0};
    // Neither block has a log. Apart from fxpLogActive, the calls are only required to return
    // without touching one.
    for (fxpBlockProperties* const block : {static_cast<fxpBlockProperties*>(nullptr), &empty}) {
        fxpLogStruct_Init(block, 0, true);
        fxpLogStruct_SetLogDataType(block, 1);
        EXPECT_FALSE(fxpLogActive(block));
        fxpLogUpdateMinMax(block, &kDoubleType, values.data(), 1);
        fxpLogUpdateMinMaxSc(block, reinterpret_cast<char const*>(values.data()), &kDoubleType);
        fxpLogUpdateMinMax(block, block);
        instrumentationDispatcher(block, values, &kDoubleType, true);
        fxpCleanUpDataManager(block);
    }
}

// Resets the data manager before and after each test, because clients left registered would change
// where later values go.
struct InstrumentationAtDataManager : testing::Test {
    InstrumentationAtDataManager() { fManager.reset(); }
    ~InstrumentationAtDataManager() override { fManager.reset(); }
    DataManager& fManager = DataManager::getInstance();
};

TEST_F(InstrumentationAtDataManager, RegistersOnceAndStreamsValues)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 0, false);
    EXPECT_FALSE(fManager.hasClientProperties());
    fxpLogStruct_Init(&block, 0, true);
    // The log holds the manager's key. Initialising again must reuse it, or the client would be
    // registered twice.
    const std::uint64_t key = block.log().dataManagerId;
    fxpLogStruct_Init(&block, 0, true);
    EXPECT_EQ(block.log().dataManagerId, key);

    log(block, {1.0, 2.5});
    log(block, {-3.0});
    // Entries are looked up by logging id, so the key has to be translated first.
    const int id = fManager.getLoggingIDGivenKey(key);
    EXPECT_EQ(fManager.entry(id).values, (std::vector{1.0, 2.5, -3.0}));
    EXPECT_TRUE(fManager.entry(id).isLogged);
    // A registered client's values go to the manager instead of its own log, which still looks
    // empty.
    EXPECT_EQ(block.log().minimum, kLargest);

    // The entry holds its properties through a more general pointer. The cast gives null for
    // another type, which is why it is asserted before use.
    auto const properties =
        std::dynamic_pointer_cast<IRInstrumentation::BlockClientProperties>(fManager.entry(id).properties);
    ASSERT_TRUE(properties);
    EXPECT_EQ(properties->path, u"model/Gain:1");
    EXPECT_EQ(properties->elementName, u"element");
    EXPECT_TRUE(properties->modelReferencePath.empty());
}

TEST_F(InstrumentationAtDataManager, DropsValuesWithoutLoggingEntry)
{
    TestBlock block, other;
    fxpLogStruct_Init(&block, 0, true);
    // Removes only the logging entry; the client stays registered. Its values therefore don't fall
    // back to its own log but are lost.
    fManager.dropLoggingEntry(block.log().dataManagerId);
    log(block, {1.0});
    EXPECT_EQ(block.log().minimum, kLargest);

    // The client keeps its id after the clean-up, so its values are dropped until no client is registered.
    fxpLogStruct_Init(&other, 0, true);
    // A weak pointer watches the record without keeping it alive, so its expiry shows that the
    // clean-up released the last owner.
    std::weak_ptr const record = fManager.entry(fManager.getLoggingIDGivenKey(other.log().dataManagerId)).properties;
    fxpCleanUpDataManager(&other);
    EXPECT_TRUE(record.expired());
    fxpLogStruct_Init(&other, 0, true);
    log(other, {1.0});
    EXPECT_EQ(other.log().minimum, kLargest);
    // This removes the last registered client. From here on the other block logs into its own log
    // again, although it still carries its old id.
    fxpCleanUpDataManager(&block);
    EXPECT_FALSE(fManager.hasClientProperties());
    log(other, {1.0});
    EXPECT_EQ(other.log().minimum, 1.0);
}

TEST_F(InstrumentationAtDataManager, FollowsTheSwitches)
{
    // Stays off for the whole test, so the first initialisation doesn't register even though it
    // asks to.
    const TsScopedValue noManager(*TSFEAT_DataManagerInstrumentation, 0);
    TestBlock block;
    fxpLogStruct_Init(&block, 0, true);
    EXPECT_EQ(block.log().dataManagerId, fxpLogStruct_tag::kNotRegistered);

    const TsScopedValue accelerated(*TSFEAT_DataManagerInstrumentationAccel, 1);
    // The second switch makes registration depend on the manager's consent: refused here, granted
    // after the next change.
    fManager.setAcceptsClientProperties(false);
    fxpLogStruct_Init(&block, 0, true);
    EXPECT_EQ(block.log().dataManagerId, fxpLogStruct_tag::kNotRegistered);
    fManager.setAcceptsClientProperties(true);
    fxpLogStruct_Init(&block, 0, true);
    EXPECT_TRUE(fManager.hasClientProperties());
    // Although the client is now registered, the value still reaches the block's own log, unlike
    // with the first switch on.
    log(block, {1.0});
    EXPECT_EQ(block.log().minimum, 1.0);
}

} // namespace
