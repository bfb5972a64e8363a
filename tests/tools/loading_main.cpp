// Loads the finished library twice, as a program that was built without it, and looks for its switches and hooks
// in the registry. The argument is the library's path.

#include "ownNames.h"

#include <ktplatform/feature.h>

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <span>
#include <string>
#include <vector>

static void check(bool aCondition, const char* aText)
{
    if (aCondition) return;
    std::fprintf(stderr, "wrong: %s\n", aText);
    std::exit(1);
}

int main(int, char** aArguments)
{
    const std::vector<TsSetting*> before = tsRegisteredSettings();

    for (int round = 1; round <= 2; ++round) {
        void* const library = dlopen(aArguments[1], RTLD_NOW | RTLD_LOCAL);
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

        check(dlclose(library) == 0, "the library unloads");
        check(dlopen(aArguments[1], RTLD_NOW | RTLD_NOLOAD) == nullptr, "nothing keeps the library in memory");
        check(tsRegisteredSettings() == before, "its switches and hooks are gone");
    }
}
