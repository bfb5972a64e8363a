#pragma once

#include "mpr/exact/Integer.h"
#include "mpr/exact/arithmetic.h"

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <optional>

/// Casts between fixed-point types of any scaling and word length, for clients that stop them with an exception.
///
/// The constructors choose types and constants and raise no event. Applying a cast changes nothing in it, so threads
/// may share it. For each value, every quantized constant is reported to the client, and then at most one overflow,
/// after the result is stored. The client must outlive the cast.
///
/// `CastPlan` computes the same casts on fat values, for blocks, and returns diagnostics. A mend here is needed there,
/// too.

/// One step of a cast. It multiplies the stored integer by the net slope and rounds, adds the net bias, which is
/// rounded on its own, and wraps or saturates the sum.
class FixedPointCastStep {
public:
    FixedPointCastStep(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                       fxpModeRounding aRounding, fxpModeOverflow aOverflow);

    /// Reports the constants, but leaves it to the caller to raise `aEvent`, which is set if the result overflows.
    /// `Int` is `Integer`, or `Int128` where `fitsMachineIntegers` says so. Without `aIsLimited`, a sum with a net bias
    /// may lie outside the output type.
    template <class Int> Int apply(Int const& aStored, mpr::Event& aEvent, bool aIsLimited = true) const;

    /// Whether `Int128` holds all intermediate results, for every value of the input type.
    bool fitsMachineIntegers() const;

private:
    /// A net slope or net bias with its quantized stored integer.
    struct Constant {
        double ideal;
        mpr::Fitted<Integer> stored;
        std::size_t chunks; ///< how many 64-bit words `reportNetScalingDiagnostic` may read
    };

    void setBias(double aBias);
    void report(Constant const& aConstant, bool aIsSlope) const;
    mpr::Fitted<Int128> timesNetSlope(Int128 aStored) const;
    mpr::Fitted<Integer> timesNetSlope(Integer const& aStored) const;

    VarnexClientInterface* fClient;
    fxpDataTypeProp fOutType;     ///< without slope adjustment and bias
    fxpDataTypeProp fProductType; ///< of the input times `fFactor`
    fxpDataTypeProp fSumType;     ///< long enough for every sum with the net bias; the output type if there is none
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    Integer fFactor = 1;
    std::optional<Integer> fDenominator; ///< where the net slope is applied as a fraction
    std::optional<Constant> fSlope, fBias;
    Integer fAddend;
};

/// The whole cast, in one step or two as `selectCastIntermediateDataType` decides. Between equal types it copies.
class FixedPointCast {
public:
    FixedPointCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                   fxpModeRounding aRounding, fxpModeOverflow aOverflow);

    /// Casts an element in its container (see `container.h`). The two may overlap.
    void apply(void* aOut, void const* aIn) const;

private:
    template <class Int, class Store> void run(Int const& aStored, Store const& aStore) const;

    VarnexClientInterface* fClient;
    fxpDataTypeProp fOutType, fInType;
    std::optional<FixedPointCastStep> fFirst; ///< into the intermediate type, if there is one
    std::optional<FixedPointCastStep> fLast;  ///< none between equal types
    bool fUsesMachineIntegers;
};

/// Builds a `FixedPointCastStep` and applies it to a single value.
void castStoredViaNetSlope(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow);
