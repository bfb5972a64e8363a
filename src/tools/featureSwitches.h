#pragma once

#include "export.h"
#include "platform/feature.h"

/// The library's only configuration: a pointer `TSFEAT_<name>` for each feature switch and `TSTH_<name>` for
/// each testing hook of `featureTable.h`. Read the value where it is needed and never keep a copy.

#define KT_SWITCH(aReach, aName, ...) extern aReach TsFeature* const TSFEAT_##aName;
#define KT_HOOK(aReach, aName, ...) extern aReach TsTestingHook* const TSTH_##aName;
#include "tools/featureTable.h"
