#pragma once

/// Inside the library and its tests, the names of our own namespace need no prefix. No public header includes this.
namespace ktvarnex {
}
using namespace ktvarnex;
