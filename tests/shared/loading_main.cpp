// Loads the finished library several times, as a program that was built without it, and looks for its switches, hooks
// and class package in the registries. Then it loads and unloads a caller of the library, the last time while the
// process ends. The arguments are the paths of the caller and of the library. Without the second, the caller is loaded
// once, and used until the process has ended.

#include <ktplatform/feature.h>
#include <ktplatform/hostClasses.h>

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <optional>
#include <semaphore>
#include <span>
#include <string>
#include <thread>
#include <vector>

using namespace ktvarnex;

static void check(bool aCondition, const char* aText)
{
    if (aCondition) return;
    std::fprintf(stderr, "wrong: %s\n", aText);
    std::_Exit(1); // without exit handlers
}

static void call(void* aLibrary, const char* aEntry)
{
    void* const entry = dlsym(aLibrary, aEntry);
    check(entry != nullptr, aEntry);
    reinterpret_cast<void (*)()>(entry)();
}

static void usePackage(void* aLibrary)
{
    check(!HostPackage::exists("FXP"), "loading alone registers no package");
    call(aLibrary, "CVInitialize_libktvarnex");

    cxArray_tag type = {{1, 1}, false, {}, cxSTRUCT_CLASS};
    type.fields.emplace_back("IsSigned", cxCreateLogicalScalar(true));
    type.fields.emplace_back("WordLength", cxCreateDoubleScalar(32));
    type.fields.emplace_back("FractionLength", cxCreateDoubleScalar(0));
    const cxArrayPtr floor(cxCreateString("FXP_ROUND_FLOOR")), wrap(cxCreateString("FXP_OVERFLOW_WRAP"));
    const cxArrayPtr classifier = callHostMethod(*constructHostObject("FXP.AlgoClassifierBuilder"),
                                                 "createAddAlgoClassifier", {type, *floor, *wrap});
    check(cxGetScalar(*callHostMethod(*classifier, "isEquivalentToBestPrecision")) == 1, "a classifier answers");

    call(aLibrary, "CVTerminate_libktvarnex");
    check(HostPackage::exists("FXP"), "terminating releases nothing");
}

static void leaveHostsPackageAlone(void* aLibrary)
{
    {
        const HostPackage hosts("FXP", [] { return HostPackage::Definition(); });
        call(aLibrary, "CVInitialize_libktvarnex");
    }
    call(aLibrary, "CVInitialize_libktvarnex");
    check(!HostPackage::exists("FXP"), "only the first call counts, and it adds no package beside the host's");
}

static void (*callEverything)(char const*) = nullptr;

static void* loadCaller(char const* aPath)
{
    void* const caller = dlopen(aPath, RTLD_NOW | RTLD_LOCAL);
    check(caller != nullptr, "the caller loads");
    callEverything = reinterpret_cast<void (*)(char const*)>(dlsym(caller, "callEverything"));
    check(callEverything != nullptr, "the caller has its function");
    return caller;
}

/// Uses the library, and unloads it while a thread that has called it lives on.
class Plugin {
public:
    Plugin(char const* aCaller, char const* aLibrary) : fLibrary(aLibrary), fCaller(loadCaller(aCaller))
    {
        callEverything("the main thread");
        std::thread([] { callEverything("a thread that ends early"); }).join();
        fLast = std::thread([this] {
            callEverything("a thread that outlives the library");
            fHasCalled.release();
            fMayEnd.acquire();
        });
        fHasCalled.acquire();
    }
    ~Plugin()
    {
        check(dlclose(fCaller) == 0, "the caller unloads");
        check(dlopen(fLibrary, RTLD_NOW | RTLD_NOLOAD) == nullptr, "no thread keeps the library in memory");
        fMayEnd.release();
        fLast.join();
    }

private:
    char const* const fLibrary;
    void* const fCaller;
    std::binary_semaphore fHasCalled{0}, fMayEnd{0};
    std::thread fLast;
};

static void useRegistries(char const* aLibrary)
{
    const std::vector<TsSetting*> before = tsRegisteredSettings();

    for (const auto use : {usePackage, leaveHostsPackageAlone, usePackage}) {
        void* const library = dlopen(aLibrary, RTLD_NOW | RTLD_LOCAL);
        check(library != nullptr, "the library loads");

        int features = 0, hooks = 0, exported = 0;
        const std::vector<TsSetting*> now = tsRegisteredSettings();
        for (const TsSetting* setting : std::span(now).subspan(before.size())) {
            const bool isFeature = setting->fKind == TsSetting::Kind::Feature;
            ++(isFeature ? features : hooks);
            const std::string pointer = (isFeature ? "TSFEAT_" : "TSTH_") + std::string(setting->fName);
            exported += dlsym(library, pointer.c_str()) != nullptr;
        }
        check(features == 45, "45 switches are registered");
        check(hooks == 7, "7 testing hooks are registered");
        check(exported == 42 + 4, "all but 3 switches and 3 hooks have an exported pointer");

        use(library);

        check(dlclose(library) == 0, "the library unloads");
        check(dlopen(aLibrary, RTLD_NOW | RTLD_NOLOAD) == nullptr, "nothing keeps the library in memory");
        check(tsRegisteredSettings() == before, "its switches and hooks are gone");
        check(!HostPackage::exists("FXP"), "its package is gone");
    }
}

int main(int aCount, char** aArguments)
{
    static std::optional<Plugin> plugin; // destroyed after the exit handler
    std::atexit([] { callEverything("an exit handler that is older than the library"); });
    if (aCount == 2) {
        loadCaller(aArguments[1]);
        return 0;
    }
    useRegistries(aArguments[2]);
    // Each round unloads the plugin of the round before, and the end of the process the last one.
    for (int round = 0; round < 4; ++round) plugin.emplace(aArguments[1], aArguments[2]);
}
