#include "ktvarnex.h"
