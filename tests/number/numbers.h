#pragma once

#include "ownNames.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktplatform/exception.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/number/Cast.h>
#include <ktvarnex/number/Number.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <limits>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

/// The fixture and helpers that the tests of numbers share.
namespace numberTests {

using VARNEX::Number;
using Values = std::vector<double>;

constexpr VARNEX::NumberUtils::CopyIndexOnly kView;
constexpr fxpModeOverflow kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;
constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

struct Stop {};

/// A client that records each event, from any thread, as one character: w for a wrap, - and + for saturation to the
/// minimum and the maximum, / for division by zero, and ! for a scaled double that exceeds its word length.
class Listener final : public FxpIdleClient {
public:
    explicit Listener(FxpHardwareRounding aDivision = HW_ROUND_ZERO)
        : FxpIdleClient({HW_MICROPROCESSOR, 8, 16, 32, 64, aDivision})
    {
    }
    void handleOverflowWrap() override { hear('w'); }
    void handleSaturationToMin() override { hear('-'); }
    void handleSaturationToMax() override { hear('+'); }
    void handleDivisionByZero() override { hear('/'); }
    void handleScaledDoublePotentialOverflow() override { hear('!'); }
    void reportNetScalingDiagnostic(unsigned long const*, fxpDataTypeProp const&, double, bool) const override
    {
        ++constants;
    }
    Listener* clone() const override { return new Listener; }

    /// Returns the events since the last call.
    std::string heard() { return std::exchange(fEvents, ""); }

    std::size_t stopsAt = 0; ///< if n, the n-th event since the last call of `heard` throws `Stop`
    bool heardOtherThread = false;
    mutable std::atomic<int> constants = 0;

private:
    void hear(char aEvent)
    {
        const std::lock_guard lock(fMutex);
        fEvents += aEvent;
        heardOtherThread |= std::this_thread::get_id() != fThread;
        if (fEvents.size() == stopsAt) throw Stop();
    }

    std::mutex fMutex;
    std::string fEvents;
    const std::thread::id fThread = std::this_thread::get_id();
};

/// Makes numbers that report to one listener.
struct NumberTest : testing::Test {
    Number row(Values const& aValues, fxpDataTypeProp const& aType, bool aIsComplex = false)
    {
        return Number(aValues.data(), aType, client, aValues.size() >> aIsComplex, rounding, overflow, aIsComplex);
    }
    Number scalar(double aValue, fxpDataTypeProp const& aType) { return {aValue, aType, client, rounding, overflow}; }
    Number complex(double aReal, double aImag, fxpDataTypeProp const& aType)
    {
        return {aReal, aImag, aType, client, rounding, overflow};
    }
    Number zeros(std::vector<unsigned long> const& aDims, fxpDataTypeProp const& aType, bool aIsComplex = false)
    {
        unsigned long count = 1;
        for (const unsigned long extent : aDims) count *= extent;
        return Number(count, aDims.size(), aDims.data(), aType, client, rounding, overflow, aIsComplex);
    }
    Number external(void* aData, unsigned long aCount, fxpDataTypeProp const& aType, bool aIsComplex = false)
    {
        return Number(aData, aType, client, aCount, rounding, overflow, aIsComplex);
    }

    Listener client;
    fxpModeRounding rounding = FXP_ROUND_NEAR;
    fxpModeOverflow overflow = kSaturate;
};

inline Values valuesOf(Number const& aNumber)
{
    Values values(aNumber.getNumberOfElements() << aNumber.isComplex());
    if (!values.empty()) aNumber.getAllRWDoubleValues(values.data());
    return values;
}

inline Values storedOf(Number const& aNumber)
{
    Values values(aNumber.getNumberOfElements() << aNumber.isComplex());
    aNumber.getAllSIDoubleValues(values.data());
    return values;
}

inline std::vector<unsigned long> dimsOf(Number const& aNumber)
{
    return {aNumber.getDims(), aNumber.getDims() + aNumber.getNDims()};
}

/// Returns the ID of the message that a call throws, or "nothing".
template <class Call> std::string thrownBy(Call const& aCall)
{
    try {
        aCall();
    } catch (foundation::core::except::IException const& aException) {
        return aException.getMsgID().fComponent + ":" + aException.getMsgID().fId;
    }
    return "nothing";
}
inline const std::string kDimsDisagree = "Varnex:number:ArrayDimMustAgree";

template <class Call> std::string printedBy(Call const& aCall)
{
    testing::internal::CaptureStdout();
    aCall();
    return testing::internal::GetCapturedStdout();
}

} // namespace numberTests
