#pragma once

/// Calls the library in every way that the install test knows, and some more. Ends the process if a result is wrong;
/// `aWhen` tells at which time.
extern "C" void callEverything(char const* aWhen);

/// Converts a value between two slopes. Unlike `callEverything`, several threads may do this at the same time.
bool convertsBetweenSlopes();
