#include "fx1/fxp_util/lookup/tableCall.h"

#include <cmath>

using namespace lookupTest;

// Lookups with the types that sensors have, under decimal slopes and biases. The expected answers are plain real
// numbers, which know nothing of the steps that lead there.

namespace {

/// Each of them holds the multiples of 5 from 100 to 120.
const fxpDataTypeProp kTypes[] = {
    sensorType(true, 16, 0.1, 0.0),
    sensorType(true, 16, 0.1, -40.0),
    sensorType(false, 16, 0.01, -273.15),
    sensorType(true, 16, 0.05, 100.0),
    sensorType(false, 16, 1.0 / 360, 0.0),
    sensorType(false, 12, 5.0 / 1023, 100.0),
    u(8, 0, 1.0, 100.0),
    s(16, -6),
    u(8, -1),
    s(32, -20),
    s(64, -40),
    kDoubleType,
    kSingleType,
};
constexpr int kTypeCount = std::size(kTypes);

const Values kPoints = {100, 105, 115, 120};
const Values kLine = {110, 100, 120, 105};
const Values kPlane = {110, 100, 120, 105, 100, 115, 110, 120, 105, 110, 100, 115, 120, 105, 115, 100};

/// Inputs on, beside, between and beyond the breakpoints.
Values inputsOf(fxpDataTypeProp const& aType)
{
    Values inputs = {95, 102.5, 107, 110, 112, 117.5, 125};
    const double step = std::max(totalSlope(aType), 1e-6);
    for (const double point : kPoints)
        for (const int steps : {-1, 0, 1}) inputs.push_back(point + steps * step);
    return inputs;
}

/// Where an input lies: this part of the way from one breakpoint to another.
struct Place {
    std::size_t low, high;
    double part;
};

Place placeOf(int aRule, double aInput)
{
    // Two values of these types are equal or differ by more than this.
    constexpr double kTiny = 1e-7;
    const std::size_t last = kPoints.size() - 1;
    const auto reaches = [&](double aPoint) { return aInput > aPoint - kTiny; };
    std::size_t low = 0;
    while (low + 1 < last && reaches(kPoints[low + 1])) ++low;
    const double start = kPoints[low], end = kPoints[low + 1];

    if (aRule == extrap) return {low, low + 1, (aInput - start) / (end - start)};
    if (!reaches(kPoints[0])) return {0, 0, 0.0};
    if (reaches(kPoints[last])) return {last, last, 0.0};
    if (aRule == interp) return {low, low + 1, (aInput - start) / (end - start)};
    const bool takesHigh = aRule == above ? aInput > start + kTiny : aRule == nearest && reaches((start + end) / 2);
    return {low + takesHigh, low + takesHigh, 0.0};
}

double between(Place const& aPlace, auto const& aValueAt)
{
    return std::lerp(aValueAt(aPlace.low), aValueAt(aPlace.high), aPlace.part);
}

double clampInto(fxpDataTypeProp const& aType, double aValue)
{
    const double count = std::ldexp(1.0, aType.wordLength), least = isSigned(aType) ? -count / 2 : 0.0;
    const double slope = totalSlope(aType);
    return std::clamp(aValue, least * slope + aType.bias, (least + count - 1) * slope + aType.bias);
}

TEST(SensorTypes, TableLookupsGiveTheRealWorldAnswer)
{
    for (int number = 0; number < kTypeCount * kTypeCount * kTypeCount * 10; ++number) {
        const int rule = number % 5, is2D = number / 5 % 2, types = number / 10;
        const int in = types % kTypeCount, points = types / kTypeCount % kTypeCount,
                  table = types / kTypeCount / kTypeCount;
        TableCall call = {.inType = kTypes[in],
                          .pointType = kTypes[points],
                          .tableType = kTypes[table],
                          .outType = kTypes[(in + points + table) % kTypeCount],
                          .columnInType = kTypes[points],
                          .columnType = kTypes[table],
                          .points = kPoints,
                          .table = is2D ? kPlane : kLine,
                          .inputs = inputsOf(call.inType)};
        if (is2D) {
            call.columns = kPoints;
            call.columnInputs = inputsOf(call.columnInType);
            const auto first = call.columnInputs.begin();
            std::rotate(first, first + 8, call.columnInputs.end());
        }
        // Rounding down shows a value that an error of the last bit has moved below its breakpoint.
        for (const fxpModeRounding rounding : {FXP_ROUND_NEAR, FXP_ROUND_FLOOR}) {
            call.choices = {rounding, FXP_OVERFLOW_SATURATE, 2};
            TableArrays arrays(call);
            EXPECT_EQ(arrays.run(rule, nullptr), "");

            const Values results = arrays.out.values(), rows = arrays.in.values(), columns = arrays.columnIn.values();
            for (std::size_t element = 0; element < results.size(); ++element) {
                const auto alongColumns = [&](std::size_t aRow) {
                    if (!is2D) return kLine[aRow];
                    return between(placeOf(rule, columns[element]),
                                   [&](std::size_t aColumn) { return kPlane[aRow + aColumn * kPoints.size()]; });
                };
                const double expected = clampInto(call.outType, between(placeOf(rule, rows[element]), alongColumns));
                // Each dimension rounds once, and a cast rounds its slope to the length of the table's word.
                const double tolerance = (1 + is2D) * 1.001 * (totalSlope(call.outType) + totalSlope(call.tableType));
                ASSERT_NEAR(results[element], expected, tolerance)
                    << kRuleNames[rule] << ": " << call.text() << ", element " << element;
            }
        }
    }
}

} // namespace
