#pragma once

/// Names and files that a caller's project may well have too: none of them collides with the library's.
#define CALLER_EXPORT
