#pragma once

/// The whole exported interface of the library.

#include "type_basic/dataType.h"
#include "type_basic/fxpDataTypeProp.h"
#include "type_basic/modes.h"
