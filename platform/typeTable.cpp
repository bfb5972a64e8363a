/*
 * Holds the table of data types, which maps names to ids and ids to shared type objects, and
 * writes type records as text. A new table first registers the built-in types, so that their ids
 * equal their positions in the constant list; later types and aliases take the next free ids.
 * Lookups share the lock, while registration holds it exclusively. The text functions need no
 * table: they spell a record as an identifier or as constructor arguments, the forms that the
 * parsers in typeParsing.cpp read.
 */
#include <ktplatform/typeTable.h>

#include <charconv>
#include <cstdio>
#include <mutex>
#include <utility>

using namespace ktvarnex;

namespace {

// Pairs a type's fixed name with its size in bytes and its record; the table and the naming of
// records both draw on it.
struct NamedType {
    char const* name;
    int elementSize;
    fxpDataTypeProp record;
};

// Fills in what the listed types have in common: exponent 0, slope adjustment 1 and bias 0.
constexpr NamedType named(char const* aName, int aElementSize, fxpModeDataType aMode, bool aIsSigned, int aWordLength,
                          std::uint32_t aExponentBits = 0)
{
    return {aName, aElementSize, {aMode, aIsSigned, aWordLength, aExponentBits, 0, 1.0, 0.0, FXP_DTO_ALLOWED}};
}

/// The built-in types in the order of their ids, followed by half, which has a name but no id.
constexpr NamedType kNamedTypes[] = {
    named("double", 8, FXP_MODE_DOUBLE, true, 64, 11), named("single", 4, FXP_MODE_SINGLE, true, 32, 8),
    named("int8", 1, FXP_MODE_FIXPT, true, 8),         named("uint8", 1, FXP_MODE_FIXPT, false, 8),
    named("int16", 2, FXP_MODE_FIXPT, true, 16),       named("uint16", 2, FXP_MODE_FIXPT, false, 16),
    named("int32", 4, FXP_MODE_FIXPT, true, 32),       named("uint32", 4, FXP_MODE_FIXPT, false, 32),
    named("boolean", 1, FXP_MODE_BOOLEAN, false, 1),   named("half", 2, FXP_MODE_HALF, true, 16, 5),
};

/// Appends a tag and a number. A double gets the fewest digits that identify it.
template <class Number> void append(std::string& aText, char const* aTag, Number aNumber)
{
    char digits[32];
    aText.append(aTag).append(digits, std::to_chars(digits, std::end(digits), aNumber).ptr);
}

// Asks the owner's callback to convert one value and succeeds only if it reports exactly 1. An
// unknown owner, or one without a callback, gives false.
bool convertOne(TSTypeSys::DataType const* aOwner, _tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId,
                void const* aSource, void* aDestination)
{
    return aOwner != nullptr && aOwner->fConvertBetween != nullptr &&
           aOwner->fConvertBetween(aAccess, aOwner->fIdentifier.c_str(), aDestinationId, aSourceId, 1, aSource, nullptr,
                                   aDestination) == 1;
}

} // namespace

namespace TSTypeSys {

DataType::DataType(std::string aIdentifier, DataTypeKind aKind, std::string aOriginPath)
    : fIdentifier(std::move(aIdentifier)), fKind(aKind), fOriginPath(std::move(aOriginPath))
{
}

DataType::~DataType() = default;

DataTypeTable::DataTypeTable()
{
    // The table is still empty and the names differ, so each type gets the id it has in the list.
    for (int id = 0; id < kBuiltinDataTypes; ++id) {
        auto const& [name, elementSize, record] = kNamedTypes[id];
        auto type = std::make_unique<DataType>(name);
        type->fElementSize = elementSize;
        type->fProperties = record;
        type->fContainerId = id;
        type->setCanContainNegativeNumbers(record.isSigned == 1);
        DataTypeTable::registerDataType(std::move(type));
    }
}

DataTypeTable::~DataTypeTable() = default;

// Returns null for an id outside the built-in range. The record is a constant, so the pointer does
// not depend on a table.
fxpDataTypeProp const* DataTypeTable::getBuiltinDataTypeProperties(int aId)
{
    return aId >= 0 && aId < kBuiltinDataTypes ? &kNamedTypes[aId].record : nullptr;
}

int DataTypeTable::getDataTypeId(std::string_view aIdentifier) const
{
    std::shared_lock lock(fMutex);
    auto const entry = fIds.find(aIdentifier);
    return entry == fIds.end() ? kNoDataType : entry->second;
}

// An alias id yields the original object: for an alias of "uint8", the returned type still has fId
// 3. The pointer survives later registrations, since a growing vector moves the shared pointers
// and not the types.
DataType const* DataTypeTable::getDataTypeAliasedThruTo(int aId) const
{
    std::shared_lock lock(fMutex);
    return aId >= 0 && std::size_t(aId) < fTypes.size() ? fTypes[aId].get() : nullptr;
}

// If the name is already taken, the new type is discarded and the id of the existing entry is
// returned.
int DataTypeTable::registerDataType(std::unique_ptr<DataType> aType)
{
    std::unique_lock lock(fMutex);
    // The lock is held from here through add, so the next free slot cannot change in between.
    aType->fId = int(fTypes.size());
    // Taken before the move, because arguments may be evaluated in any order. The string stays in
    // place, as only ownership of the type passes on.
    std::string const& name = aType->fIdentifier;
    return add(name, std::move(aType));
}

int DataTypeTable::registerAlias(std::string const& aName, int aId)
{
    // This lookup takes the lock itself, so it must finish before the exclusive lock is requested;
    // the mutex is not recursive.
    if (getDataTypeAliasedThruTo(aId) == nullptr) return kNoDataType;

    std::unique_lock lock(fMutex);
    return add(aName, fTypes[aId]);
}

/// The caller holds the lock.
int DataTypeTable::add(std::string const& aName, std::shared_ptr<DataType const> aType)
{
    // The first registration of a name wins, even if the new entry refers to another type.
    if (auto const entry = fIds.find(aName); entry != fIds.end()) return entry->second;

    int const id = int(fTypes.size());
    fTypes.push_back(std::move(aType));
    fIds.emplace(aName, id);
    return id;
}

// Uses the callback of the source type and does not fall back on that of the destination.
bool DataTypeTable::convertToUsingSrcId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId,
                                        void const* aSource, void* aDestination) const
{
    return convertOne(getDataTypeAliasedThruTo(aSourceId), aAccess, aDestinationId, aSourceId, aSource, aDestination);
}

// The counterpart that uses the callback of the destination type.
bool DataTypeTable::convertToUsingDstId(_tsDataTypeAccess_tag* aAccess, int aDestinationId, int aSourceId,
                                        void const* aSource, void* aDestination) const
{
    return convertOne(getDataTypeAliasedThruTo(aDestinationId), aAccess, aDestinationId, aSourceId, aSource,
                      aDestination);
}

} // namespace TSTypeSys

std::string fxpDataTypeToIdentifierString(fxpDataTypeProp const* aType)
{
    // The list includes half. The mode is compared separately because the second test ignores it.
    for (auto const& [name, elementSize, record] : kNamedTypes)
        if (aType->mode == record.mode && aType->isEqualIgnoreMode(record)) return name;

    std::string text = aType->isSigned == 1 ? "s" : "u";
    // A signed length of 12 gives "sfix12" in fixed point and "flts12" in another mode.
    text = aType->mode == FXP_MODE_FIXPT ? text + "fix" : "flt" + text;
    append(text, "", aType->wordLength);
    // The prefix alone tells fieldsOf whether the mode is fixed point or scaled double, so modes
    // beyond these are written as numbers.
    if (aType->mode > FXP_MODE_SCALED_DOUBLE || aType->exponentBits != 0) {
        append(text, "_e", std::uint32_t(aType->mode));
        append(text, "e", aType->exponentBits);
    }
    // Default values are left out, and fieldsOf starts from the same defaults. The fields must
    // keep the order in which it reads them.
    if (aType->slopeAdjustmentFactor != 1.0) append(text, "_F", aType->slopeAdjustmentFactor);
    if (aType->fixedExponent != 0) append(text, "_E", aType->fixedExponent);
    if (aType->bias != 0.0) append(text, "_B", aType->bias);

    // The name must be a valid identifier.
    std::erase(text, '+');
    // With slope adjustment 1.5 and exponent -4, a signed 16-bit type becomes "sfix16_F1p5_En4".
    for (char& character : text)
        if (character == '-')
            character = 'n';
        else if (character == '.')
            character = 'p';
    return text;
}

void displayFxpDTP(fxpDataTypeProp const* aType) { std::puts(fxpDataTypeToIdentifierString(aType).c_str()); }

// Appends the arguments without any brackets. A signed 16-bit type with exponent -4 gives
// "1,16,4", or "1,16,1.5,-4,0" if its slope adjustment is 1.5.
void FxpDT::fxpDataTypeToConstructorString_FixptGuts(std::string& aText, fxpDataTypeProp const& aType, scalingRepPrefer)
{
    append(aText, aType.isSigned == 1 ? "1," : "0,", aType.wordLength);
    if (aType.slopeAdjustmentFactor == 1.0 && aType.bias == 0.0) {
        // Widened first, because the negated lowest int would not fit in an int.
        append(aText, ",", -std::int64_t{aType.fixedExponent});
    } else {
        append(aText, ",", aType.slopeAdjustmentFactor);
        append(aText, ",", aType.fixedExponent);
        append(aText, ",", aType.bias);
    }
    if (aType.mode == FXP_MODE_SCALED_DOUBLE) aText += ",'DataType','ScaledDouble'";
}
