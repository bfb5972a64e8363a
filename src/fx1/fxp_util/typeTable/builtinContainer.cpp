#include "fx1/fxp_util/typeTable/builtinContainer.h"

#include "ownNames.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/type_basic/dataType.h>

int fxpDataTypeToBuiltinId(fxpDataTypeProp const* aType)
{
    if (isDoubleOrScaledDouble(*aType)) return 0;
    if (isSingleMode(*aType)) return 1;
    if (aType->mode > FXP_MODE_BOOLEAN || aType->wordLength > 32) return kNoDataType;
    return (aType->wordLength <= 8 ? 2 : aType->wordLength <= 16 ? 4 : 6) + !isSigned(*aType);
}
