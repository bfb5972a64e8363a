/*
 * Checks whole-array conversions, comparisons and getters by using the element operations as the
 * reference. For a pair of types, checkAgainstElements makes a random target and source, applies
 * the array operation and an element loop to separate copies of the target, and compares the
 * resulting bytes, events and reported constants. Tests set the inherited rounding and overflow
 * modes before the call, since new numbers take them from the fixture. All random data comes from
 * one generator, so every draw depends on the draws before it.
 */
#pragma once

#include "number/numbers.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>
#include <memory>
#include <random>

namespace numberTests {

struct Side {
    fxpDataTypeProp type;
    bool isComplex = false;
};

/// Checks the whole-array operations against the element operations.
struct WholeArrayTest : NumberTest {
    /// The pairs of types reach every implementation, and both sides of each condition that selects one.
    static constexpr struct {
        Side to, from;
    } kPairs[] = {
        {{s(8, -4)}, {s(16, -10)}},
        {{u(12, -3), true}, {s(31, -20), true}},
        {{s(6)}, {s(6)}},
        {{u(16)}, {u(16)}},
        {{s(30), true}, {s(30), true}},
        {{s(64), true}, {s(64), true}},
        {{u(100)}, {u(100)}},
        {{s(80), true}, {s(80), true}},
        {{s(129)}, {s(129)}},
        {{s(64, -899)}, {u(64, -899)}},
        {{s(64, -1100)}, {s(64, -1100)}},
        {{s(63, 2)}, {u(64)}},
        {{u(128, -1)}, {s(128)}},
        {{s(129, 2)}, {s(70)}},
        {{s(8, 1, 1.5, 3)}, {s(10, 0, 1.5, 3)}},
        {{s(16)}, {s(16, 0, 1.5)}},
        {{s(80)}, {s(80, 0, 1.25)}},
        {{u(8, 0, 1, 20)}, {s(8, -1)}},
        {{s(16, -1, 1, 2), true}, {s(16)}},
        {{u(8, 0, 1, 3), true}, {s(16)}}, // 0 is out of range
        {{s(140, -1, 1.1, -40), true}, {kDoubleType}},
        {{s(16)}, {s(16), true}},
        {{s(16, -8)}, {kDoubleType}},
        {{u(31)}, {kDoubleType}},
        {{s(51, -20)}, {kDoubleType}},
        {{s(64, -10)}, {kDoubleType}},
        {{s(16, 3)}, {kDoubleType}},
        {{s(16, 0, 1.1, 0.3)}, {kDoubleType}},
        {{s(16, -2), true}, {kHalfType}},
        {{kDoubleType}, {s(64, -3, 1.1, 0.3)}},
        {{kSingleType}, {u(32, -3, 1.1, 0.3)}},
        {{kSingleType}, {s(64, -160)}},
        {{kSingleType}, {kDoubleType}},
        {{kDoubleType}, {kDoubleType}},
        {{scaledDouble(s(8, -1, 1.1, 0.3))}, {kSingleType}},
    };

    /// Returns random values, mostly within the type's range, with some rounding ties, overflows and special values.
    Values valuesAround(fxpDataTypeProp const& aType, unsigned long aCount)
    {
        // These reach the paths for values that have no fixed-point equivalent, for signed zero,
        // and for magnitudes far below and above the usual steps.
        constexpr double kSpecial[] = {kNaN, kInfinity, -kInfinity, -0.0, 5e-324, -5e-324, 1e300};
        Values values(aCount);
        for (double& value : values) {
            // The shift sets the magnitude. For 8 bits it lies between 53 and 58, which bounds the
            // values by 256 down to 8 steps, so some overflow and many are small. The clamp keeps
            // the shift valid for long words, where the difference is negative.
            const int drop = std::clamp(61 - aType.wordLength + int(random() % 6), 0, 63);
            // Counting in quarters of a step produces exact halves, which are the ties that tell
            // the rounding modes apart.
            const double quarters = double(std::int64_t(random()) >> drop);
            value = random() % 50 == 0 ? kSpecial[random() % std::size(kSpecial)]
                                       : quarters / 4 * totalSlope(aType) + aType.bias;
        }
        return values;
    }

    static void setOneByOne(Number& aNumber, Values const& aValues)
    {
        // A complex element uses two consecutive values, so element 3 starts at values[6].
        // Assigning a pointer lets the number read both parts.
        for (unsigned long index = 0; index < aNumber.getNumberOfElements(); ++index)
            aNumber[index] = &aValues[index << aNumber.isComplex()];
    }

    /// Returns a random row. In fixed point some bytes are overwritten, which leaves stray bits above the word length.
    Number randomRow(Side const& aSide, unsigned long aCount, fxpDataTypeProp const& aAround)
    {
        // The values follow aAround rather than the row's own type, so that a source can be filled
        // with values near the limits of its target.
        Number number = zeros({1, aCount}, aSide.type, aSide.isComplex);
        setOneByOne(number, valuesAround(aAround, aCount << aSide.isComplex));
        if (number.isFixed())
            for (std::size_t byte = 0; byte < bytesOf(number).size(); byte += 1 + random() % 16)
                static_cast<char*>(number.getSIArray())[byte] = char(random());
        // Filling the row may overflow; those events must not be counted in the next comparison.
        client.heard();
        return number;
    }

    // The view points into the number's storage and is valid only while that storage exists.
    static std::string_view bytesOf(Number const& aNumber)
    {
        return {static_cast<char const*>(aNumber.getSIArray()), (aNumber.getNumberOfElements() << aNumber.isComplex()) *
                                                                    fxpDataTypeProp_GetSize(&aNumber.getDataType())};
    }

    /// Returns the bytes that `aWrite` leaves in a copy of a number, the events, and the count of reported constants.
    /// The events of large arrays are sorted, because threads raise them in any order.
    template <class Write> auto effectOf(Number aCopy, Write const& aWrite)
    {
        // The count of constants runs on between calls, so it starts again here. Events are not
        // cleared, so callers must have emptied the record before.
        client.constants = 0;
        aWrite(aCopy);
        std::string events = client.heard();
        // Up to these lengths the order of events remains part of the comparison.
        if (aCopy.getNumberOfElements() > (aCopy.isComplex() ? 250 : 500)) std::sort(events.begin(), events.end());
        // The bytes are copied into a string because the number they belong to ends with this
        // call.
        return std::tuple(std::string(bytesOf(aCopy)), events, int(client.constants));
    }

    void checkEquality(Number const& aLeft, Number const& aRight)
    {
        // The returned array belongs to the caller. A scalar on either side is compared with every
        // element of the other.
        const std::unique_ptr<bool[]> flags(aLeft.arrayIsEqual(aRight, nullptr));
        for (unsigned long index = 0; index < std::max(aLeft.getNumberOfElements(), aRight.getNumberOfElements());
             ++index)
            ASSERT_EQ(flags[index], aLeft[aLeft.isScalar() ? 0 : index] == aRight[aRight.isScalar() ? 0 : index])
                << "element " << index;
    }

    static void checkGetters(Number const& aNumber)
    {
        Values values, stored;
        for (unsigned long index = 0; index < aNumber.getNumberOfElements(); ++index) {
            // Indexing moves the number's index, so the three getters after it read the same
            // element. They must stay behind this line.
            values.push_back(aNumber[index].getRWDoubleValue());
            stored.push_back(aNumber.getSIDoubleValue());
            if (aNumber.isReal()) continue;
            values.push_back(aNumber.getImagRWDoubleValue());
            stored.push_back(aNumber.getImagSIDoubleValue());
        }
        // Bytes are compared because of the NaNs.
        EXPECT_EQ(std::memcmp(valuesOf(aNumber).data(), values.data(), values.size() * sizeof(double)), 0);
        EXPECT_EQ(std::memcmp(storedOf(aNumber).data(), stored.data(), stored.size() * sizeof(double)), 0);
    }

    // The count is in elements; a complex row needs twice as many values.
    void checkAgainstElements(Side const& aTo, Side const& aFrom, unsigned long aCount)
    {
        SCOPED_TRACE(textOf(aFrom.type) + " into " + textOf(aTo.type) + ", " + std::to_string(aCount) +
                     " elements, modes " + std::to_string(rounding) + " " + std::to_string(overflow));
        Number target = randomRow(aTo, aCount, aTo.type);
        const Values values = valuesAround(aTo.type, aCount << aTo.isComplex);
        EXPECT_TRUE(effectOf(target, [&](Number& aCopy) { aCopy.setValue(values.data()); }) ==
                    effectOf(target, [&](Number& aCopy) { setOneByOne(aCopy, values); }));

        // The second pass has a single source element, which the array operation must spread over
        // the whole target.
        for (const unsigned long sourceCount : {aCount, 1ul}) {
            const Number source = randomRow(aFrom, sourceCount, aTo.type);
            const auto assignEach = [&](Number& aCopy) {
                for (unsigned long index = 0; index < aCount; ++index) aCopy[index] = source[index % sourceCount];
            };
            EXPECT_TRUE(effectOf(target, [&](Number& aCopy) { Number::arrayEquals(aCopy, source); }) ==
                        effectOf(target, assignEach));

            // Every second element is cast from the source, so that many pairs compare equal.
            for (unsigned long index = 0; index < aCount; index += 2) target[index] = source[index % sourceCount];
            // Drops the events of the loop above, which is preparation and not part of a
            // comparison.
            client.heard();
            checkEquality(target, source);
            // Swapping the sides also tests a scalar on the left and the reverse pair of types.
            checkEquality(source, target);
        }
        checkGetters(target);
    }

    // The fixed seed gives each test the same sequence on every run.
    std::mt19937_64 random{501};
};

} // namespace numberTests
