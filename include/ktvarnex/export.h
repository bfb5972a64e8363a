#pragma once

/// What callers outside the library may use; everything else stays hidden.
#define KTVARNEX_API __attribute__((visibility("default")))
