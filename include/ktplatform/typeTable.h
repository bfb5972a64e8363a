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

/// The environment's table of data types, which identifies each type by an integer id. The built-in ids are:
///     0 double, 1 single, 2 int8, 3 uint8, 4 int16, 5 uint16, 6 int32, 7 uint32, 8 boolean
/// Any other type is filled in first and then registered. After that it never changes or moves in memory,
/// so every thread may read it without a lock:
///
///     auto type = std::make_unique<TSTypeSys::DataType>("sfix16_En4", ktvarnex::DataTypeKind::FixedPoint);
///     type->fElementSize = 2;
///     type->fProperties = record;
///     int const id = table.registerDataType(std::move(type));

namespace TSTypeSys {
class DataTypeTable;
}

/// The handle through which callbacks and clients reach the table.
struct _tsDataTypeAccess_tag {
    TSTypeSys::DataTypeTable* fTable;
};

namespace ktvarnex {

inline constexpr int kNoDataType = -10;     ///< the id that means "no such type"
inline constexpr int kBuiltinDataTypes = 9; ///< the number of built-in ids

enum class DataTypeKind : std::int32_t { Other = 0, Enumeration = 1, FixedPoint = 5 };

/// The callbacks of a type receive the handle, the type's identifier and the elements. They return 1 when they have
/// processed all elements, otherwise 0.
using ConvertBetween = int (*)(_tsDataTypeAccess_tag*, char const*, int aDestinationId, int aSourceId, int aCount,
                               void const* aSource, void const* aOptions, void* aDestination);
using GreaterThanZero = int (*)(_tsDataTypeAccess_tag*, char const*, int aId, int aCount, void const* aValues,
                                std::uint8_t* aResults);
using GreaterThan = int (*)(_tsDataTypeAccess_tag*, char const*, int aId, int aCount, void const* aFirst,
                            void const* aSecond, void const* aOptions, std::uint8_t* aResults);

} // namespace ktvarnex

namespace TSTypeSys {

/// One entry of the table.
class KTPLATFORM_API DataType {
public:
    explicit DataType(std::string aIdentifier, ktvarnex::DataTypeKind aKind = ktvarnex::DataTypeKind::Other,
                      std::string aOriginPath = {});
    virtual ~DataType();

    virtual int getId() const { return fId; }
    virtual bool getIsValidFixptType() const { return fIsValidFixptType; }
    void setIsValidFixptType(bool aIsValid) { fIsValidFixptType = aIsValid; }
    bool getCanContainNegativeNumbers() const { return fCanContainNegativeNumbers; }
    void setCanContainNegativeNumbers(bool aCan) { fCanContainNegativeNumbers = aCan; }

    std::string const fIdentifier;
    ktvarnex::DataTypeKind const fKind;
    std::string const fOriginPath; ///< the block that registered the type

    int fElementSize = 0;
    fxpDataTypeProp fProperties{};       ///< for an enumeration: its underlying type
    alignas(16) char fGroundValue[16]{}; ///< the element nearest to real-world zero
    bool fHasNonZeroBias = false;
    int fContainerId = ktvarnex::kNoDataType; ///< the built-in type that holds an element
    ktvarnex::ConvertBetween fConvertBetween = nullptr;
    ktvarnex::GreaterThanZero fGreaterThanZero = nullptr;
    ktvarnex::GreaterThan fGreaterThan = nullptr;

private:
    friend class DataTypeTable;
    int fId = ktvarnex::kNoDataType;
    bool fIsValidFixptType = false;
    bool fCanContainNegativeNumbers = false;
};

/// All operations are thread-safe.
class KTPLATFORM_API DataTypeTable {
public:
    DataTypeTable();
    virtual ~DataTypeTable();

    /// Returns the record of a built-in type, which has the same address in every table, or null for any other id.
    static fxpDataTypeProp const* getBuiltinDataTypeProperties(int aId);

    /// Returns `kNoDataType` when no type has this name.
    int getDataTypeId(std::string_view aIdentifier) const;

    /// Returns the type of an id, with aliases resolved, or null when the id is not valid.
    DataType const* getDataTypeAliasedThruTo(int aId) const;

    /// Returns the id of the new type. If the name is taken, it returns the id of the existing type: another thread may
    /// have registered it since the caller looked it up. A derived table may refuse by returning `kNoDataType`.
    virtual int registerDataType(std::unique_ptr<DataType> aType);

    /// Gives a type a second name and returns the id of that name, or `kNoDataType` when `aId` is not valid.
    int registerAlias(std::string const& aName, int aId);

    /// These convert one element with the callback of the source's or the destination's type. They return false when
    /// that type has no callback, or when the callback fails.
    bool convertToUsingSrcId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId, void const* aSource,
                             void* aDestination) const;
    bool convertToUsingDstId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId, void const* aSource,
                             void* aDestination) const;

    /// These return how a constant or parameter that changes in a cast is reported: 0 not at all, 1 as a warning, 2 as
    /// an error.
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

/// Returns the name under which a type is registered: "int16", "sfix16_En4", "ufix8_F1p5_B0p25". Different types have
/// different names; `dtoMode` doesn't count as a difference.
KTPLATFORM_API std::string fxpDataTypeToIdentifierString(fxpDataTypeProp const* aType);

/// Prints that name as one line of the standard output.
KTPLATFORM_API void displayFxpDTP(fxpDataTypeProp const* aType);

namespace FxpDT {

/// How a scaling is written. The only choice writes a binary-point scaling as a fraction length.
enum scalingRepPrefer { preferFractionLength = 0 };

/// Appends the arguments with which the host language constructs a fixed-point or scaled-double type:
///     "1,16,4"                            signedness, word length, fraction length
///     "1,16,1.5,-4,10"                    signedness, word length, slope adjustment, fixed exponent, bias
///     "1,16,4,'DataType','ScaledDouble'"
KTPLATFORM_API void fxpDataTypeToConstructorString_FixptGuts(std::string& aText, fxpDataTypeProp const& aType,
                                                             scalingRepPrefer aPreference);

} // namespace FxpDT
