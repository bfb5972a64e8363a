#pragma once

/// Marks what libktplatform exports. That library is built with all symbols visible, but its classes still need the
/// mark: a library that includes their headers may be built with hidden visibility.
#define KTPLATFORM_API __attribute__((visibility("default")))
