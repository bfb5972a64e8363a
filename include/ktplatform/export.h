#pragma once

/// Marks what crosses the border of the environment's layer. Its classes need it even though the layer is
/// built with everything visible: a library that includes their headers may hide its own symbols.
#define KTPLATFORM_API __attribute__((visibility("default")))
