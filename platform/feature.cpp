/*
 * Keeps a process-wide list of settings, which registrars extend when constructed and shrink when
 * destroyed.
 */
#include <ktplatform/feature.h>

#include <algorithm>
#include <mutex>

using namespace ktvarnex;

namespace {

std::mutex registryMutex;
std::vector<TsSetting*> registry;

} // namespace

TsRegistrar::TsRegistrar(std::span<TsSetting* const> aSettings) : fSettings(aSettings)
{
    const std::lock_guard lock(registryMutex);
    registry.insert(registry.end(), fSettings.begin(), fSettings.end());
}

TsRegistrar::~TsRegistrar()
{
    const std::lock_guard lock(registryMutex);
    // Each registrar's settings stay adjacent, because they are inserted and erased as one block
    // under the lock. The span is read again here, so its array must outlive the registrar.
    const auto own = std::search(registry.begin(), registry.end(), fSettings.begin(), fSettings.end());
    registry.erase(own, own + std::ptrdiff_t(fSettings.size()));
}

std::vector<TsSetting*> ktvarnex::tsRegisteredSettings()
{
    const std::lock_guard lock(registryMutex);
    // The copy lets callers iterate without the lock.
    return registry;
}

namespace {

// Initialised at compile time, so it is ready before any dynamic initialiser uses it.
constinit TsFeature halfPrecisionSupport("TSHalfPrecisionSupport", "Half precision support", "platform/feature",
                                         "Tessaril", 0, 504, nullptr);
TsSetting* const environmentSettings[] = {&halfPrecisionSupport};
const TsRegistrar registrar(environmentSettings);

} // namespace

TsFeature* const TSFEAT_TSHalfPrecisionSupport = &halfPrecisionSupport;
