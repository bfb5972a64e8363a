/*
 * Converts an array between types that a block's own type table knows, and checks that the
 * caller's names can stand beside the library's. The client leads from the block to the table, the
 * type is registered there under an id, and the conversion uses the properties looked up by that
 * id.
 */
#include "checks.h"
#include "util/exactMath.h"

#include <ktvarnex/ktvarnex.h>

#include <array>
#include <cstdint>

/// The client of a block in a model that has a type table.
class BlockClient : public fxpClientProp {
public:
    explicit BlockClient(_tsDataTypeAccess_tag& aAccess) : fAccess(&aAccess) {}

    // The copy points to the same access object. Neither copy owns it, so it must outlive them
    // all.
    BlockClient* clone() const override { return new BlockClient(*this); }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return fAccess; }

private:
    _tsDataTypeAccess_tag* fAccess;
};

static fxpArrayProp_tag describe(fxpDataTypeProp const* aType, std::uint64_t aCount)
{
    // The description starts as that of a scalar, so the element count is set afterwards.
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, aType, aType);
    array.numElements = aCount;
    return array;
}

static const Check arrays("arrays", [] {
    // The table and its access are declared before the block, so they are destroyed after it and
    // the client's pointer stays valid.
    TSTypeSys::DataTypeTable table;
    _tsDataTypeAccess_tag access{&table};
    fxpBlockProperties block;
    block.setFxpClientProp(new BlockClient(access));

    const fxpDataTypeProp type = ktvarnex::makeFixedPoint(true, 16, -8);
    int id = 0;
    if (fxpDataTypeRegister(&block, &id, &type) != nullptr || id != table.getDataTypeId("sfix16_En8")) return false;

    const std::array values = {1.5, -0.25, 300.0};
    std::array<std::int16_t, 3> stored = {};
    const fxpArrayProp_tag in = describe(&ktvarnex::kDoubleType, 3);
    const fxpArrayProp_tag out = describe(fxpGetDataTypeProperties(&block, id), 3);
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    // With 8 fraction bits, 1.5 is stored as 384 and -0.25 as -64. 300 would be 76800, so it
    // saturates to 32767 and is the one saturation logged.
    return fxpConvert(&block, stored.data(), &out, values.data(), &in, &choices) == nullptr &&
           stored == std::array<std::int16_t, 3>{384, -64, 32767} &&
           block.getFxpClientProp()->getFxpLogs()->saturations == 1;
});

static const Check ownNames("names of the caller's own", [] { return isSigned(Integer{1}) && Int128{}.low == 0; });
