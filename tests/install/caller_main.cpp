/*
 * Keeps the registered checks by name, runs them in name order and exits with 0 only if there is
 * at least one and none fails.
 */
#include "checks.h"

#include <cstdio>
#include <map>
#include <string>

// Check objects in other files register before main, in no fixed order between files. The local
// static is built at first use, so it exists for whichever comes first. A repeated name replaces
// the earlier check.
static std::map<std::string, bool (*)()>& checks()
{
    static std::map<std::string, bool (*)()> all;
    return all;
}

Check::Check(char const* aName, bool (*aPasses)()) { checks()[aName] = aPasses; }

int main()
{
    int failures = 0;
    for (auto const& [name, passes] : checks()) {
        const bool passed = passes();
        std::printf("%s: %s\n", name.c_str(), passed ? "ok" : "FAILED");
        failures += !passed;
    }
    return checks().empty() || failures != 0;
}
