#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/client/utilMessages.h>
#include <ktvarnex/export.h>

/// The package "FXP", through which scripts reach the classes "FXP.AlgoClassifierBuilder" and "FXP.AlgoClassifier".
/// A script gives a data type as a struct with the fields "IsSigned", "WordLength" and either "FractionLength" or
/// "Slope" and "Bias". `ktplatform/hostClasses.h` tells how to call the methods.

extern "C" {

/// The host calls this after loading the library. The first call registers the package, unless the host has one of that
/// name; later calls do nothing.
KTVARNEX_API void CVInitialize_libktvarnex();

/// Releases nothing: the package stays until the library is unloaded.
KTVARNEX_API void CVTerminate_libktvarnex();
}

/// The messages that are thrown when the named field is missing from a data type's struct, or has the wrong class.
namespace TessarilFixedPoint::util {

struct fxpClassifierFractionLength : resource_core::BaseMsgID {
    fxpClassifierFractionLength() : BaseMsgID(ktvarnex::kUtilComponent, "fxpClassifierFractionLength") {}
};

struct fxpClassifierSlope : resource_core::BaseMsgID {
    fxpClassifierSlope() : BaseMsgID(ktvarnex::kUtilComponent, "fxpClassifierSlope") {}
};

struct fxpClassifierBias : resource_core::BaseMsgID {
    fxpClassifierBias() : BaseMsgID(ktvarnex::kUtilComponent, "fxpClassifierBias") {}
};

} // namespace TessarilFixedPoint::util
