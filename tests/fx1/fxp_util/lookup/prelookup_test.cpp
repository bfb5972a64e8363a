/*
 * Checks the search that turns inputs into an index and a fraction among breakpoints. Most tests
 * go through PrelookupCall; PrelookupArrays exposes the raw arrays for broken shapes, strides and
 * tags. A table of rows fixes the answer of each option on both the plain and the element road.
 * Random calls are then compared with exact wide integers, with integer arithmetic on fractional
 * slopes, and between the two roads. When the types of inputs and points differ, these calls first
 * let the target choose a subtraction type, and that choice has a test of its own at the end.
 */
#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/lookup/prelookupCall.h"
#include "fx1/fxp_util/lookup/randomTables.h"

#include <ktplatform/exception.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <functional>

using namespace lookupTest;

namespace {

// Ends at 65535 / 65536, so a fraction of 1 can't be held and comes out as kAlmostOne.
constexpr fxpDataTypeProp kFraction = u(16, -16);
constexpr double kAlmostOne = 65535.0 / 65536, kUntouched = PrelookupCall::kUntouched;
constexpr fxpOperationChoices kNearWrap = {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2};
// Serves calls with a spacing, where only the first point, 0, and the number of points matter.
const Values kFivePoints(5);
using Counts = std::pair<unsigned, unsigned>;

// One row: a call, its inputs, and one expected index and fraction for each input. With the
// default points 0, 10, 20 and 30, input 12.5 gives index 1 and (12.5 - 10) / 10 = 0.25. Fields
// that a row leaves out keep the defaults of PrelookupCall, so a change of those defaults changes
// the rows too.
struct PrelookupCase {
    char const* what;
    PrelookupCall call;
    Values inputs, indices, fractions;
    // One flag for the whole row: a single input outside the breakpoints, or a NaN, is enough to
    // set it.
    bool isOutOfRange;
    Counts events = {}; ///< wraps and saturations
};

// clang-format off
const PrelookupCase kPrelookupCases[] = {
    {"inside and at both ends", {}, {0, 10, 12.5, 30}, {0, 1, 1, 3}, {0, 0, 0.25, 0}, false},
    {"below", {}, {-5}, {0}, {0}, true},
    {"beyond", {}, {35}, {3}, {0}, true},
    {"NaN", {}, {kNaN}, {3}, {0}, true},
    {"staying below the last", {.staysBelowLast = true}, {-5, 30, 35}, {0, 2, 2}, {0, 1, 1}, true},
    {"only with a fraction", {.staysBelowLast = true, .isIndexOnly = true}, {30}, {3}, {kUntouched}, false},
    {"extrapolation", {.extrapolation = kExtrapLinear}, {-5, 30, 35}, {0, 3, 3}, {-0.5, 1, 1.5}, true},
    {"both", {.extrapolation = kExtrapLinear, .staysBelowLast = true}, {35}, {2}, {1.5}, true},
    {"fixed point keeps the clipped fraction",
     {.inType = s(16), .extrapolation = kExtrapLinear, .staysBelowLast = true}, {-5, 30, 35}, {0, 2, 2}, {0, 1, 1}, true},
    {"a one that doesn't fit", {.fractionType = kFraction, .staysBelowLast = true}, {30}, {2}, {kAlmostOne}, false},
    {"above", {.interpolation = kInterpAbove}, {10, 15, 25}, {1, 2, 3}, {0, 0, 0}, false},
    {"nearest", {.interpolation = kInterpNearest}, {14, 15}, {1, 2}, {0, 0}, false},
    {"nearest extrapolates too", {.interpolation = kInterpNearest, .extrapolation = kExtrapLinear}, {35}, {3}, {1.5}, true},
    {"nearest by real-world distances",
     {.inType = s(16, -4), .pointType = u(8), .subtractionType = s(32, -4), .interpolation = kInterpNearest},
     {14.9375, 15}, {1, 2}, {0, 0}, false},
    {"the last of equal breakpoints", {.points = {0, 1, 1, 2}}, {1}, {2}, {0}, false},
    {"linear", {.search = kSearchLinear}, {1, 29}, {0, 2}, {0.1, 0.9}, false},
    {"an unknown search keeps its start", {.search = LookupSearch{9}}, {25}, {1}, {1.5}, false},
    {"an index that saturates", {.indexType = u(1)}, {25}, {1}, {0.5}, false, {0, 1}},

    {"one breakpoint", {.points = {5}, .extrapolation = kExtrapLinear, .staysBelowLast = true}, {4, 5, 6}, {0, 0, 0}, {0, 0, 0}, true},
    {"one even breakpoint", {.points = {5}, .search = kSearchEven, .staysBelowLast = true}, {5}, {0}, {0}, false},

    {"unordered", {.points = {2, 7, 5}, .search = kSearchLinear, .isUnordered = true}, {7, 4, 5}, {1, 3, 2}, {0, 0, 0}, false},
    {"unordered below the last", {.points = {2, 7, 5}, .search = kSearchLinear, .staysBelowLast = true, .isUnordered = true},
     {5, 4}, {1, 3}, {1, 0}, false},
    {"only a linear search is unordered", {.isUnordered = true}, {15}, {1}, {0.5}, false},

    {"even words", {.inType = s(8), .points = {0, 2, 4, 6, 8}, .search = kSearchEven}, {3, 8}, {1, 4}, {0.5, 0}, false},
    {"just beyond even words", {.inType = s(8), .points = {0, 2, 4, 6, 8}, .search = kSearchEven}, {9}, {4}, {0}, true},
    {"a spacing of 255", {.inType = s(8), .points = {-128, 127}, .search = kSearchEven}, {-77, 127}, {0, 1}, {0.2, 0}, false},
    {"the reciprocal of the spacing", {.subtractionType = kDoubleType, .points = kFivePoints, .spacing = 0.1},
     {0.25, 0.3}, {2, 3}, {10 * (0.25 - 0.2), 10 * (0.3 - 3 * 0.1)}, false},
    {"a fraction just below 0 saturates",
     {.fractionType = kFraction, .subtractionType = kDoubleType, .points = kFivePoints, .spacing = 0.1},
     {0.3}, {3}, {0}, false, {0, 1}},
    {"a fraction that rounds to 1 saturates",
     {.inType = s(16, -4), .fractionType = u(8, -8), .points = {0, 256}, .choices = kNearWrap},
     {255.9375}, {0}, {255.0 / 256}, false, {0, 1}},
    {"extrapolation without a vector", {.points = kFivePoints, .spacing = 10, .extrapolation = kExtrapLinear},
     {-5, 45}, {0, 4}, {-0.5, 1.5}, true},
    {"above a distant even point",
     {.inType = s(8), .points = Values(6, -128), .spacing = 50, .interpolation = kInterpAbove}, {22, 23}, {3, 4}, {0, 0}, false},
    {"even points beyond their type",
     {.inType = s(16), .pointType = s(8), .subtractionType = s(32), .points = kFivePoints, .spacing = 100},
     {350}, {3}, {0.5}, false},
    {"nearest among those",
     {.inType = s(8), .points = kFivePoints, .spacing = 100, .interpolation = kInterpNearest}, {49, 127}, {0, 1}, {0, 0}, false},
    {"an even difference above a signed type",
     {.inType = s(32, -1), .pointType = s(31), .subtractionType = s(32, -1), .points = Values(5, -1e9), .spacing = 5e8},
     {7.5e8}, {3}, {0.5}, false},
    {"a searched difference above a signed type",
     {.inType = s(32), .subtractionType = s(32), .points = {-2e9, 2e9}}, {1e9}, {0}, {0.75}, false},
    {"operands that wrap are counted",
     {.inType = s(16), .pointType = s(8), .subtractionType = u(16), .points = {-10, 0, 10}, .search = kSearchEven},
     {-5}, {0}, {0.5}, false, {4, 0}},

    {"the last breakpoint in its own precision", {.pointType = s(8), .subtractionType = kDoubleType}, {30.5}, {3}, {0}, false},
    {"beyond the breakpoints' type", {.pointType = s(8), .subtractionType = kDoubleType, .points = {0, 127}},
     {1000}, {1}, {0}, true, {0, 2}},
    {"NaN is not the breakpoint 0", {.pointType = s(8), .subtractionType = kDoubleType, .points = {-1, 0}}, {kNaN}, {1}, {0}, true},
    {"a double between singles", {.pointType = kSingleType, .subtractionType = kDoubleType, .interpolation = kInterpAbove},
     {10 - 1e-9, 10 + 1e-9, 30 - 1e-9}, {1, 2, 3}, {0, 0, 0}, false},
    {"a double just below half breakpoints", {.pointType = kHalfType, .subtractionType = kDoubleType, .points = {1000.5, 1100, 1200}},
     {1000.3, 1099.875, 1199.875}, {0, 0, 1}, {0, 99.375 / 99.5, 0.99875}, true},
    {"a word just below single breakpoints",
     {.inType = s(32), .pointType = kSingleType, .subtractionType = kDoubleType, .points = {0, 16777220, 33554432}, .interpolation = kInterpAbove},
     {16777219, 16777221, 33554431}, {1, 2, 2}, {0, 0, 0}, false},
    {"slopes that differ", {.inType = s(16, -1), .pointType = s(8, 0, 1.5), .subtractionType = s(32, -1), .points = {0, 6}},
     {3}, {0}, {0.5}, false},
    {"a common slope", {.inType = s(16, 0, 1.1), .subtractionType = s(32, 0, 1.1), .points = {0, 7.7}}, {3.3}, {0}, {3.0 / 7}, false},

    {"singles", {.inType = kSingleType, .points = {0, 3}}, {1}, {0}, {1.0F / 3.0F}, false},
    {"a double index type computes in double", {.inType = kSingleType, .indexType = kDoubleType, .points = {0, 3}},
     {1}, {0}, {1.0 / 3}, false},
    {"singles in a subtraction type", {.inType = kSingleType, .fractionType = kFraction, .subtractionType = kDoubleType, .points = {0, 3}},
     {1}, {0}, {21845.0 / 65536}, false},
    {"even singles", {.inType = kSingleType, .subtractionType = kSingleType, .points = kFivePoints, .spacing = 3},
     {8}, {2}, {2 * (1.0F / 3.0F)}, false},
    {"a single reciprocal", {.pointType = kSingleType, .subtractionType = kDoubleType, .points = kFivePoints, .spacing = 3},
     {6.1}, {2}, {(6.1 - 6) * double(1.0F / 3.0F)}, false},
    {"a single width", {.pointType = kSingleType, .subtractionType = kDoubleType, .points = {0.1F, 3}, .extrapolation = kExtrapLinear},
     {4.1}, {1}, {(4.1 - double(0.1F)) / double(3 - 0.1F)}, true},
    {"a single input beside doubles",
     {.inType = kSingleType, .pointType = kDoubleType, .subtractionType = kDoubleType, .points = {0.1, 3}, .extrapolation = kExtrapLinear},
     {4}, {1}, {(4 - 0.1) / (3 - 0.1)}, true},
};
// clang-format on

TEST(Prelookup, PlacesInputsAsEachOptionSays)
{
    // The row is copied because the call is changed for the second road. Several rows sit where a
    // rounded operand would change the answer: 16777221 becomes 16777220 as a single, which would
    // put it on that breakpoint instead of above it.
    for (auto [what, call, inputs, indices, fractions, isOutOfRange, events] : kPrelookupCases) {
        for (const bool isGeneral : {false, true}) {
            SCOPED_TRACE(std::string(what) + (isGeneral ? ", element road" : ""));
            call.forcesElementRoad = isGeneral;
            CastBlock block;
            // Index and fraction report to the same block, so the expected events are the sum of
            // both.
            const auto result = call.run(inputs, &block, &block);
            EXPECT_EQ(result.indices, indices);
            EXPECT_EQ(result.fractions, fractions);
            EXPECT_EQ(result.isOutOfRange, isOutOfRange);
            EXPECT_EQ(block.heard(), events);
        }
    }
}

TEST(Prelookup, StartsAtThePreviousIndexAndKeepsTheNewOne)
{
    // The starts 3, 30000 and -4 don't begin one of the three intervals. As the points ascend, the
    // results depend on the inputs alone, and afterwards the array of starts holds the new
    // indices.
    PrelookupCall call = {.indexType = s(16), .previous = {0, 2, 3, 30000, -4, 1}};
    for (const LookupSearch search : {kSearchLinear, kSearchBinary}) {
        call.search = search;
        const auto result = call.run({29, 1, 15, 25, 25, 99});
        EXPECT_EQ(result.indices, (Values{2, 0, 1, 2, 2, 3}));
        EXPECT_EQ(result.previous, result.indices);
    }
    call.search = LookupSearch{9};
    // An unknown search gives back its start, which shows how starts are brought into range: 3 and
    // 30000 become 2, the last interval, and -4 becomes 0.
    EXPECT_EQ(call.run({5, 5, 5, 5, 5, 5}).indices, (Values{0, 2, 2, 2, 0, 1}));

    // The start decides which interval of an unsorted vector is found, so it shows that the search uses it.
    call = {.points = {0, 20, 5, 30}, .isUnordered = true, .previous = {0, 2}};
    for (const LookupSearch search : {kSearchLinear, kSearchBinary}) {
        call.search = search;
        // 10 lies between 0 and 20 and also between 5 and 30. Start 0 finds the first of these
        // intervals, start 2 the other.
        EXPECT_EQ(call.run({10, 10}).indices, (Values{0, 2}));
    }
}

TEST(Prelookup, SearchesUnorderedOnlyWhileTheFeatureIsOn)
{
    // With the switch at 0 the unordered option has no effect, so 15 is placed between 10 and 20.
    // An unordered search would look for a breakpoint equal to 15.
    const TsScopedValue off(*TSFEAT_PrelookupLookupNDSupportUnorderedSearchEnumTypes, 0);
    EXPECT_EQ((PrelookupCall{.search = kSearchLinear, .isUnordered = true}.run({15}).indices), Values{1});
}

/// A call whose arrays a test changes by hand.
struct PrelookupArrays {
    // aStride counts bytes, and 0 means separate arrays. aFraction takes the place of the
    // fractions array, so that fractions can be written between the indices. The flag for previous
    // indices is set while their array is null, so the search has to begin without them. The 2 is
    // the index of the last of the three breakpoints.
    void run(fxpBlockProperties* aBlock, bool aIsIndexOnly = false, unsigned int aStride = 0, void* aFraction = nullptr)
    {
        fxpPreLookup(aBlock, aBlock, indices.data(), &indices.fTag, nullptr, nullptr,
                     aFraction != nullptr ? aFraction : fractions.data(), aIsIndexOnly ? nullptr : &fractions.fTag,
                     &isOutOfRange, in.data(), &in.fTag, points.data(), &points.fTag, &kNearWrap, kSearchBinary,
                     kInterpLinear, kExtrapClip, aIsIndexOnly, aStride != 0, aStride, true, 2, false, false, nullptr,
                     nullptr, nullptr, 0);
    }
    // 5, 12 and 20 among 0, 10 and 20 give the indices 0, 1 and 2. The outputs start at 9, so a 9
    // that is left marks an element that wasn't written.
    ValueArray in{s(16), {5, 12, 20}}, points{s(16), {0, 10, 20}};
    ValueArray indices{s(16), {9, 9, 9}}, fractions{s(16, -1), {9, 9, 9}};
    bool isOutOfRange = false;
};

TEST(Prelookup, ThrowsFailedChecksAndStaysInsideItsArraysWhenTheyPass)
{
    // The lambdas store the addresses of these types in tags without capturing them, which takes
    // static objects.
    static constexpr fxpDataTypeProp kOther = s(15), kBiased = s(16, 0, 1.0, 3.0);
    // Each row breaks one precondition and names the check that notices it. The indices are what
    // remains when the client lets the call go on: with room for two fractions only two elements
    // are written, with room for one index only one, and scattered breakpoints aren't searched at
    // all.
    const struct {
        char const* id;
        std::function<void(PrelookupArrays&)> spoil;
        Values indices;
    } cases[] = {
        {"fxpLook1DInterp_nonscalarinputsbethesamesizeastheoutput",
         [](auto& a) { a.fractions.setShape({2}); },
         {0, 1, 9}},
        {"fxpLook1DInterp_nonscalarinputsbethesamesizeastheoutput",
         [](auto& a) { a.indices.setShape({1}); },
         {0, 9, 9}},
        {"fxpLook1DInterp_neitherinputnorXDataareallowedbecomplex",
         [](auto& a) { a.in.fTag.isComplex = 1; },
         {0, 1, 2}},
        {"fxpPreLookup_neitherIndexnorFractionareallowedbecomplex",
         [](auto& a) { a.fractions.fTag.isComplex = 1; },
         {0, 1, 2}},
        {"fxpPreLookup_XDataNotAllowedbediscontiguous", [](auto& a) { a.points.scatter(); }, {9, 9, 9}},
        {"fhpScalarPreLookup_inputandxdatahassamedatatype", [](auto& a) { a.in.fTag.dataType = &kOther; }, {0, 1, 2}},
        {"fhpScalarPreLookup_inputandxdatahasnontrivialbias",
         [](auto& a) { a.in.fTag.dataType = a.points.fTag.dataType = &kBiased; },
         {0, 1, 2}},
    };
    for (auto const& [id, spoil, indices] : cases) {
        PrelookupArrays arrays;
        spoil(arrays);
        TestBlock strict;
        try {
            arrays.run(&strict);
            ADD_FAILURE() << id;
        } catch (foundation::core::except::IMsgIDException const& exception) {
            EXPECT_EQ(exception.getMsgID().fId, id);
        }
        // The checks come before the first write, so a throw leaves the outputs as they were.
        EXPECT_EQ(arrays.indices.values(), Values(3, 9)) << id;

        fxpBlockProperties lenient;
        lenient.setFxpClientProp(new LenientClient);
        arrays.run(&lenient);
        // Here the same failed check doesn't end the call, which then has to stay within the
        // smaller arrays.
        EXPECT_EQ(arrays.indices.values(), indices) << id;
    }
}

TEST(Prelookup, WalksScatteredInputsAndInterleavedOutputs)
{
    // One input gives one output, although the arrays behind it have room for three.
    PrelookupArrays single;
    single.in.setShape({1});
    single.run(nullptr);
    EXPECT_EQ(single.indices.values(), (Values{0, 9, 9}));

    for (const bool isIndexOnly : {false, true}) {
        // Six words make three records of 4 bytes, with the index first and the fraction 2 bytes
        // behind it. The fraction type s(16, -1) stores 0.5 as 1, and that 1 is what the index
        // type reads back; 0.2 is rounded to 0.
        PrelookupArrays arrays = {.indices{s(16), Values(6, 9)}};
        arrays.in.scatter();
        arrays.indices.setShape({3});
        arrays.run(nullptr, isIndexOnly, 4, static_cast<char*>(arrays.indices.data()) + 2);
        // With the index alone, the second word of each record keeps its 9.
        EXPECT_EQ(arrays.indices.values(), (isIndexOnly ? Values{0, 9, 1, 9, 2, 9} : Values{0, 1, 1, 0, 2, 0}));
    }
}

TEST(Prelookup, SilencesExpectedEventsAndLetsOthersStopIt)
{
    for (const int sharesEvents : {0, 1}) {
        const TsScopedValue shared(*TSFEAT_FxpSharedDiagnosticReport, sharesEvents);
        fxpBlockProperties block;
        BlockClient* const client = new BlockClient;
        client->level = 2;
        block.setFxpClientProp(client);
        PrelookupCall call = {.inType = s(16), .pointType = s(8), .subtractionType = u(16), .points = {-10, 0, 10}};
        // 1000 lies beyond s(8), the type of the points, and the -5 below lies outside u(16).
        // Casts like these are a normal part of the search, so the log counts them but the client
        // isn't to stop the call for them.
        EXPECT_EQ(call.run({1000}, &block, &block).indices, Values{2});
        call.search = kSearchEven;
        EXPECT_EQ(call.run({-5}, &block, &block).fractions, Values{0.5});
        // Silencing turns the reports of the client off for a while, so both have to be on again
        // once the calls return.
        EXPECT_TRUE(client->isReportFixptWrapOnOverflowDiagnosticEnabled());
        EXPECT_TRUE(client->isReportFixptSaturateOnOverflowDiagnosticEnabled());
        const auto [wraps, saturations, divisions] = takeEventCounts(block);
        EXPECT_TRUE(wraps > 0 && saturations > 0) << "the log still counts them";

        // Unless events are shared, the report that throws turns itself off, and silencing doesn't turn it on again.
        call.fractionType = u(8, -10);
        // u(8, -10) ends at 255 / 1024, so the fraction 0.5 doesn't fit. This loss is in the
        // output and no normal step of the search, so it has to reach the client and throw.
        EXPECT_THROW(call.run({5}, &block, &block), foundation::core::except::IMsgIDException);
        call.search = kSearchBinary;
        call.run({1000}, &block, &block);
        EXPECT_EQ(client->isReportFixptSaturateOnOverflowDiagnosticEnabled(), sharesEvents != 0);
    }
}

TEST(Prelookup, WritesNothingForTheElementsOfAClientThatHoldsAnError)
{
    // u(8, -9) ends at 255 / 512. 11 gives the fraction 0.1, which fits; 19 gives 0.9, which
    // doesn't, and the client then holds an error. Neither the index of that element nor those
    // after it are written.
    const PrelookupCall call = {.inType = s(16), .fractionType = u(8, -9)};
    fxpBlockProperties holding;
    holding.setFxpClientProp(new StoppingClient(true));
    EXPECT_EQ(call.run({11, 19, 11, 30}, &holding, &holding).indices, (Values{1, kUntouched, kUntouched, kUntouched}));

    // The fraction's client has no say outside the range.
    TestBlock other;
    // A new client is needed because the one before still holds its error.
    holding.setFxpClientProp(new StoppingClient(true));
    EXPECT_EQ(call.run({11, 19, 11, 30}, &other, &holding).indices, (Values{1, kUntouched, kUntouched, 3}));
    // The overflow of the fraction belongs to the fraction's block and must not turn up in the
    // other.
    EXPECT_EQ(other.log().saturations, 0U);
}

TEST(Prelookup, AnEvenSearchRepeatsItsChecksForEachElement)
{
    fxpBlockProperties block;
    // Notes the id of each diagnostic and lets the call go on, so a check that runs twice is
    // listed twice.
    struct Client final : TestClient {
        void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
        {
            // The id is copied out before the diagnostic is discarded.
            ids.push_back(aDiagnostic->fMessage.fId);
            tssvDiscardDiagnostic(aDiagnostic);
        }
        std::vector<std::string> ids;
    }* const client = new Client;
    block.setFxpClientProp(client);
    // The first call has two types and no subtraction type to join them, which leads to the first
    // four ids. The second has one biased type on both sides, which leads to the last two. Its
    // spacing brings it to the even search although its search option keeps the binary default.
    PrelookupCall{.inType = s(16), .pointType = s(12), .search = kSearchEven}.run({5}, &block, &block);
    PrelookupCall{.inType = scaledDouble(s(16, 0, 1.0, 2.0)), .spacing = 10}.run({5}, &block, &block);
    EXPECT_EQ(client->ids, (std::vector<std::string>{"fhpScalarPreLookup_inputandxdatahassamedatatype",
                                                     "fhpEvenSearch_inputandxdatahavesamedatatype",
                                                     "fhpEvenSearch_inputandxdatahavesamedatatype",
                                                     "fhpCalculateFraction_inputandxdatahavesamedatatype",
                                                     "fhpScalarPreLookup_inputandxdatahasnontrivialbias",
                                                     "fhpEvenSearch_inputandxdatahasnontrivialbias"}));
}

/// Any options, for the given types. An even table has a spacing that the type holds.
PrelookupCall randomCall(Random& aRandom, fxpBlockProperties* aBlock, fxpDataTypeProp const& aIn,
                         fxpDataTypeProp const& aPoints)
{
    // A fraction type ends just below 1 or just below 2: for a length of 16 it is u(16, -16) or
    // u(16, -15). Only the second holds a fraction of 1.
    const int fractionLength = aRandom.oneIn(2) ? 32 : aRandom.between(2, 34);
    PrelookupCall call = {.inType = aIn,
                          .pointType = aPoints,
                          .fractionType = u(fractionLength, aRandom.between(0, 1) - fractionLength),
                          .points = aRandom.ascending(aPoints, aRandom.between(1, 9)),
                          .search = LookupSearch(aRandom.between(0, 2)),
                          .interpolation = LookupIntrp(aRandom.oneIn(2) ? 1 : aRandom.between(0, 4)),
                          .staysBelowLast = aRandom.oneIn(2),
                          .choices = aRandom.choices()};
    // Operands of different types need a common type to be subtracted in. For equal types it is
    // optional, so half of those calls go without.
    if (!sameType(aIn, aPoints) || aRandom.oneIn(2))
        fxpCalculatePrelookupSubtractionType(aBlock, &aIn, &aPoints, &call.subtractionType.emplace(), &call.choices);
    if (call.search != kSearchEven) return call;

    // The step has to be a multiple of what the point type resolves. Words longer than 48 bits get
    // a coarser unit, so that the first point plus several steps stays exact in a double.
    const double unit =
        std::ldexp(1.0, aPoints.fixedExponent + std::max(aPoints.wordLength - 48, 0) * isFixedPoint(aPoints));
    // Dividing by the number of points and not of intervals keeps the last point within the drawn
    // range. From 0 to 100 with 5 points and unit 1 the step is 20, and the points run from 0 to
    // 80.
    const double step = std::floor((call.points.back() - call.points[0]) / unit / double(call.points.size())) * unit;
    // A step of 0 would make all points equal, so a single one is kept.
    if (step == 0) call.points.resize(1);
    for (std::size_t index = 0; index < call.points.size(); ++index)
        call.points[index] = call.points[0] + double(index) * step;
    // In the other half the same points are passed as a vector, so the even search is tested in
    // both forms.
    if (aRandom.oneIn(2)) call.spacing = step;
    return call;
}

std::string textOf(PrelookupCall const& aCall)
{
    // Inside this namespace textOf finds the overload for calls first, so the one for types needs
    // its leading ::.
    return ::textOf(aCall.inType) + " among " + ::textOf(aCall.pointType) + " by " +
           (aCall.subtractionType ? ::textOf(*aCall.subtractionType) : "none") + " into " +
           ::textOf(aCall.fractionType) + ", search " + std::to_string(aCall.search) + ", method " +
           std::to_string(aCall.interpolation) + ", rounding " + std::to_string(aCall.choices.rounding);
}

TEST(Prelookup, AgreesWithExactFractions)
{
    Random random;
    CastBlock block({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_FLOOR});
    for (int round = 0; round < 4000; ++round) {
        const fxpDataTypeProp inType = random.word(64);
        PrelookupCall call = randomCall(random, &block, inType, random.oneIn(3) ? inType : random.word(64));
        // The target's own choice may be too coarse or too short to be exact.
        if (!sameType(inType, call.pointType))
            call.subtractionType = s(128, std::min(inType.fixedExponent, call.pointType.fixedExponent));
        // An operand of up to 126 bits above the subtraction's exponent leaves two bits of a
        // 128-bit type for the carry and the sign. Rounds that need more are skipped, since the
        // expected fraction assumes an exact difference.
        if (call.subtractionType && std::max(inType.fixedExponent + inType.wordLength,
                                             call.pointType.fixedExponent + call.pointType.wordLength) -
                                            call.subtractionType->fixedExponent >
                                        126)
            continue;
        // Storing the inputs and reading them back gives the values that the call really sees in
        // inType.
        const Values inputs = ValueArray(inType, random.inputs(inType, call.points, 8)).values();
        const auto result = call.run(inputs, &block, &block);

        for (std::size_t element = 0; element < inputs.size(); ++element) {
            const double input = inputs[element];
            const std::size_t last = call.points.size() - 1;
            // Finds the last breakpoint that isn't above the input: among 0, 1, 1, 2 the input 1
            // gives index 2. The max keeps an input below the first breakpoint at index 0.
            std::size_t index =
                std::max<std::size_t>(std::ranges::upper_bound(call.points, input) - call.points.begin(), 1) - 1;
            Wide fraction = 0;
            if (input >= call.points[last]) {
                // At or beyond the end the index is already the last one. Staying below the last
                // means the end of the last interval instead, one index less with fraction 1, and
                // a single breakpoint has no such interval.
                if (call.staysBelowLast && last > 0) --index, fraction = exact(1);
            } else if (input >= call.points[0]) {
                const Wide distance = exact(input) - exact(call.points[index]);
                const Wide width = exact(call.points[index + 1]) - exact(call.points[index]);
                // Above moves on for a distance greater than 0, nearest from the middle of the
                // interval on, where the doubling avoids a division. Both leave the fraction at 0.
                if (call.interpolation == kInterpAbove)
                    index += distance > 0;
                else if (call.interpolation == kInterpNearest)
                    index += 2 * distance >= width;
                else
                    fraction = roundToGrid(distance, width, call.fractionType.fixedExponent, call.choices.rounding);
            }
            // The largest value of the fraction type. The expected fraction is cut off there,
            // because a 1 in a type such as u(16, -16) comes out as 65535 / 65536.
            const double largest =
                std::ldexp(std::ldexp(1.0, call.fractionType.wordLength) - 1, call.fractionType.fixedExponent);
            ASSERT_EQ(result.indices[element], index) << textOf(call) << ", input " << input;
            ASSERT_EQ(exact(result.fractions[element]), std::min(fraction, exact(largest))) << textOf(call);
        }
    }
}

/// A slope that is a fraction, so that integers tell what each stored integer stands for.
struct Slope {
    // Neither may be 0, since both end up as divisors in expectMeantPositions.
    std::int64_t numerator, denominator;

    fxpDataTypeProp type(bool aIsSigned) const { return sensorType(aIsSigned, 16, valueOf(1)); }
    // Multiplies before it divides, so the value is rounded once: under 5 / 1023 the stored 1023
    // is exactly 5.
    double valueOf(std::int64_t aStored) const { return double(aStored * numerator) / double(denominator); }
};

/// Looks inputs on, beside and between five points up, and compares with the real-world answers.
void expectMeantPositions(PrelookupCall aCall, Slope const& aIn, Slope const& aPoint, std::int64_t aFirst,
                          fxpBlockProperties* aBlock)
{
    // Counted in stored steps of the points, and about 3 in real-world terms if the slope is at
    // most 1: 30 steps at 1 / 10, 612 at 5 / 1023. Slopes of different fineness so give tables of
    // similar width.
    const std::int64_t step = 3 * std::max<std::int64_t>(aPoint.denominator / aPoint.numerator, 1);
    const std::int64_t first = aFirst * step;
    aCall.points.clear();
    for (int index = 0; index < 5; ++index) aCall.points.push_back(aPoint.valueOf(first + index * step));

    // All values in one unit: that of the points, divided by that of the input.
    const std::int64_t inUnit = aIn.numerator * aPoint.denominator, pointUnit = aPoint.numerator * aIn.denominator;
    std::vector<std::int64_t> stored;
    Values inputs;
    for (int half = 0; half < 9; ++half)
        for (int beside = -1; beside <= 1; ++beside) {
            // Nine places half a step apart, from the first point to the last, each with the
            // stored values just beside it. With 1 / 10 on both sides and the first point stored
            // as 30, the second place is (60 + 30) / 2 = 45, midway between 30 and 60, joined by
            // 44 and 46.
            stored.push_back((2 * first + half * step) * pointUnit / (2 * inUnit) + beside);
            inputs.push_back(aIn.valueOf(stored.back()));
        }
    const auto result = aCall.run(inputs, aBlock, aBlock);
    for (std::size_t element = 0; element < inputs.size(); ++element) {
        // The distance from the first point is an exact integer in the common unit, so the
        // expected index doesn't depend on how a decimal slope is rounded.
        const std::int64_t above = stored[element] * inUnit - first * pointUnit, width = step * pointUnit;
        // The clamp holds inputs outside the points at 0 or 4. Index 4 is the last point, where no
        // interval begins, so its fraction is 0.
        std::int64_t index = std::clamp<std::int64_t>(above / width, 0, 4);
        double fraction = above < 0 || index == 4 ? 0 : double(above - index * width) / double(width);
        if (aCall.interpolation == kInterpNearest) {
            // Can't go past the last point, since the fraction is 0 there.
            index += fraction >= 0.5;
            fraction = 0;
        }
        EXPECT_EQ(result.indices[element], index) << textOf(aCall) << ", input " << inputs[element];
        // The casts into the subtraction type round their slopes to 16 bits, but don't leave the interval.
        const double tolerance = fraction == 0 ? 0 : 5e-4;
        EXPECT_NEAR(result.fractions[element], fraction, tolerance) << textOf(aCall) << ", input " << inputs[element];
        EXPECT_LE(result.fractions[element], 1) << textOf(aCall) << ", input " << inputs[element];
    }
}

TEST(Prelookup, PlacesValuesOfDecimalSlopesAsTheyAreMeant)
{
    constexpr Slope kSlopes[] = {{1, 1}, {1, 16}, {1, 10}, {1, 100}, {1, 20}, {1, 360}, {5, 1023}, {3, 10}};
    // The two targets can choose different subtraction types for the same operands, and the
    // answers have to be the same under both.
    CastBlock processor, asic(fxpProdHardware::getASICTypeHardware());
    for (Slope const& in : kSlopes)
        for (Slope const& point : kSlopes)
            for (const bool isSigned : {false, true})
                for (const fxpModeRounding rounding : {FXP_ROUND_FLOOR, FXP_ROUND_NEAR})
                    for (const LookupSearch search : {kSearchEven, kSearchLinear, kSearchBinary})
                        for (CastBlock* const block : {&processor, &asic}) {
                            PrelookupCall call = {.inType = in.type(isSigned),
                                                  .pointType = point.type(true),
                                                  .search = search,
                                                  .choices = {rounding, FXP_OVERFLOW_WRAP, 2}};
                            fxpCalculatePrelookupSubtractionType(block, &call.inType, &call.pointType,
                                                                 &call.subtractionType.emplace(), &call.choices);
                            // Also places the points below 0 and far from it. At 1 / 360 a step is
                            // 1080, so starting at 8 steps the last point is stored as 12 * 1080 =
                            // 12960, which still fits into 16 signed bits.
                            for (const int first : {-3, 1, 8}) {
                                // The points would begin at negative values, which an unsigned
                                // input can't hold.
                                if (!isSigned && first < 0) continue;
                                for (const LookupIntrp method : {kInterpLinear, kInterpNearest}) {
                                    call.interpolation = method;
                                    expectMeantPositions(call, in, point, first, block);
                                }
                            }
                        }
}

TEST(Prelookup, RecognisesDecimalsAmongFloatingPointNumbers)
{
    CastBlock block;
    // The last two are finer than a single and than a double. To a half, several of their values would round.
    for (fxpDataTypeProp const& decimal : {sensorType(true, 16, 0.1), sensorType(true, 32, 0.01),
                                           sensorType(true, 32, 1e-7), sensorType(true, 64, 1e-16)})
        for (fxpDataTypeProp const& floating : {kDoubleType, kSingleType, kHalfType}) {
            if (isHalf(floating) && totalSlope(decimal) < 0.01) continue;
            for (const bool isInputFloating : {false, true})
                for (const LookupSearch search : {kSearchEven, kSearchLinear, kSearchBinary}) {
                    PrelookupCall call = {.inType = isInputFloating ? floating : decimal,
                                          .pointType = isInputFloating ? decimal : floating,
                                          .fractionType = kFraction,
                                          .points = {},
                                          .search = search};
                    fxpCalculatePrelookupSubtractionType(&block, &call.inType, &call.pointType,
                                                         &call.subtractionType.emplace(), &call.choices);
                    Values indices;
                    // The points run from -2.1 to 5.6, 0.7 apart, and each is looked up among all
                    // of them with one side decimal and the other floating-point. The two forms of
                    // -1.4 can differ slightly, and an input that came out just below its
                    // breakpoint would get the index before it and a fraction near 1.
                    for (int index = 0; index < 12; ++index) {
                        call.points.push_back((7 * index - 21) / 10.0);
                        indices.push_back(index);
                    }
                    const auto result = call.run(call.points, &block, &block);
                    EXPECT_EQ(result.indices, indices) << textOf(call);
                    EXPECT_EQ(result.fractions, Values(12)) << textOf(call);
                    EXPECT_FALSE(result.isOutOfRange) << textOf(call);
                    EXPECT_EQ(block.heard(), Counts{}) << textOf(call);
                }
        }
}

TEST(Prelookup, BothRoadsAgreeInBitsAndEvents)
{
    Random random;
    for (int round = 0; round < 20000; ++round) {
        // About a quarter of the types are doubles. Words of up to 33 bits include some that don't
        // fit into 32.
        const auto type = [&] { return random.oneIn(4) ? kDoubleType : random.word(33); };
        const fxpProdHardware hardware(HW_MICROPROCESSOR, 8, 16, 32, 32 << random.between(0, 1),
                                       FxpHardwareRounding(random.between(0, 1)));
        // Index and fraction get blocks of their own, so an event that is reported to the wrong
        // one makes the roads differ.
        CastBlock block(hardware), fractionBlock(hardware);
        const fxpDataTypeProp inType = type();
        PrelookupCall call = randomCall(random, &block, inType, random.oneIn(2) ? inType : type());
        // The plain road searches for the elements of a long input in groups.
        const int count = random.oneIn(8) ? random.between(15, 50) : 8;
        Values inputs = random.inputs(inType, call.points, count);
        random.spoil(call.points, inputs);
        if (random.oneIn(3)) call.fractionType = random.oneIn(4) ? random.word(32) : kDoubleType;
        // Up to nine breakpoints give indices up to 8, one more than u(3) holds, so the cast of
        // the index can overflow too.
        if (random.oneIn(4)) call.indexType = random.oneIn(2) ? s(8) : u(3);
        if (random.oneIn(4)) call.previous = random.values(call.indexType, count);
        if (random.oneIn(4)) {
            // Draws a type around the one that would fit, up to two bits finer or one coarser and
            // with its top up to two bits lower or higher. Operands then round and overflow on
            // their way into it, and both roads have to do so alike.
            const int exponent = std::min(inType.fixedExponent, call.pointType.fixedExponent) + random.between(-2, 1);
            const int top = call.pointType.fixedExponent + call.pointType.wordLength + random.between(-2, 2);
            call.subtractionType = makeFixedPoint(random.oneIn(2), std::clamp(top - exponent, 2, 128), exponent);
        }
        call.extrapolation = LookupExtrp(random.between(0, 1));
        call.isIndexOnly = random.oneIn(8);
        call.isUnordered = random.oneIn(4);

        // Returns all that a run leaves behind. Both runs share the blocks, so the comparison
        // relies on heard() giving only the events since it was last asked.
        const auto outcome = [&](bool aIsGeneral) {
            call.forcesElementRoad = aIsGeneral;
            const auto result = call.run(inputs, &block, &fractionBlock);
            return std::tuple(result.indices, withoutNaN(result.fractions), result.isOutOfRange, result.previous,
                              block.heard(), fractionBlock.heard());
        };
        ASSERT_EQ(outcome(false), outcome(true))
            << textOf(call) << testing::PrintToString(call.points) << testing::PrintToString(inputs);
    }
}

TEST(Prelookup, GivesAnIndexOfItsTableWhateverItIsGiven)
{
    Random random;
    fxpBlockProperties block;
    // This client lets the call go on after a failed check, so types that don't belong together
    // still reach the search.
    block.setFxpClientProp(new LenientClient);
    for (int round = 0; round < 3000; ++round) {
        const fxpDataTypeProp inType = random.anyType();
        PrelookupCall call = randomCall(random, &block, inType, random.oneIn(3) ? inType : random.anyType());
        Values inputs = random.inputs(inType, call.points, 8);
        random.spoil(call.points, inputs);
        if (random.oneIn(4)) call.subtractionType = random.oneIn(2) ? std::optional(random.anyType()) : std::nullopt;
        // A spacing drawn here need not match the points, so the even search also meets steps that
        // make no sense for its table.
        if (random.oneIn(4)) call.spacing = random.value(call.pointType);
        if (random.oneIn(2)) call.fractionType = random.anyType();
        if (random.oneIn(2)) call.previous = random.values(call.indexType, 8);
        call.extrapolation = LookupExtrp(random.between(0, 1));
        // Only the bound is checked, as an index beyond the table would make a later lookup read
        // outside it. The index type is u(32), so a negative index that wrapped would show as a
        // huge one.
        ASSERT_LT(std::ranges::max(call.run(inputs, &block, &block).indices), call.points.size()) << textOf(call);
    }
}

TEST(PrelookupSubtractionType, FollowsTheTypesAndTheTarget)
{
    // Equal words keep their type, and a floating-point operand makes the result floating-point.
    // For s(32) and s(16) the difference can reach 2147483647 + 32768, too much for s(32) but not
    // for u(32). Where the targets differ, the processor gets a whole 32-bit word and the ASIC a
    // shorter one, such as u(10).
    const struct {
        fxpDataTypeProp in, points, onProcessor, onAsic;
    } cases[] = {
        {kDoubleType, s(8), kDoubleType, kDoubleType},
        {kSingleType, scaledDouble(s(8)), kDoubleType, kDoubleType},
        {s(32), kSingleType, kSingleType, kSingleType},
        {kHalfType, kHalfType, kSingleType, kSingleType},
        {u(8, -2), u(8, -2), u(8, -2), u(8, -2)},
        {s(12, -2), u(8), s(32, -2), u(12, -2)},
        {u(8), s(12, -2), s(32, -2), u(12, -2)},
        {s(32), s(16), u(32), u(32)},
        {s(8), u(8), s(32), u(10)},
    };
    CastBlock processor, asic(fxpProdHardware::getASICTypeHardware());
    for (auto const& [in, points, onProcessor, onAsic] : cases) {
        const auto chosen = [&, in = in, points = points](fxpBlockProperties* aBlock) {
            fxpDataTypeProp type;
            // A null return means that no diagnostic was raised.
            EXPECT_EQ(fxpCalculatePrelookupSubtractionType(aBlock, &in, &points, &type, &kNearWrap), nullptr);
            return ::textOf(type);
        };
        EXPECT_EQ(chosen(&processor), ::textOf(onProcessor)) << ::textOf(in) << " - " << ::textOf(points);
        EXPECT_EQ(chosen(&asic), ::textOf(onAsic)) << ::textOf(in) << " - " << ::textOf(points);
        chosen(nullptr); // the host stands in for the target
    }
}

} // namespace
