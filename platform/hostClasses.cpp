/*
 * Keeps a process-wide registry of host packages and runs methods on host objects through it.
 * Packages enter the registry when constructed and leave it when destroyed; a package's definition
 * is built at the first class lookup that matches its name. A method call looks up the class, then
 * the method, then checks and converts each argument before it calls. A failed lookup or check
 * throws an exception with the message id "Calvane:class".
 */
#include <ktplatform/hostClasses.h>

#include <ktplatform/exception.h>
#include <ktplatform/unicode.h>

#include <algorithm>
#include <cmath>
#include <mutex>

namespace ktvarnex {

// Guards the list of packages and also the definitions that findClass fills in.
static std::mutex gMutex;
// The registry does not own the packages; each destructor takes out its own pointer.
static std::vector<HostPackage*> gPackages;

template <class... Arguments> [[noreturn]] static void refuse(char const* aId, Arguments const&... aArguments)
{
    throw foundation::core::except::Exception(resource_core::BaseMsgID("Calvane:class", aId, aArguments...));
}

template <class Entry> static Entry const* findNamed(std::vector<Entry> const& aEntries, std::string const& aName)
{
    const auto entry = std::ranges::find(aEntries, aName, &Entry::name);
    return entry == aEntries.end() ? nullptr : &*entry;
}

HostPackage::HostPackage(std::string aName, std::function<Definition()> aDefine)
    : fName(std::move(aName)), fDefine(std::move(aDefine))
{
    const std::lock_guard lock(gMutex);
    gPackages.push_back(this);
}

HostPackage::~HostPackage()
{
    const std::lock_guard lock(gMutex);
    std::erase(gPackages, this);
}

bool HostPackage::exists(std::string const& aName)
{
    const std::lock_guard lock(gMutex);
    return std::ranges::find(gPackages, aName, &HostPackage::fName) != gPackages.end();
}

// The result refers into the package's definition, so it must not be used after the package is
// destroyed.
HostClass const& HostPackage::findClass(std::string const& aName)
{
    const std::lock_guard lock(gMutex);
    for (HostPackage* const package : gPackages) {
        // The dot keeps package "a" from claiming "ab.C", whose lookup would otherwise build the
        // wrong definition.
        if (!aName.starts_with(package->fName + ".")) continue;
        std::optional<Definition>& definition = package->fDefinition;
        // This runs with gMutex held, so a definition must not call exists, findClass or
        // findEnumeration, nor construct a package. If it throws, the definition stays empty and
        // the next lookup tries again.
        if (!definition) definition = package->fDefine();
        if (HostClass const* const found = findNamed(definition->classes, aName)) return *found;
    }
    refuse("UndefinedClass", aName);
}

// Unlike findClass, this builds no definition and passes over packages that have none yet.
HostEnumeration const& HostPackage::findEnumeration(std::string const& aName)
{
    const std::lock_guard lock(gMutex);
    for (HostPackage const* const package : gPackages) {
        std::optional<Definition> const& definition = package->fDefinition;
        if (!definition) continue;
        if (HostEnumeration const* const found = findNamed(definition->enumerations, aName)) return *found;
    }
    refuse("UndefinedType", aName);
}

/// Whether the array is one real integer from `aLowest` up to, but not including, `aEnd`.
static bool isIntegerIn(cxArray_tag const& aArray, double aLowest, double aEnd)
{
    const double value = cxGetScalar(aArray);
    // NaN is not equal to its own truncation, and an infinity fails one of the bounds.
    return cxIsNumeric(aArray) && cxIsScalar(aArray) && !aArray.isComplex && value == std::trunc(value) &&
           value >= aLowest && value < aEnd;
}

/// Tells whether the argument is of the type, and replaces an enumerator's name by its number.
static bool convert(cxArray_tag& aArgument, std::string const& aType)
{
    if (aType == "any") return true;
    if (aType == "int32 scalar") return isIntegerIn(aArgument, -0x1p31, 0x1p31);
    // The upper bound is exclusive because a double can hold 2^64 but not 2^64 - 1.
    if (aType == "uint64 scalar") return isIntegerIn(aArgument, 0.0, 0x1p64);

    std::vector<std::string> const& names = HostPackage::findEnumeration(aType).enumerators;
    const auto name = std::ranges::find(names, scl::string::cvt_ustring_string(aArgument.text));
    if (aArgument.classId != cxCHAR_CLASS || name == names.end()) return false;
    // The position in the list is the number: with the enumerators "Up" and "Down", "Down" becomes
    // 1.
    aArgument = {{1, 1}, false, {double(name - names.begin())}};
    return true;
}

cxArrayPtr constructHostObject(std::string const& aClassName)
{
    return ownCreated(omCreateKOBJScalar(aClassName, HostPackage::findClass(aClassName).construct()));
}

// The arguments are taken by value because convert overwrites enumerator names with numbers.
cxArrayPtr callHostMethod(cxArray_tag const& aInstance, std::string const& aMethodName,
                          std::vector<cxArray_tag> aArguments)
{
    if (aInstance.classId != cxOBJECT_CLASS || cxIsEmpty(aInstance) || aInstance.object == nullptr)
        refuse("InvalidInstance", aMethodName);
    HostMethod const* const method = findNamed(HostPackage::findClass(aInstance.className).methods, aMethodName);
    if (method == nullptr) refuse("UndefinedMethod", aInstance.className, aMethodName);
    if (aArguments.size() != method->argumentTypes.size()) refuse("WrongArgumentCount", aMethodName);
    // The error message counts arguments from 1.
    for (std::size_t index = 0; index < aArguments.size(); ++index)
        if (!convert(aArguments[index], method->argumentTypes[index]))
            refuse("WrongArgumentType", aMethodName, std::int64_t(index + 1), method->argumentTypes[index]);
    // No lock is held here, so a method may look up classes itself.
    return method->call(aInstance.object.get(), aArguments);
}

// Reverses the step in convert: the value is an index into the same list of names.
cxArrayPtr createHostEnumerator(std::string const& aEnumerationName, std::uint32_t aValue)
{
    std::vector<std::string> const& names = HostPackage::findEnumeration(aEnumerationName).enumerators;
    if (aValue >= names.size()) refuse("UndefinedEnumerator", aEnumerationName, std::int64_t{aValue});
    return ownCreated(cxCreateString(names[aValue].c_str()));
}

} // namespace ktvarnex
