#include <ktvarnex/type_basic/FxpVector.h>

#include "ownNames.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using VARNEX::FxpVector;

constexpr fxpDataTypeProp kInt16 = makeFixedPoint(true, 16);
constexpr fxpDataTypeProp kUint8 = makeFixedPoint(false, 8);

TEST(FxpVector, HoldsElementsInThreeWays)
{
    const fxpDataTypeProp borrowed[] = {kInt16, kInt16, kUint8};
    const struct {
        FxpVector<fxpDataTypeProp> vector;
        std::vector<int> wordLengths;
        bool areSame;
    } cases[] = {
        {{5, kInt16}, {16, 16, 16, 16, 16}, true}, {{3, borrowed}, {16, 16, 8}, false},
        {{2, borrowed}, {16, 16}, true},           {{kUint8, kInt16}, {8, 16}, false},
        {std::vector{kUint8}, {8}, true},          {std::vector<fxpDataTypeProp>{}, {}, true},
    };
    for (const auto& [vector, wordLengths, areSame] : cases) {
        std::vector<int> walked, indexed;
        for (fxpDataTypeProp const& type : vector) walked.push_back(type.wordLength);
        for (std::size_t i = 0; i < vector.size(); ++i) indexed.push_back(vector[i].wordLength);
        EXPECT_EQ(walked, wordLengths);
        EXPECT_EQ(indexed, wordLengths);
        EXPECT_EQ(vector.areAllElementsSame(), areSame) << testing::PrintToString(wordLengths);
    }
    EXPECT_EQ(&cases[1].vector[2], &borrowed[2]);
}

TEST(FxpVector, ComparesWhatDescribesAType)
{
    fxpDataTypeProp exempt = kInt16, boolean = kInt16;
    exempt.dtoMode = FXP_DTO_EXEMPT;
    boolean.mode = FXP_MODE_BOOLEAN;
    EXPECT_TRUE((FxpVector<fxpDataTypeProp>{kInt16, exempt}).areAllElementsSame());
    EXPECT_FALSE((FxpVector<fxpDataTypeProp>{kInt16, boolean}).areAllElementsSame());
    EXPECT_FALSE((FxpVector<fxpDataTypeProp>{makeFixedPoint(true, 16, 0, 1.0, std::nan(""))}).areAllElementsSame());

    EXPECT_TRUE((FxpVector<fxpSign>{FXP_SIGN_MINUS, FXP_SIGN_MINUS}).areAllElementsSame());
    EXPECT_FALSE((FxpVector<fxpSign>{FXP_SIGN_PLUS, FXP_SIGN_MINUS}).areAllElementsSame());
}

TEST(FxpVector, AnswersOnceForAllCopies)
{
    fxpSign signs[] = {FXP_SIGN_PLUS, FXP_SIGN_PLUS};
    const FxpVector<fxpSign> vector(2, signs), copy = vector;
    EXPECT_TRUE(vector.areAllElementsSame());
    signs[1] = FXP_SIGN_MINUS;
    EXPECT_TRUE(copy.areAllElementsSame());
}

} // namespace
