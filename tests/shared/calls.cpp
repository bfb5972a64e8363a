#include "shared/calls.h"

#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

using ktvarnex::makeFixedPoint;

namespace {

struct Call {
    char const* name;
    bool (*isRight)();
};
// An array has no destructor, so the calls can still be found while the process ends.
constinit Call gCalls[64] = {};
constinit Call* gEnd = gCalls;

const Check sum("sum of values", [] {
    const FXP::DataValue five = FXP::DataValue::fromInt64(5);
    return five.add(five, FXP::MathMode(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)).toDouble() == 10;
});

const Check withoutBlock("slope without a block", convertsBetweenSlopes);

const Check parallel("long arrays", [] {
    const std::vector<double> ones(100'000, 1.0);
    const VARNEX::Number number(ones.data(), makeFixedPoint(true, 100, -8), getNullClient(), ones.size(),
                                FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, false);
    return number[ones.size() - 1].getRWDoubleValue() == 1.0;
});

const Check wrap("wrap without a client", [] {
    const double value = 130;
    return VARNEX::Number(&value, makeFixedPoint(true, 8), getNullClient(), 1, FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, false)
               .getRWDoubleValue() == -126;
});

const Check typeNames("old names of types", [] {
    std::string text;
    return fxpParseOldDataTypeStrs("sfix(16)", "2^-4", text) == 0 && text == "fixdt(1,16,4)";
});

struct ManagedClient final : fxpClientProp {
    ManagedClient* clone() const override { return new ManagedClient(*this); }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
};

const Check dataManager("data manager", [] {
    const ktvarnex::TsScopedValue on(*TSFEAT_DataManagerInstrumentation, 1);
    fxpBlockProperties block;
    block.setFxpClientProp(new ManagedClient);
    fxpLogStruct_Init(&block, 0, true);
    fxpCleanUpDataManager(&block);
    return block.getFxpClientProp()->getFxpLogs()->dataManagerId != fxpLogStruct_tag::kNotRegistered;
});

} // namespace

bool convertsBetweenSlopes()
{
    const fxpDataTypeProp in = makeFixedPoint(true, 16, 0, 1.5), out = makeFixedPoint(true, 32);
    fxpArrayProp_tag inArray, outArray;
    fxpArrayProp_Set_Scalar(&inArray, false, &in, &in);
    fxpArrayProp_Set_Scalar(&outArray, false, &out, &out);
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2};
    const std::int16_t stored = 6;
    std::int32_t converted = 0;
    return fxpConvert(nullptr, &converted, &outArray, &stored, &inArray, &choices) == nullptr && converted == 9;
}

Check::Check(char const* aName, bool (*aPasses)()) { *gEnd++ = {aName, aPasses}; }

void callEverything(char const* aWhen)
{
    for (Call const* call = gCalls; call != gEnd; ++call) {
        if (call->isRight()) continue;
        std::fprintf(stderr, "wrong in %s: %s\n", aWhen, call->name);
        std::_Exit(1);
    }
}
