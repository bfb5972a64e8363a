#pragma once

#include <ktplatform/export.h>
#include <ktplatform/hostArray.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

/// The host's class system: packages of classes and enumerations, which scripts reach by name.
///
///     const cxArrayPtr builder = constructHostObject("FXP.AlgoClassifierBuilder");
///     callHostMethod(*builder, "addOutputReinterp", {type});
///
/// An unknown name, or a call that doesn't match its method's signature, throws an `IException`.
namespace ktvarnex {

/// A script writes and reads a value as the text of its enumerator. The values count from 0.
struct HostEnumeration {
    std::string name;
    std::vector<std::string> enumerators;
};

/// An argument's type is "any", "int32 scalar", "uint64 scalar" or the name of an enumeration. For an integer type a
/// script may pass any real numeric scalar whose value that type holds. The result's type only informs the script.
struct HostMethod {
    static constexpr std::uint32_t kSealed = 4;
    using Arguments = std::span<cxArray_tag const>;

    std::string name;
    std::string resultType;
    std::vector<std::string> argumentTypes; ///< after the instance
    std::uint32_t attributes;
    /// Receives the instance's object and checked arguments; an enumerator arrives as its number. Returns null for no
    /// result.
    std::function<cxArrayPtr(void* aObject, Arguments)> call;
};

struct HostClass {
    std::string name; ///< with its package: "FXP.AlgoClassifier"
    std::function<std::shared_ptr<void>()> construct;
    std::vector<HostMethod> methods;
};

/// Lists a package in the registry for as long as it lives. Instances of its classes hold code of the library that
/// defined them, so they must be destroyed before that library is unloaded.
class KTPLATFORM_API HostPackage {
public:
    struct Definition {
        std::vector<HostEnumeration> enumerations;
        std::vector<HostClass> classes;
    };

    /// `aDefine` runs once, when a class of the package is first needed. It must not call the registry.
    HostPackage(std::string aName, std::function<Definition()> aDefine);
    ~HostPackage();
    HostPackage(HostPackage const&) = delete;
    HostPackage& operator=(HostPackage const&) = delete;

    static bool exists(std::string const& aName);
    static HostClass const& findClass(std::string const& aName);
    /// Searches the packages that have been defined; where two have the name, the one registered first counts.
    static HostEnumeration const& findEnumeration(std::string const& aName);

private:
    const std::string fName;
    const std::function<Definition()> fDefine;
    std::optional<Definition> fDefinition;
};

KTPLATFORM_API cxArrayPtr constructHostObject(std::string const& aClassName);

/// Returns null when the method has no result.
KTPLATFORM_API cxArrayPtr callHostMethod(cxArray_tag const& aInstance, std::string const& aMethodName,
                                         std::vector<cxArray_tag> aArguments = {});

/// A value of an enumeration as a script sees it.
KTPLATFORM_API cxArrayPtr createHostEnumerator(std::string const& aEnumerationName, std::uint32_t aValue);

} // namespace ktvarnex
