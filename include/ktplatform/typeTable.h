#pragma once

#include <ktplatform/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>
#include <map>
#include <memory>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <vector>

/// The environment's table of data types. It knows the built-in ones from the start:
///     0 double, 1 single, 2 int8, 3 uint8, 4 int16, 5 uint16, 6 int32, 7 uint32, 8 boolean
/// A further type is filled in first and then handed over. From that moment on it never changes or moves,
/// so that every thread may read it without a lock:
///
///     auto type = std::make_unique<TSTypeSys::DataType>("sfix16_En4", TSTypeSys::DataTypeKind::FixedPoint);
///     type->fElementSize = 2;
///     type->fProperties = record;
///     int const id = table.registerDataType(std::move(type));

namespace TSTypeSys {
class DataTypeTable;
}

/// How callbacks and clients reach the table.
struct _tsDataTypeAccess_tag {
    TSTypeSys::DataTypeTable* fTable;
};

namespace TSTypeSys {

inline constexpr int kNoDataType = -10;
inline constexpr int kBuiltinDataTypes = 9;

enum class DataTypeKind : std::int32_t { Other = 0, Enumeration = 1, FixedPoint = 5 };

/// The callbacks answer 1 when they have done all elements, else 0.
/// They get the access, the type's identifier, then what they work on.
using ConvertBetween = int (*)(_tsDataTypeAccess_tag*, char const*, int aDestinationId, int aSourceId, int aCount,
                               void const* aSource, void const* aOptions, void* aDestination);
using GreaterThanZero = int (*)(_tsDataTypeAccess_tag*, char const*, int aId, int aCount, void const* aValues,
                                std::uint8_t* aResults);
using GreaterThan = int (*)(_tsDataTypeAccess_tag*, char const*, int aId, int aCount, void const* aFirst,
                            void const* aSecond, void const* aOptions, std::uint8_t* aResults);

class KTPLATFORM_API DataType {
public:
    explicit DataType(std::string aIdentifier, DataTypeKind aKind = DataTypeKind::Other, std::string aOriginPath = {});
    virtual ~DataType();

    virtual int getId() const { return fId; }
    virtual bool getIsValidFixptType() const { return fIsValidFixptType; }
    void setIsValidFixptType(bool aIsValid) { fIsValidFixptType = aIsValid; }
    bool getCanContainNegativeNumbers() const { return fCanContainNegativeNumbers; }
    void setCanContainNegativeNumbers(bool aCan) { fCanContainNegativeNumbers = aCan; }

    std::string const fIdentifier;
    DataTypeKind const fKind;
    std::string const fOriginPath;

    int fElementSize = 0;
    fxpDataTypeProp fProperties{};       ///< of an enumeration: the type that stores it
    alignas(16) char fGroundValue[16]{}; ///< the element that stands for zero
    bool fHasNonZeroBias = false;
    int fContainerId = kNoDataType; ///< the built-in type that holds an element
    ConvertBetween fConvertBetween = nullptr;
    GreaterThanZero fGreaterThanZero = nullptr;
    GreaterThan fGreaterThan = nullptr;

private:
    friend class DataTypeTable;
    int fId = kNoDataType;
    bool fIsValidFixptType = false;
    bool fCanContainNegativeNumbers = false;
};

/// Any thread may call any operation at any time.
class KTPLATFORM_API DataTypeTable {
public:
    DataTypeTable();
    virtual ~DataTypeTable();

    /// The record of a built-in type, the same address in every table; null for any other id.
    static fxpDataTypeProp const* getBuiltinDataTypeProperties(int aId);

    /// `kNoDataType` when nothing has this name.
    int getDataTypeId(std::string_view aIdentifier) const;

    /// The type that an id stands for, behind all aliases; null when the id is not valid.
    DataType const* getDataTypeAliasedThruTo(int aId) const;

    /// Gives the new type's id. A name that is taken keeps its type, and the caller gets that one's id: whoever
    /// looked the name up in vain may have been overtaken. `kNoDataType` when the host's table refuses.
    virtual int registerDataType(std::unique_ptr<DataType> aType);

    /// A second name and id for a type; `kNoDataType` when there is no such type.
    int registerAlias(std::string const& aName, int aId);

    /// Convert one element with the callback of the source's or the destination's type.
    /// False when that type has none, or when it fails.
    bool convertToUsingSrcId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId, void const* aSource,
                             void* aDestination) const;
    bool convertToUsingDstId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId, void const* aSource,
                             void* aDestination) const;

    /// How loudly a changed constant or parameter is reported: 0 not at all, 1 as a warning, 2 as an error.
    virtual int getFixptConstOverflowDiagnostic() const { return 0; }
    virtual int getFixptConstPrecisionLossDiagnostic() const { return 0; }
    virtual int getFixptConstUnderflowDiagnostic() const { return 0; }
    virtual int getParameterOverflowDiagnostic() const { return 1; }
    virtual int getParameterPrecisionLossDiagnostic() const { return 1; }
    virtual int getParameterUnderflowDiagnostic() const { return 1; }

private:
    int add(std::string const& aName, std::shared_ptr<DataType const> aType);

    mutable std::shared_mutex fMutex;
    std::vector<std::shared_ptr<DataType const>> fTypes; ///< by id; an alias shares its type
    std::map<std::string, int, std::less<>> fIds;
};

} // namespace TSTypeSys

/// The id of the type behind all aliases; `kNoDataType` when the id is not valid.
KTPLATFORM_API int DtGetEffectiveAliasedThruDataType(TSTypeSys::DataTypeTable const* aTable, int aId);

/// The name under which a type is registered: "int16", "sfix16_En4", "ufix8_F1p5_B0p25". Types that differ
/// have different names; the override field is no part of the type.
KTPLATFORM_API std::string fxpDataTypeToIdentifierString(fxpDataTypeProp const* aType);

/// Prints the type's name as a line.
KTPLATFORM_API void displayFxpDTP(fxpDataTypeProp const* aType);

namespace FxpDT {

/// How a scaling is written. There is one way: as a fraction length wherever that says everything.
enum scalingRepPrefer { preferFractionLength = 0 };

/// Appends the arguments with which the host language constructs a fixed-point or scaled-double type:
///     "1,16,4"                            signedness, word length, fraction length
///     "1,16,1.5,-4,10"                    signedness, word length, slope adjustment, fixed exponent, bias
///     "1,16,4,'DataType','ScaledDouble'"
KTPLATFORM_API void fxpDataTypeToConstructorString_FixptGuts(std::string& aText, fxpDataTypeProp const& aType,
                                                             scalingRepPrefer aPreference);

} // namespace FxpDT
