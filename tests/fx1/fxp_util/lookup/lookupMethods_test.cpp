/*
 * Checks two answers about lookups: whether a method can do with the index alone, and which type
 * the fractions of all dimensions can share.
 */
#include <ktvarnex/fx1/fxp_util/lookup/lookupMethods.h>

#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <gtest/gtest.h>

#include <vector>

TEST(LookupMethods, OnlySelectingWithoutExtrapolationNeedsNoFraction)
{
    std::string answers;
    for (const unsigned int extrapolation : {0, 1, 2})
        for (unsigned int interpolation = 0; interpolation < 6; ++interpolation)
            answers +=
                fxpDetermineLookupndIndexOnly(LookupIntrp(interpolation), LookupExtrp(extrapolation)) ? 'y' : '-';
    // Six letters for each extrapolation, in loop order: a y occurs only among the first six.
    EXPECT_EQ(answers, "y--yy-------------");
}

// Among words the longest length counts: 16 bits give u(16, -15), which keeps one bit above the
// point so that the fraction 1 fits.
TEST(LookupMethods, TheCommonFractionTypeServesAllTypes)
{
    const fxpDataTypeProp f = kSingleType, d = kDoubleType, w = s(8), longer = s(16);
    const struct {
        std::vector<fxpDataTypeProp const*> inputs, breakpoints;
        fxpDataTypeProp table, out, expected;
    } cases[] = {
        {{}, {}, s(12), u(20, -3), u(20, -19)},
        {{&w, &w}, {&w, &longer}, w, w, u(16, -15)},
        {{}, {}, f, f, f},
        {{&w}, {&w}, f, f, f},
        {{&f, &w}, {&f, &w}, w, w, f},
        {{&f}, {&f}, f, w, d},
        {{&f}, {&f}, w, f, d},
        {{&f, &w}, {&f, &f}, f, f, d},
        {{&f}, {&w}, w, w, d},
        {{&d}, {&d}, f, f, d},
        {{&kHalfType}, {&kHalfType}, f, f, d},
        {{}, {}, scaledDouble(w), w, d},
    };
    for (auto const& each : cases) {
        // No row expects s(3), so a type that is left unwritten fails.
        fxpDataTypeProp type = s(3);
        fxpDetermineCommonFractionDataType(unsigned(each.inputs.size()), each.inputs.data(), each.breakpoints.data(),
                                           &each.table, &each.out, &type);
        EXPECT_TRUE(sameType(type, each.expected)) << textOf(type) << " in row " << &each - cases;
    }
}
