#pragma once

#include "fx1/fxp_algo_classifiers/AlgoOperation.h"
#include "fx1/fxp_algo_classifiers/outputModes.h"

#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifier.h>

#include <array>
#include <optional>
#include <string>

namespace FXP {

/// What a builder has recorded.
struct AlgoClassifierBuilderImpl {
    struct Port {
        fxpDataTypeProp type = makeFixedPoint(true, 16);
        std::optional<fxpDataTypeProp> range; ///< a type that holds the values which really arrive
        CastChain casts;

        fxpDataTypeProp const& values() const { return range ? *range : type; }
    };

    std::array<Port, 2> ports;
    CastChain outCasts;
};

/// The constructor brings the algorithm into a canonical form (AlgoClassifierImpl.cpp), on which the two checks work
/// (equivalenceChecks.cpp). In that form the chains hold casts only, and both ports have a range.
class AlgoClassifierImpl final : public AlgoClassifier {
public:
    AlgoClassifierImpl(AlgoOperation const& aOperation, AlgoClassifierBuilderImpl const& aRecord);

    bool checkCAO() override;
    bool checkCBO() override;
    fxpDataTypeProp const& getAlgoInputType(std::size_t aPort) const override { return fPorts.at(aPort).type; }
    fxpDataTypeProp const& getAlgoOutputType() const override { return fOutType; }
    fxpModeOverflow const& getAlgoOutputOvMode() const override { return fOutModes.overflow; }
    std::vector<fxpModeRounding> const& getAlgoOutputRndMode() const override { return fOutModes.roundings; }

    /// Prints the state and returns that text, if the testing hook "AlgoClassifierVerbose" is on.
    std::string print(std::string const& aName) const;

private:
    using Port = AlgoClassifierBuilderImpl::Port;

    // Creation. These return the code of the part that is at fault, or PASS.
    DiagnosticsT findUnsupportedType() const;
    DiagnosticsT normalizeChains();

    void narrowFloatingAccumulator();
    void addImpliedFinalCast();
    void resetOutput();

    fxpDataTypeProp const& accumulator() const { return fOperation.type; }
    double operate(double aFirst, double aSecond) const
    {
        return fOperation.kind == AlgoOperationKind::add ? aFirst + aSecond : aFirst - aSecond;
    }
    /// The type in which the operation really takes place: a double or single operand makes it floating point.
    fxpDataTypeProp effectiveAccumulator() const;
    /// The type that holds every exact result. It exists only if both ranges are fixed point and have the same slope
    /// adjustment.
    std::optional<fxpDataTypeProp> const& idealType();
    bool accumulatorContainsIdeal();
    /// False if the operation takes place in floating point and its rounding can change the output. There must be an
    /// ideal type, and the output modes must be set.
    bool operatesExactly();
    bool containsInputs(fxpDataTypeProp const& aType) const;
    bool hasCasts() const;
    /// Whether there is exactly one output cast, and each port has at most one cast, which goes into the accumulator
    /// with the operation's modes.
    bool isSimpleForm() const;
    /// Whether the predicate holds for the type of a port, of the accumulator or of the output. An algorithm in simple
    /// form or without casts has no other types.
    bool hasType(bool (*aPredicate)(fxpDataTypeProp const&)) const;
    bool hasFloatingInput() const { return isFloating(fPorts[0].type) || isFloating(fPorts[1].type); }
    /// Whether both inputs are floating point, and the accumulator is as wide as each of them.
    bool holdsFloatingInputs() const;
    /// Whether inputs and output have one floating-point type, and the accumulator a wider one.
    bool onlyWidensInternally() const;

    // The checks. A test returns its fail code, or PASS once it has set the output modes.
    bool check(DiagnosticsT& aCode, DiagnosticsT (AlgoClassifierImpl::*aTest)());
    DiagnosticsT passWithAccumulator();
    DiagnosticsT passWithOutputCast();

    DiagnosticsT testCAO();
    bool passesCAOAllFloating();
    bool passesCAOMixed();
    DiagnosticsT testCAOFloatingWithoutCasts();
    DiagnosticsT testCAOGeneral();

    DiagnosticsT testCBO();
    DiagnosticsT testCBOFixedPoint();
    DiagnosticsT testCBOFloatingWithoutCasts();
    DiagnosticsT testCBOAllFloating();
    DiagnosticsT testCBOMixed();

    AlgoOperation fOperation;
    std::array<Port, 2> fPorts;
    CastChain fOutCasts;
    DiagnosticsT fCreationCode;                ///< PASS when the canonical form was reached
    fxpDataTypeProp fOperatingType;            ///< the effective accumulator before any narrowing
    std::optional<fxpDataTypeProp> fIdealType; ///< empty until it is first asked for
    fxpDataTypeProp fOutType;
    OutputModes fOutModes = {FXP_OVERFLOW_WRAP, {}};
};

} // namespace FXP
