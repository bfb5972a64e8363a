/*
 * Publishes two classes to host scripts: a builder that records the casts and reinterpretations
 * around a sum or difference, and the classifier it creates from them. Each method is a table
 * entry that joins a name and argument types to a function on an untyped object pointer. The
 * adapters recorder, creator and getter build these entries, cast the pointer back and turn script
 * arguments into C++ values. A creator wraps its classifier in a new script object, whose getters
 * then read from it. CVInitialize_libktvarnex hands the tables to the host at most once.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/hostPackage.h>

#include "fx1/fxp_algo_classifiers/classifierStruct.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktplatform/hostClasses.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifierBuilder.h>

#include <atomic>

namespace FXP {
namespace {

constexpr char kPackage[] = "FXP";
constexpr char kBuilderClass[] = "FXP.AlgoClassifierBuilder", kClassifierClass[] = "FXP.AlgoClassifier";
constexpr char kRounding[] = "FXPRoundingMode", kOverflow[] = "FXPOverflowMode";

using Arguments = HostMethod::Arguments;
using Builder = AlgoClassifierBuilder const&;

/// The object of a classifier instance. It is null when a script has called the class's own constructor.
using ClassifierHandle = std::unique_ptr<AlgoClassifier>;

int portOf(cxArray_tag const& aArgument)
{
    // The test runs on the double, before the conversion to int, so 0.5 is refused and not cut
    // down to port 0. A NaN differs from both numbers and throws, too.
    const double port = cxGetScalar(aArgument);
    if (port != 0.0 && port != 1.0)
        throw foundation::core::except::Exception(resource_core::BaseMsgID(kUtilComponent, "fxpClassifierPort"));
    return int(port);
}

fxpDataTypeProp typeOf(cxArray_tag const& aArgument) { return classifierStructToDataType(&aArgument); }
fxpModeRounding roundingOf(cxArray_tag const& aArgument) { return fxpModeRounding(cxGetScalar(aArgument)); }
fxpModeOverflow overflowOf(cxArray_tag const& aArgument) { return fxpModeOverflow(cxGetScalar(aArgument)); }

/// A method of the builder that records a step and has no result.
HostMethod recorder(char const* aName, std::vector<std::string> aTypes, void (*aRecord)(Builder, Arguments))
{
    return {aName, "void", std::move(aTypes), 0, [aRecord](void* aObject, Arguments aArguments) {
                // The pointer must be an AlgoClassifierBuilder, as made by the factory in
                // definePackage. The steps are recorded through a const reference, so the
                // builder's recording methods have to be const.
                aRecord(*static_cast<AlgoClassifierBuilder*>(aObject), aArguments);
                return cxArrayPtr();
            }};
}

/// A method of the builder that returns a new classifier instance.
HostMethod creator(char const* aName, decltype(&AlgoClassifierBuilder::createAddAlgoClassifier) aCreate)
{
    return {aName, "any", {"any", kRounding, kOverflow}, 0, [aCreate](void* aObject, Arguments aArguments) {
                Builder builder = *static_cast<AlgoClassifierBuilder*>(aObject);
                // The script object owns a handle and not the classifier itself. The class's own
                // constructor makes the same handle type, so the methods can cast the object
                // pointer in one way for both origins.
                auto handle = std::make_shared<ClassifierHandle>(
                    (builder.*aCreate)(typeOf(aArguments[0]), roundingOf(aArguments[1]), overflowOf(aArguments[2])));
                return ownCreated(omCreateKOBJScalar(kClassifierClass, std::move(handle)));
            }};
}

/// A method of the classifier that has no result when the instance holds no classifier.
HostMethod getter(char const* aName, std::vector<std::string> aTypes,
                  cxArrayPtr (*aGet)(AlgoClassifier const&, Arguments))
{
    return {aName, "any", std::move(aTypes), HostMethod::kSealed, [aGet](void* aObject, Arguments aArguments) {
                // The null test comes before the call, so the functions given to getter can take a
                // plain reference and need no test of their own.
                ClassifierHandle const& classifier = *static_cast<ClassifierHandle*>(aObject);
                return classifier == nullptr ? nullptr : aGet(*classifier, aArguments);
            }};
}

cxArrayPtr isEquivalentToBestPrecision(void* aObject, Arguments)
{
    // This doesn't use getter because it must return a logical in every case: an empty handle
    // gives false, where a getter would give no result.
    ClassifierHandle const& classifier = *static_cast<ClassifierHandle*>(aObject);
    return ownCreated(cxCreateLogicalScalar(classifier != nullptr && classifier->checkCAO()));
}

cxArrayPtr outputRoundings(AlgoClassifier const& aClassifier, Arguments)
{
    std::vector<fxpModeRounding> const& modes = aClassifier.getAlgoOutputRndMode();
    const std::size_t count = modes.size();
    // An empty list gives no result, not an empty cell array.
    if (count == 0) return nullptr;
    cxArrayPtr cells = ownCreated(cxCreateCellArray(1, &count));
    // Each enumerator leaves its smart pointer through release(), because the cell array takes
    // over its ownership.
    for (std::size_t index = 0; index < count; ++index)
        cxSetCell(cells.get(), index, createHostEnumerator(kRounding, modes[index]).release());
    return cells;
}

std::vector<HostMethod> builderMethods()
{
    // The lambdas read their arguments by position and don't check the count, so each type list
    // must match its lambda. The list of addInputCast has four entries for aIn[0] to aIn[3].
    return {
        recorder("addInputCast", {"int32 scalar", "any", kRounding, kOverflow},
                 [](Builder aBuilder, Arguments aIn) {
                     aBuilder.addInputCast(portOf(aIn[0]), typeOf(aIn[1]), roundingOf(aIn[2]), overflowOf(aIn[3]));
                 }),
        recorder("addInputReinterp", {"int32 scalar", "any"},
                 [](Builder aBuilder, Arguments aIn) { aBuilder.addInputReinterp(portOf(aIn[0]), typeOf(aIn[1])); }),
        recorder("setInputType", {"int32 scalar", "any"},
                 [](Builder aBuilder, Arguments aIn) {
                     // Scripts can't supply the third parameter, so it is passed as unset.
                     aBuilder.setInputType(portOf(aIn[0]), typeOf(aIn[1]), boost::none);
                 }),
        recorder("addOutputCast", {"any", kRounding, kOverflow},
                 [](Builder aBuilder, Arguments aIn) {
                     aBuilder.addOutputCast(typeOf(aIn[0]), roundingOf(aIn[1]), overflowOf(aIn[2]));
                 }),
        recorder("addOutputReinterp", {"any"},
                 [](Builder aBuilder, Arguments aIn) { aBuilder.addOutputReinterp(typeOf(aIn[0])); }),
        creator("createAddAlgoClassifier", &AlgoClassifierBuilder::createAddAlgoClassifier),
        creator("createMinusAlgoClassifier", &AlgoClassifierBuilder::createMinusAlgoClassifier),
    };
}

std::vector<HostMethod> classifierMethods()
{
    return {
        {"isEquivalentToBestPrecision", "logical scalar", {}, HostMethod::kSealed, isEquivalentToBestPrecision},
        getter("getAlgoInputType", {"uint64 scalar"},
               [](AlgoClassifier const& aClassifier, Arguments aIn) {
                   return dataTypeToClassifierStruct(aClassifier.getAlgoInputType(portOf(aIn[0])));
               }),
        getter("getAlgoOutputType", {},
               [](AlgoClassifier const& aClassifier, Arguments) {
                   return dataTypeToClassifierStruct(aClassifier.getAlgoOutputType());
               }),
        getter("getAlgoOutputOvMode", {},
               [](AlgoClassifier const& aClassifier, Arguments) {
                   return createHostEnumerator(kOverflow, aClassifier.getAlgoOutputOvMode());
               }),
        getter("getAlgoOutputRndMode", {}, outputRoundings),
    };
}

HostPackage::Definition definePackage()
{
    // The factories run when a script calls a constructor itself. That gives a usable builder, but
    // only an empty handle for the classifier.
    return {{{kRounding,
              {"FXP_ROUND_ZERO", "FXP_ROUND_NEAR", "FXP_ROUND_CEIL", "FXP_ROUND_FLOOR", "FXP_ROUND_SIMPLEST",
               "FXP_ROUND_NEAR_CV", "FXP_ROUND_CONVERGENT"}},
             {kOverflow, {"FXP_OVERFLOW_WRAP", "FXP_OVERFLOW_SATURATE"}}},
            {{kBuilderClass, [] { return std::make_shared<AlgoClassifierBuilder>(); }, builderMethods()},
             {kClassifierClass, [] { return std::make_shared<ClassifierHandle>(); }, classifierMethods()}}};
}

} // namespace
} // namespace FXP

void CVInitialize_libktvarnex()
{
    static std::atomic_flag wasCalled;
    // The flag is set by the first call, even if that call finds an existing package and registers
    // nothing. Later calls therefore return at once.
    if (wasCalled.test_and_set() || HostPackage::exists(FXP::kPackage)) return;
    // The package is static so that it outlives this function.
    static const HostPackage package(FXP::kPackage, FXP::definePackage);
}

void CVTerminate_libktvarnex() {}
