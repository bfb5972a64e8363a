#pragma once

#include <ktplatform/export.h>

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

/// The environment's registry of feature switches and testing hooks.

namespace ktvarnex {

/// A feature switch or testing hook: a named integer that any thread may read or set while the program runs.
///
///     if (TSFEAT_StrictSingleMath->value() != 0) ...
///     const TsScopedValue relaxed(*TSFEAT_StrictSingleMath, 0); // until the end of the scope
///
/// Define settings `constinit`, so that another library's static initializers already read the default. A static
/// `TsRegistrar` beside them lists them in the registry while their library is loaded.
class KTPLATFORM_API TsSetting {
public:
    using Callback = void (*)(std::int32_t);
    enum class Kind { Feature, TestingHook };

    std::int32_t value() const { return fValue.load(std::memory_order_relaxed); }

    /// Stores the value and then calls the callback, if there is one.
    void set(std::int32_t aValue)
    {
        fValue.store(aValue, std::memory_order_relaxed);
        if (fCallback) fCallback(aValue);
    }

    const Kind fKind;
    const char* const fName;
    const char* const fDescription;
    const char* const fSourceUnit;
    const char* const fGroup;
    const std::int32_t fTrackingNumber;

protected:
    constexpr TsSetting(Kind aKind, const char* aName, const char* aDescription, const char* aSourceUnit,
                        const char* aGroup, std::int32_t aTrackingNumber, std::int32_t aDefault, Callback aCallback)
        : fKind(aKind), fName(aName), fDescription(aDescription), fSourceUnit(aSourceUnit), fGroup(aGroup),
          fTrackingNumber(aTrackingNumber), fValue(aDefault), fCallback(aCallback)
    {
    }

private:
    std::atomic<std::int32_t> fValue;
    const Callback fCallback;
};

} // namespace ktvarnex

class KTPLATFORM_API TsFeature : public ktvarnex::TsSetting {
public:
    constexpr TsFeature(const char* aName, const char* aDescription, const char* aSourceUnit, const char* aGroup,
                        std::int32_t aTrackingNumber, std::int32_t aDefault, Callback aCallback)
        : ktvarnex::TsSetting(Kind::Feature, aName, aDescription, aSourceUnit, aGroup, aTrackingNumber, aDefault,
                              aCallback)
    {
    }
};

class KTPLATFORM_API TsTestingHook : public ktvarnex::TsSetting {
public:
    constexpr TsTestingHook(const char* aName, const char* aDescription, const char* aSourceUnit, const char* aGroup,
                            std::int32_t aDefault, Callback aCallback)
        : ktvarnex::TsSetting(Kind::TestingHook, aName, aDescription, aSourceUnit, aGroup, 0, aDefault, aCallback)
    {
    }
};

namespace ktvarnex {

/// Lists settings in the registry during its lifetime. The array of pointers must outlive it.
class KTPLATFORM_API TsRegistrar {
public:
    explicit TsRegistrar(std::span<TsSetting* const> aSettings);
    ~TsRegistrar();
    TsRegistrar(TsRegistrar const&) = delete;
    TsRegistrar& operator=(TsRegistrar const&) = delete;

private:
    const std::span<TsSetting* const> fSettings;
};

/// Returns the settings that are registered now, in the order of registration.
KTPLATFORM_API std::vector<TsSetting*> tsRegisteredSettings();

/// Sets a value and restores the previous one at the end of the scope. All threads see the change.
class KTPLATFORM_API TsScopedValue {
public:
    TsScopedValue(TsSetting& aSetting, std::int32_t aValue) : fSetting(aSetting), fFormer(aSetting.value())
    {
        fSetting.set(aValue);
    }
    ~TsScopedValue() { fSetting.set(fFormer); }
    TsScopedValue(TsScopedValue const&) = delete;
    TsScopedValue& operator=(TsScopedValue const&) = delete;

private:
    TsSetting& fSetting;
    const std::int32_t fFormer;
};

} // namespace ktvarnex

/// Half precision is on when this is greater than 0. Bits 3 to 8 enable individual uses of it; all are set by default.
extern KTPLATFORM_API TsFeature* const TSFEAT_TSHalfPrecisionSupport;
