/*
 * Defines the switches and testing hooks from one table and registers them. The table is included
 * twice, with other macros each time: first to define each object and its public pointer, then to
 * list the pointers for the registrar.
 */
#include <ktvarnex/tools/featureSwitches.h>

#include "ownNames.h"
#include "tools/hiddenSwitches.h"

// `constinit` makes the compiler reject an object that would need initialization at run time, so
// switches are ready before dynamic initializers run.
#define KT_SWITCH(aName, aDefault, aGroup, aUnit, aDescription)                                                        \
    constinit static TsFeature switch_##aName(#aName, aDescription, aUnit, aGroup, 0, aDefault, nullptr);              \
    TsFeature* const TSFEAT_##aName = &switch_##aName;
#define KT_HOOK(aName, aDefault, aGroup, aUnit, aDescription)                                                          \
    constinit static TsTestingHook hook_##aName(#aName, aDescription, aUnit, aGroup, aDefault, nullptr);               \
    TsTestingHook* const TSTH_##aName = &hook_##aName;
#include "tools/featureTable.h"

static TsSetting* const settings[] = {
#define KT_SWITCH(aName, ...) TSFEAT_##aName,
#define KT_HOOK(aName, ...) TSTH_##aName,
#include "tools/featureTable.h"
};
static const TsRegistrar registrar(settings);
