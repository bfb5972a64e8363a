/*
 * Checks the lookups against listed answers, against a separate calculation of the interpolation
 * and, between their two roads, against themselves. A test describes a lookup as a TableCall, runs
 * it through lookUp or TableArrays and compares the output, while the block that goes along may
 * hear of overflows, log values, tolerate failed checks or stop the run. For random calls from
 * randomCall, bracketOf finds the breakpoints around an input and Step repeats the interpolation
 * between them, either in exact fractions or with the scalar operations. In two dimensions the
 * reference goes along the columns first, at both rows, and then between the rows.
 */
#include <ktvarnex/fx1/fxp_util/lookup/tableLookup.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/lookup/tableCall.h"
#include "fx1/fxp_util/scalar/fatQueries.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>

#include <gtest/gtest.h>

#include <functional>

using namespace lookupTest;

namespace {

// Differs from kFloorWrap in the overflow mode alone. With it the listed input -100 extrapolates
// to 10 - 200 = -190, which an 8-bit signed output stores as -128 and reports as one saturation.
constexpr fxpOperationChoices kFloorSaturate = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
using Counts = std::pair<unsigned, unsigned>;

/// A block that logs values keeps a lookup off the plain loops.
void chooseRoad(CastBlock& aBlock, bool aIsGeneral) { aBlock.client->getFxpLogs()->logMode = aIsGeneral; }

// Each case runs on both roads and must give the same values and events on each. Expected values
// are in the order of the elements; those of a complex table alternate between real and imaginary
// parts.
struct TableCase {
    char const* what;
    Rule rule;
    TableCall call;
    Values expected;
    // The default demands silence: a case that leaves this out fails as soon as the block hears of
    // any overflow.
    Counts events = {}; ///< wraps and saturations
};

// Made for the default breakpoints 0, 10, 20 with the table 10, 30, 20. Input 4 interpolates to 10
// + 0.4 * 20 = 18, and 25 extrapolates to 20 - 5 = 15. NaN takes the last table value under every
// rule but extrap, where it stays NaN.
const Values kAround = {-5, 0, 4, 5, 10, 12, 20, 25, kNaN};
// Stored column by column: the first row is 0, 10, 30 and the second 100, 110, 170. For rows at 0
// and 10 and columns at 0, 1 and 3, the inputs 5 and 2 give 20 and 140 along the columns, then 80
// between the rows.
const Values kTwoByThree = {0, 100, 10, 110, 30, 170};

// clang-format off
const TableCase kTableCases[] = {
    {"below", below, {.inputs = kAround}, {10, 10, 10, 10, 30, 30, 20, 20, 20}},
    {"above", above, {.inputs = kAround}, {10, 10, 30, 30, 30, 20, 20, 20, 20}},
    {"nearest", nearest, {.inputs = kAround}, {10, 10, 10, 30, 30, 30, 20, 20, 20}},
    {"linear", interp, {.inputs = kAround}, {10, 10, 18, 20, 30, 28, 20, 20, 20}},
    {"extrapolated", extrap, {.inputs = kAround}, {0, 10, 18, 20, 30, 28, 20, 15, kNaN}},
    {"extrapolated words", extrap, {.inType = s(8), .inputs = {-7, 3, 23, -100}, .choices = kFloorSaturate}, {-4, 16, 17, -128}, {0, 1}},
    {"the last of equal breakpoints", interp, {.points = {0, 1, 1, 2}, .table = {1, 2, 3, 4}, .inputs = {1}}, {3}},
    {"an end without width", extrap, {.points = {0, 0, 1}, .inputs = {-1}}, {10}},
    {"one breakpoint", extrap, {.points = {1}, .table = {5}, .inputs = {0, 1, 2, kNaN}}, {5, 5, 5, 5}},
    {"one input", interp, {.inputs = {5}, .outCount = 3}, {20, 20, 20}},
    {"no input", interp, {.outType = s(8, 0, 1.0, 3.0), .outCount = 2}, {3, 3}},
    {"complex", interp, {.table = {10, -1, 30, -3, 20, -2}, .inputs = {5, 15}, .isComplex = true}, {20, -2, 25, -2.5}},
    {"distances in the input's type", nearest,
     {.inType = u(8), .pointType = s(8), .points = {-50, 50}, .table = {1, 2}, .inputs = {10}, .choices = kFloorSaturate}, {1}, {0, 1}},
    {"an unsigned table rounds the magnitude", interp, {.inType = u(8), .points = {0, 3}, .table = {200, 100}, .inputs = {1}}, {167}},
    {"a signed one the term", interp, {.inType = s(9), .points = {0, 3}, .table = {200, 100}, .inputs = {1}}, {166}},
    {"a width above the type", interp, {.inType = s(16), .points = {-20000, 20000}, .table = {0, 1000}, .inputs = {0}}, {500}},
    {"only the result is limited", interp,
     {.inType = s(16), .outType = s(8), .points = {0, 10}, .table = {-1000, 1000}, .inputs = {5, 9}, .choices = kFloorSaturate}, {0, 127}, {0, 1}},
    {"also under a bias", interp,
     {.inType = s(16), .outType = s(8, 0, 1.0, 50.0), .points = {0, 10}, .table = {-1000, 1000}, .inputs = {5}}, {0}},
    {"32 bits take the product first", interp, {.inType = s(16), .points = {0, 3}, .table = {0, 3}, .inputs = {1}}, {1}},
    {"33 bits the fraction", interp, {.inType = s(17), .pointType = s(16), .tableType = s(16), .points = {0, 3}, .table = {0, 3}, .inputs = {1}}, {0}},
    {"singles", interp, {.inType = kSingleType, .points = {0, 3}, .table = {0, 5}, .inputs = {1}}, {1.0F / 3.0F * 5.0F}},
    {"singles into a double", interp, {.inType = kSingleType, .outType = kDoubleType, .points = {0, 3}, .table = {0, 5}, .inputs = {1}}, {1.0 / 3 * 5}},
    {"a double between singles", below, {.pointType = kSingleType, .inputs = {10 - 1e-9}}, {10}},

    {"an input on a breakpoint of another slope", below,
     {.inType = s(16, -4, 1.6), .pointType = s(16), .points = {10, 20, 30, 40}, .table = {1, 2, 3, 4}, .inputs = {20, 29.9, 30}}, {2, 2, 3}},
    {"a boolean on such a breakpoint", below,
     {.inType = kBooleanType, .pointType = s(16, -8, 1.2512218963831867, -5), .tableType = s(16), .points = {0, 1, 2}, .table = {1, 2, 3}, .inputs = {1}}, {1}},
    {"a long word on a decimal breakpoint", below,
     {.inType = s(64, -32), .pointType = s(16, -4, 1.6), .tableType = s(16), .points = {50, 100, 150}, .table = {1, 2, 3}, .inputs = {100, 99.99}}, {2, 1}},
    {"a double on a decimal breakpoint", below,
     {.pointType = s(16, -4, 1.6), .tableType = s(16), .points = {0, 7.1, 30}, .table = {1, 2, 3}, .inputs = {7.1, 7.05, 30}}, {2, 1, 3}},
    {"and above it", above,
     {.pointType = s(16, -4, 1.6), .tableType = s(16), .points = {0, 7.1, 30}, .table = {1, 2, 3}, .inputs = {7.1, 7.15, 0}}, {2, 3, 1}},
    {"a decimal on a single breakpoint", below,
     {.inType = s(16, -4, 1.6), .pointType = kSingleType, .tableType = s(16), .points = {0, 7.1, 30}, .table = {1, 2, 3}, .inputs = {7.1, 7, 30}}, {2, 1, 3}},
    {"a decimal finer than a single on such a breakpoint", below,
     {.inType = s(32, -24, 1.6777216), .pointType = kSingleType, .tableType = s(16), .points = {47.1, 47.2, 47.3}, .table = {1, 2, 3}, .inputs = {47.2, 47.25, 47.3}}, {2, 2, 3}},
    {"on both sides of the middle between two neighbouring singles", nearest,
     {.inType = s(32, -24, 1.6777216), .pointType = kSingleType, .tableType = s(16), .points = {40, 47.2, 47.200004}, .table = {1, 2, 3}, .inputs = {47.200002, 47.200003}}, {2, 3}},
    {"nothing is interpolated there", interp,
     {.pointType = s(16, -4, 1.6), .tableType = s(16), .points = {0, 7.1, 30}, .table = {0, 100, 50}, .inputs = {7.1}}, {100}},
    {"halfway between a decimal's floating breakpoints", nearest,
     {.inType = s(16, -4, 1.6), .pointType = kDoubleType, .tableType = s(16), .points = {7.1, 7.3, 8}, .table = {1, 2, 3}, .inputs = {7.1, 7.2, 7.6, 7.7}}, {1, 2, 2, 3}},
    {"just below a half breakpoint", below,
     {.pointType = kHalfType, .tableType = s(16), .points = {0, 1000.5, 1100}, .table = {1, 2, 3}, .inputs = {1000.3, 1000.5, 1099.9}}, {1, 2, 2}},
    {"tenths that would round to half breakpoints", below,
     {.inType = s(16, -4, 1.6), .pointType = kHalfType, .tableType = s(16), .points = {0, 1000.5, 1100}, .table = {1, 2, 3}, .inputs = {1000.3, 1000.5, 1099.8}}, {1, 2, 2}},
    {"the breakpoint above is that one", above,
     {.pointType = kHalfType, .tableType = s(16), .points = {0, 1000.5, 1100}, .table = {1, 2, 3}, .inputs = {1000.3, 1000.7}}, {2, 3}},
    {"on a breakpoint that is larger by a rounding error", above,
     {.pointType = scaledDouble(u(32, -7, 1.28)), .tableType = s(16), .points = {0, 0.6, 0.7, 0.8}, .table = {1, 2, 3, 4}, .inputs = {0.7, 0.71}}, {3, 4}},
    {"millionths at the single breakpoint to which they round", above,
     {.inType = s(32, -20, 1.048576), .pointType = kSingleType, .tableType = s(16), .points = {-64, -32, 0, 32}, .table = {1, 2, 3, 4}, .inputs = {-32.000001, -31.9}}, {2, 3}},
    {"a word just below a single breakpoint", below,
     {.inType = s(32), .pointType = kSingleType, .points = {0, 16777220, 33554432}, .table = {1, 2, 3}, .inputs = {16777219, 16777220, 33554431}}, {1, 2, 2}},
    {"a bias cancels in a distance", nearest,
     {.inType = u(8, 0, 1.0, 100.0), .tableType = s(8), .points = {100, 120, 140}, .table = {1, 2, 3}, .inputs = {101, 120, 129, 130}}, {1, 2, 2, 3}},
    {"distances between different slopes", nearest,
     {.inType = s(16), .pointType = s(16, -4, 1.6), .tableType = s(8), .points = {10, 20, 30}, .table = {1, 2, 3}, .inputs = {14, 15}}, {1, 2}},
    {"a converter among binary breakpoints", interp,
     {.inType = u(12, -11, 1.65), .pointType = s(16, -12), .tableType = s(16), .points = {2, 4}, .table = {0, 100}, .inputs = {3}}, {50}},
    {"a table and an output of different slopes", interp,
     {.inType = s(16), .tableType = s(16, 0, 1.5), .outType = s(16), .points = {0, 10}, .table = {0, 150}, .inputs = {5}}, {75}},
    {"no calculation where one table value counts", interp,
     {.inType = s(16), .pointType = s(16, -4, 1.6), .tableType = u(16, -7, 1.28, -273.15), .points = {0, 10, 20}, .table = {-272, -272, -100}, .inputs = {5, 10}}, {-272, -272}},
    {"the first breakpoint of another bias", extrap,
     {.inType = u(16, -7, 1.28, -273.15), .pointType = s(16), .tableType = s(16), .points = {20, 30}, .table = {100, 50}, .inputs = {20}}, {100}},
    {"an input coarser than its breakpoints", interp,
     {.inType = u(8), .pointType = u(8, -2), .tableType = u(8), .points = {0.75, 1.25}, .table = {100, 200}, .inputs = {1}}, {200}},

    {"2-D below", below, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .inputs = {10, 9}, .columnInputs = {3, 2}}, {170, 10}},
    {"2-D above", above, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .inputs = {0, 1}, .columnInputs = {2, 1}}, {30, 110}},
    {"2-D nearest", nearest, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .inputs = {4, 5}, .columnInputs = {2, 0.4}}, {30, 100}},
    {"2-D linear", interp, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .inputs = {5}, .columnInputs = {2, 5, -1}}, {80, 100, 50}},
    {"2-D extrapolated", extrap, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .inputs = {5, 20, 5}, .columnInputs = {5, 2, 2}}, {140, 260, 80}},
    {"a single row", extrap, {.points = {0}, .columns = {0, 1, 3}, .inputs = {5}, .columnInputs = {5}}, {10}},
    {"one empty input", below, {.points = {0, 10}, .columns = {0, 1, 3}, .table = kTwoByThree, .columnInputs = {3, 3}}, {0, 0}},
    {"the first stage rounds", interp,
     {.inType = s(8), .points = {0, 2}, .columns = {0, 2}, .table = {0, 0, 1, 3}, .inputs = {1}, .columnInputs = {1}}, {0}},
    {"one floating type makes both stages floating", interp,
     {.inType = kDoubleType, .tableType = s(32), .columnInType = s(32), .columnType = s(32), .points = {0, 2}, .columns = {0, 3},
      .table = {0, 0, 3, 3}, .inputs = {1}, .columnInputs = {1}}, {1}},
    {"extrapolation quantises its first stage only for the events", extrap,
     {.inType = s(8), .points = {0, 2}, .columns = {0, 1}, .table = {0, 0, 100, -90}, .inputs = {1}, .columnInputs = {2}}, {10}, {2, 0}},
};
// clang-format on

TEST(TableLookup, GivesTheValueOfEachRule)
{
    for (auto const& [what, rule, call, expected, events] : kTableCases) {
        for (const bool isGeneral : {false, true}) {
            // A new block for each road keeps the events of one run out of the count of the other.
            CastBlock block;
            chooseRoad(block, isGeneral);
            EXPECT_EQ(lookUp(rule, call, &block), withoutNaN(expected)) << what << ", general: " << isGeneral;
            EXPECT_EQ(block.heard(), events) << what << ", general: " << isGeneral;
        }
    }
}

TEST(TableLookup, LogsEachStageOfEachPartOnce)
{
    // The manager is one shared instance, so each call resets it once the values are copied.
    // Otherwise entries of one lookup would still be there for the next.
    auto& manager = IRInstrumentation::DataManager::getInstance();
    const auto logged = [&](Rule aRule, TableCall const& aCall) {
        TestBlock block;
        fxpLogStruct_Init(&block, 1, true);
        lookUp(aRule, aCall, &block);
        const Values values = manager.entry(manager.getLoggingIDGivenKey(block.log().dataManagerId)).values;
        manager.reset();
        return values;
    };
    // Three output elements share the one input, yet its result is logged once and not three
    // times.
    EXPECT_EQ(logged(below, {.inputs = {15}, .outCount = 3}), Values{30});
    TableCall call = {.points = {0, 2},
                      .columns = {0, 2},
                      .table = {0, 0, 10, -10, 2, -2, 20, -20},
                      .inputs = {1},
                      .columnInputs = {1},
                      .isComplex = true,
                      .outCount = 2};
    // The real parts come first: 1 and 15 from the two rows, then 8 between them, followed by the
    // same three stages of the imaginary parts. The second output element adds nothing, as both
    // inputs have a single value.
    EXPECT_EQ(logged(interp, call), (Values{1, 15, 8, -1, -15, -8}));
    // Beyond the last column breakpoint the rows extrapolate to 0 + 2 * 2 = 4 and 10 + 2 * 10 =
    // 30, whose middle is 17.
    call.columnInputs = {4};
    EXPECT_EQ(logged(extrap, call), (Values{4, 30, 17, -4, -30, -17}));
}

TEST(TableLookup, ReportsFailedChecksAndStaysInsideItsArraysWhenTheyPass)
{
    // The inputs lie on the breakpoints, so all five rules give the same answer and one list
    // serves them all. The other list is what an output looks like that no lookup has written.
    const Values nothing(3, kUntouched), all = {10, 30, 20};
    // A null suffix skips the case in that dimension, and an empty one means that no check fails.
    // The last member is the output when a failed check does not stop the lookup: with the input
    // cut to two values, the third element repeats the result of the second, hence 10, 30, 30.
    const struct {
        char const *suffix1D, *suffix2D;
        std::function<void(TableArrays&)> spoil;
        Values lenient;
    } cases[] = {
        {"nonscalarinputsbethesamesizeastheoutput",
         "nonscalarinputsbethesamesizeastheoutput",
         [](auto& a) { a.in.setShape({2}); },
         {10, 30, 30}},
        {nullptr, "nonscalarinputsbethesamesizeastheoutput", [](auto& a) { a.columnIn.setShape({2}); }, all},
        {"XDataandYDatabethesamesize", "ThelengthofU0DatabethesameasthenumberofrowsofYData",
         [](auto& a) { a.points.setShape({2}); }, nothing},
        {nullptr, "ThelengthofU1DatabethesameasthenumberofcolumnsofYData", [](auto& a) { a.table.fTag.numColumns = 2; },
         nothing},
        {"neitherinputnorXDataareallowedbecomplex", "neithercomplexinputsnorcomplexU0Dataareallowed",
         [](auto& a) { a.in.fTag.isComplex = 1; }, all},
        {"neitherinputnorXDataareallowedbecomplex", "neithercomplexinputsnorcomplexU0Dataareallowed",
         [](auto& a) { (a.call.columns.empty() ? a.points : a.columns).fTag.isComplex = 1; }, all},
        {"outputcomplexifandonlyifYDatacomplex", "outputcomplexifandonlyifYDatacomplex",
         [](auto& a) { a.out.fTag.isComplex = 1; }, nothing},
        {"neitherXDatanorYDataallowedbediscontiguous", "neitherU0DatanorU1DatanorYDataallowedbediscontiguous",
         [](auto& a) { a.points.scatter(); }, nothing},
        {"neitherXDatanorYDataallowedbediscontiguous", "neitherU0DatanorU1DatanorYDataallowedbediscontiguous",
         [](auto& a) { a.table.scatter(); }, nothing},
        {"", "", [](auto& a) { a.in.scatter(); }, all},
        {nullptr, "", [](auto& a) { a.table.setShape({2}); }, nothing},
        {"", "", [](auto& a) { a.points.setShape({0}), a.table.setShape({0}), a.table.fTag.numRows = 0; }, nothing},
    };
    for (auto const& [suffix1D, suffix2D, spoil, lenient] : cases) {
        for (int variant = 0; variant < 10; ++variant) {
            // Each rule runs in both dimensions: variant 7, for instance, is rule 3, interp, in
            // two.
            const int rule = variant / 2, is2D = variant % 2;
            char const* const suffix = is2D ? suffix2D : suffix1D;
            if (suffix == nullptr) continue;
            // The count is_2D yields one column breakpoint or none, and an empty list is what
            // makes the call one-dimensional. With a single column the table needs no more values
            // than in 1-D, so both share the same expected results.
            TableArrays arrays({.columns = Values(is2D, 0.0), .inputs = {0, 10, 20}, .columnInputs = {0, 0, 0}});
            spoil(arrays);
            const std::string id = "fxpLook" + std::to_string(1 + is2D) + "D" + kRuleNames[rule] + "_" + suffix;
            // The strict run comes first because a message must leave the output untouched, which
            // the second run on the same arrays needs as its starting point.
            TestBlock strict;
            EXPECT_EQ(arrays.run(rule, &strict), *suffix == 0 ? "" : id);
            EXPECT_EQ(arrays.out.values(), *suffix == 0 ? lenient : nothing) << id;

            fxpBlockProperties block;
            // This client lets the lookup go on after a failed check, so no ID comes back and the
            // output alone shows how the lookup treats arrays that do not fit together.
            block.setFxpClientProp(new LenientClient);
            EXPECT_EQ(arrays.run(rule, &block), "");
            EXPECT_EQ(arrays.out.values(), lenient) << id;
        }
    }
}

TEST(TableLookup, LeavesTheElementThatStopsItAndAllLaterOnes)
{
    // The three bits of the variant choose whether the client holds the message back, which road
    // is taken and whether the input is double, so all eight combinations occur.
    for (int variant = 0; variant < 8; ++variant) {
        const bool holds = variant & 1, isGeneral = variant & 2, isDouble = variant & 4;
        fxpBlockProperties block;
        block.setFxpClientProp(new StoppingClient(holds));
        block.getFxpClientProp()->getFxpLogs()->logMode = isGeneral;
        // The second input lies halfway between the complex values 3 + 400i and the one before it,
        // 1 + 2i. Its real part is 2, but its imaginary part is 201 and saturates an 8-bit output.
        TableArrays arrays({.inType = isDouble ? kDoubleType : s(16),
                            .outType = s(8),
                            .table = {1, 2, 3, 400, 5, 6},
                            .inputs = {0, 5, 20},
                            .isComplex = true,
                            .choices = kFloorSaturate});
        // Holding the message back changes only the returned ID. The run ends at the same element,
        // and its real part 2 is not stored either, although that part alone would fit.
        EXPECT_EQ(arrays.run(interp, &block), holds ? "" : "Saturationoccurred") << variant;
        EXPECT_EQ(arrays.out.values(), (Values{1, 2, kUntouched, kUntouched, kUntouched, kUntouched})) << variant;
    }
}

TEST(TableLookup, ReadsAnInputThatTheElementBeforeHasOverwritten)
{
    // There is one more value than the lookup reads, because the output starts one element after
    // the input and needs room for its last result.
    TableArrays arrays({.table = {10, 20, 0}, .inputs = Values(41, 5), .outCount = 40});
    arrays.in.setShape({40});
    fxpLook1DBelow(nullptr, static_cast<double*>(arrays.in.data()) + 1, &arrays.out.fTag, arrays.in.data(),
                   &arrays.in.fTag, arrays.points.data(), &arrays.points.fTag, arrays.table.data(), &arrays.table.fTag,
                   &kFloorWrap);
    // Each result becomes the next input: 5 gives 10, 10 gives 20, 20 gives 0 and 0 gives 10
    // again, so the values repeat every three elements. A lookup that read several inputs ahead of
    // its stores would find the old 5 there and give 10 each time.
    const Values values = arrays.in.values();
    for (std::size_t index = 1; index < values.size(); ++index) EXPECT_EQ(values[index], index % 3 * 10) << index;
}

/// One interpolation between fat values, in a type for each role.
struct Step {
    // The order matters to the braces that build a Step: the output comes first, then the table,
    // the input and the breakpoints.
    fxpDataTypeProp out, table, in, points;
    fxpOperationChoices choices;

    int fractionLength() const
    {
        // The fraction of the way between two breakpoints gets an unsigned word of this length
        // with the exponent 1 - length. One bit thus stands before the binary point, so that a
        // full 1 fits: 16 bits give steps of 2^-15.
        return std::max({out.wordLength, table.wordLength, in.wordLength, points.wordLength});
    }
    // The distance from the lower breakpoint is in the input's type, or in that of the breakpoints
    // once it is limited to the width. The longer word covers both.
    int productLength() const { return table.wordLength + std::max(in.wordLength, points.wordLength); }
    bool isProductFirst() const
    {
        // Both the product and its quotient in units of the output must fit in 32 bits. With four
        // 16-bit words and no exponents the length is 32, and 3 * 1 / 3 gives 1. A 17-bit input
        // makes it 33, so 1 / 3 is rounded first, down to a multiple of 2^-16, and three times
        // that floors to 0.
        return productLength() <= 32 &&
               table.fixedExponent - out.fixedExponent + productLength() - points.fixedExponent + in.fixedExponent <=
                   32;
    }

    /// In exact fractions, each rounded to its grid, for binary-point types. Only the result is fitted.
    Wide byFractions(Wide const& aY0, Wide const& aY1, Wide const& aU, Wide const& aX0, Wide const& aX1) const
    {
        // This is the scale that exact gives to every number. A single number is therefore divided
        // by it once, and a product of two is divided by it twice or by it and the width.
        const Wide one = exact(1);
        const auto round = [&](Wide const& aAbove, Wide const& aBelow, int aExponent) {
            return roundToGrid(aAbove, aBelow, aExponent, choices.rounding);
        };
        // The first table value is rounded on its own and the term is rounded apart from it, so
        // two rounding errors can add up.
        Wide sum = round(aY0, one, out.fixedExponent);
        // Equal breakpoints have no width to divide by. The result is then the first table value
        // alone.
        if (aX0 != aX1) {
            // An unsigned type cannot hold a negative rise, so its magnitude is rounded and then
            // subtracted. From 200 down to 100 over a width of 3, input 1 takes off floor(33.3) =
            // 33 and gives 167, while a signed table adds floor(-33.3) = -34 and gives 166.
            const int sign = aY1 < aY0 && !isSigned(table) ? -1 : 1;
            const Wide rise = (aY1 - aY0) * sign, width = aX1 - aX0;
            // The lower breakpoint is first rounded to the input's grid, which can make the
            // distance too long. For whole-number inputs 0.75 floors to 0, so input 1 lies 1 away
            // although the next breakpoint, 1.25, is only 0.5 off. The limit then gives the upper
            // table value and nothing beyond it.
            const Wide run = std::min<Wide>(aU - round(aX0, one, in.fixedExponent), width);
            sum += sign * (isProductFirst()
                               ? round(rise * run, width * one, out.fixedExponent)
                               : round(rise * round(run, width, 1 - fractionLength()), one * one, out.fixedExponent));
        }
        const Wide unit = exact(std::ldexp(1.0, out.fixedExponent)), count = unit << out.wordLength;
        const Wide least = isSigned(out) ? Wide(-count / 2) : Wide(0);
        if (choices.overflow == FXP_OVERFLOW_SATURATE) return std::clamp(sum, least, Wide(least + count - unit));
        // The remainder of a negative number can be negative, hence the added count and the second
        // remainder. In 8 signed bits -130 lies -2 from the least value, which becomes 254 and so
        // 126.
        return ((sum - least) % count + count) % count + least;
    }

    /// With the scalar operations, each limited to the range of its type. The block hears of what overflows.
    fxpScalarOversized byLimitedSteps(fxpBlockProperties* aBlock, fxpScalarOversized aY0, fxpScalarOversized aY1,
                                      fxpScalarOversized aU, fxpScalarOversized aX0, fxpScalarOversized aX1) const
    {
        const int r = choices.rounding, v = choices.overflow;
        // Steps after the first conversion leave out slope and bias. A bias cancels in the
        // difference of two table values, and the test that calls this gives the table and the
        // output the same slope adjustment.
        const fxpDataTypeProp o = toBinaryPoint(out), y = toBinaryPoint(table), x = toBinaryPoint(points);
        const fxpDataTypeProp f = u(fractionLength(), 1 - fractionLength());
        fxpDataTypeProp i = toBinaryPoint(in);
        fxpScalarOversized result, first, term;
        // Has to come before the swap, as the result starts from the first table value even where
        // the table falls.
        fhpFsoConvertFat2Fat(aBlock, &result, &out, aY0, &table, r, v);
        const bool falls = fxp_FAT_ValueCompareSameDT(&aY1, &aY0, &y) < 0 && !isSigned(y);
        // The swap keeps the rise of an unsigned table positive, and the last step then subtracts
        // the term instead of adding it.
        if (falls) std::swap(aY0, aY1);
        // From here on the arguments are reused: aX1 becomes the width, aU the distance from the
        // lower breakpoint and aY1 the rise. The width must be ready before the comparison that
        // limits the distance to it.
        fhpFsoAccumNeg(aBlock, &aX1, &x, aX0, &x, r, v);
        fhpFsoAccumNeg(aBlock, &aU, &i, aX0, &x, r, v);
        // The limited distance has the bits of the width, so its type has to change with it. The
        // types of the product and of the fraction's operands below are taken from this one.
        if (fxp_FAT_ValueCompareAnyDT(&aU, &i, &aX1, &x) > 0) aU = aX1, i = x;
        fhpFsoAccumNeg(aBlock, &aY1, &y, aY0, &y, r, v);
        if (isProductFirst()) {
            const fxpDataTypeProp p =
                makeFixedPoint(isSigned(i) || isSigned(y), productLength(), i.fixedExponent + y.fixedExponent);
            fhpFsoMultiply(aBlock, &first, &p, aY1, &y, aU, &i, r, v);
            fhpFsoDivide(aBlock, &term, &o, first, &p, aX1, &x, r, v);
        } else {
            fhpFsoDivide(aBlock, &first, &f, aU, &i, aX1, &x, r, v);
            fhpFsoMultiply(aBlock, &term, &o, aY1, &y, first, &f, r, v);
        }
        (falls ? fhpFsoAccumNeg : fhpFsoAccumPos)(aBlock, &result, &o, term, &o, r, v);
        return result;
    }
};

/// The indices around an input, equal at and beyond the ends.
std::pair<std::size_t, std::size_t> bracketOf(Values const& aPoints, double aInput)
{
    if (aInput <= aPoints[0]) return {0, 0};
    // The search finds the first breakpoint above the input, so among equal ones the last becomes
    // the lower index: input 1 among 0, 1, 1, 2 gives the indices 2 and 3. At or beyond the last
    // breakpoint there is none above, and both indices are the last.
    const std::size_t high = std::ranges::upper_bound(aPoints, aInput) - aPoints.begin();
    return {high - 1, std::min(high, aPoints.size() - 1)};
}

TableCall randomCall(Random& aRandom, std::function<fxpDataTypeProp()> const& aType, bool aIs2D)
{
    // Equal types are made frequent on purpose by two draws: one for the whole call and one for
    // each further type.
    const bool hasOneType = aRandom.oneIn(4);
    const fxpDataTypeProp first = aType();
    const auto type = [&] { return hasOneType || aRandom.oneIn(4) ? first : aType(); };
    // The items fill the fields from inType to columnType in the order of their declaration.
    // Braces evaluate from left to right, so the draws keep a fixed order.
    TableCall call = {first, type(), type(), type(), type(), type()};
    call.points = aRandom.ascending(call.pointType, aRandom.between(1, 7));
    if (aIs2D) call.columns = aRandom.ascending(call.columnType, aRandom.between(1, 4));
    call.table =
        aRandom.values(call.tableType, int(call.points.size() * std::max<std::size_t>(call.columns.size(), 1)));
    // The plain loops search for the elements of a long input in groups.
    const int count = aRandom.oneIn(8) ? aRandom.between(15, 50) : 6;
    call.inputs = aRandom.inputs(call.inType, call.points, count);
    if (aIs2D) call.columnInputs = aRandom.inputs(call.columnInType, call.columns, count);
    // Must be set here: the default was worked out when the call was created, while both input
    // lists were still empty, and is 0.
    call.outCount = count;
    call.choices = aRandom.choices();
    return call;
}

TEST(TableLookup, InterpolatesAsExactFractionsRoundedStepByStep)
{
    Random random;
    CastBlock block({HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_FLOOR});
    for (int round = 0; round < 4000; ++round) {
        // Short words let the product come first and long ones force the fraction, so both orders
        // of calculation occur. Every fourth round is in two dimensions, and as 3 and 4 share no
        // factor, each length meets both kinds.
        const int longest = round % 3 == 0 ? 64 : round % 3 == 1 ? 32 : 16;
        TableArrays arrays(randomCall(
            random, [&] { return random.word(longest); }, round % 4 == 0));
        TableCall const& call = arrays.call;
        arrays.run(interp, &block);
        const Values inputs = arrays.in.values(), columnInputs = arrays.columnIn.values();
        for (std::size_t element = 0; element < inputs.size(); ++element) {
            // The first stage of two dimensions: the value of one row at the column input. The
            // table lies column by column, so a step to the next column skips as many values as
            // there are row breakpoints.
            const auto alongColumns = [&](std::size_t aRow) {
                if (call.columns.empty()) return exact(call.table[aRow]);
                const auto [low, high] = bracketOf(call.columns, columnInputs[element]);
                return Step{call.outType, call.tableType, call.columnInType, call.columnType, call.choices}.byFractions(
                    exact(call.table[aRow + low * call.points.size()]),
                    exact(call.table[aRow + high * call.points.size()]), exact(columnInputs[element]),
                    exact(call.columns[low]), exact(call.columns[high]));
            };
            const auto [low, high] = bracketOf(call.points, inputs[element]);
            // The second stage reads values that the first has already rounded to the output type,
            // so that type stands in for the table's. In whole numbers the rows 0 to 1 and 0 to 3
            // give 0 and 1 at their middles, and the middle of those floors to 0, where exact
            // values would give 1.
            const Step step = {call.outType, call.columns.empty() ? call.tableType : call.outType, call.inType,
                               call.pointType, call.choices};
            const Wide expected = step.byFractions(alongColumns(low), alongColumns(high), exact(inputs[element]),
                                                   exact(call.points[low]), exact(call.points[high]));
            // The stored bits are compared instead of real-world doubles, whose 53 bits of
            // precision cannot tell all 64-bit words apart.
            const Uint128 bits = loadBits(arrays.out.fat(element));
            const Wide stored = isSigned(call.outType) ? Wide(std::int64_t(signExtend(bits, call.outType.wordLength)))
                                                       : Wide(std::uint64_t(bits));
            ASSERT_EQ(stored * exact(std::ldexp(1.0, call.outType.fixedExponent)), expected) << call.text() << element;
        }
    }
}

TEST(TableLookup, InterpolatesAsTheLimitedStepsWhereNoneOverflows)
{
    Random random;
    int compared = 0;
    for (int round = 0; round < 6000; ++round) {
        // The same block serves the lookup and the scalar operations, so both follow whatever
        // hardware rounding and division setting is drawn here.
        CastBlock block({HW_MICROPROCESSOR, 8, 16, 32, 32, FxpHardwareRounding(random.between(0, 1))});
        block.client->method = FxpUseDivisionForNetSlopeComputation(random.between(0, 1));
        TableCall call = randomCall(
            random, [&] { return random.word(round % 2 == 0 ? 64 : 16); }, false);
        // The table's values were drawn before its slope and bias change. The reference therefore
        // takes its operands from the arrays, which hold them as stored in the new type.
        if (random.oneIn(2))
            call.tableType.slopeAdjustmentFactor = call.outType.slopeAdjustmentFactor = random.between(11, 19) / 10.0;
        for (fxpDataTypeProp* const type : {&call.tableType, &call.outType})
            if (random.oneIn(3)) type->bias = random.between(-50, 50) / 3.0;
        TableArrays arrays(call);
        arrays.run(interp, &block);
        const Step step = {call.outType, call.tableType, call.inType, call.pointType, call.choices};
        const Values inputs = arrays.in.values();
        for (std::size_t element = 0; element < inputs.size(); ++element) {
            const auto [low, high] = bracketOf(call.points, inputs[element]);
            // Without two different breakpoints there is no interpolation to compare, and the
            // steps would divide by a width of zero.
            if (low == high) continue;
            // Takes out the events of the lookup and of earlier elements, so that the check below
            // sees those of this element's steps alone.
            block.heard();
            const fxpScalarOversized expected =
                step.byLimitedSteps(&block, arrays.table.fat(low), arrays.table.fat(high), arrays.in.fat(element),
                                    arrays.points.fat(low), arrays.points.fat(high));
            // The lookup limits only its result, while these steps limit each intermediate value,
            // so the two may differ after an overflow. Between -1000 and 1000 an 8-bit output gets
            // 0 in the middle, but the steps would already start from -128.
            if (block.heard() != Counts{}) continue;
            ++compared;
            ASSERT_TRUE(loadBits(arrays.out.fat(element)) == loadBits(expected)) << call.text() << element;
        }
    }
    // Skipped elements must not empty the test: it fails if too few comparisons are left.
    EXPECT_GT(compared, 3000);
}

TEST(TableLookup, GivesTheValueOfAConstantTableWhateverItsBreakpointsAre)
{
    Random random;
    for (int round = 0; round < 3000; ++round) {
        TableCall call = randomCall(
            random, [&] { return random.anyType(); }, random.oneIn(2));
        random.spoil(call.points, call.inputs);
        // An interpolation at a NaN or an infinity gives NaN, which a fixed-point output stores as 0.
        const int rule = random.between(below, extrap);
        // A table of zeros makes the right answer and a stored NaN the same. The rules that pick a
        // table value calculate nothing with the breakpoints, so for them 1 can show that a table
        // value was really read.
        const double value = rule < interp ? 1.0 : 0.0;
        // These types replace the drawn ones after the call is complete, which is harmless to the
        // table because it is filled anew below.
        call.outType = s(16);
        call.tableType = random.oneIn(2) ? s(100) : kSingleType;
        std::ranges::fill(call.table, value);
        ASSERT_EQ(lookUp(rule, call), Values(call.outCount, value)) << kRuleNames[rule] << ": " << call.text();
    }
}

TEST(TableLookup, BothRoadsAgreeInBitsAndEvents)
{
    Random random;
    for (int round = 0; round < 20000; ++round) {
        const bool hasDoubles = random.oneIn(2);
        const auto type = [&] { return hasDoubles && random.oneIn(2) ? kDoubleType : random.word(32); };
        TableCall call = randomCall(random, type, random.oneIn(2));
        random.spoil(call.points, call.inputs);
        // Extra weight for interp, which also has its share in the even draw over all rules.
        const int rule = random.oneIn(3) ? interp : random.between(below, extrap);
        CastBlock block({HW_MICROPROCESSOR, 8, 16, 32, 32, FxpHardwareRounding(random.between(0, 1))});
        const auto outcome = [&](bool aIsGeneral) {
            chooseRoad(block, aIsGeneral);
            // The lookup needs a statement of its own before heard is called. As two arguments of
            // the pair they could be evaluated in either order, and the events might be read
            // before the lookup has run.
            const Values values = lookUp(rule, call, &block);
            return std::pair(values, block.heard());
        };
        ASSERT_EQ(outcome(false), outcome(true)) << kRuleNames[rule] << ": " << call.text();
    }
}

} // namespace
