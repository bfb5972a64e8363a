#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/NumberBody.h>

/// Makes the body that serves a data type: fixed point of any word length, real or complex, and real half, single,
/// double and scaled double. For any other type the result is null. The caller owns the body, whose current element
/// is 0; the client must outlive it.
class KTVARNEX_API NumberBodyFactory {
public:
    /// A copy with its own storage and shape.
    static NumberBody* createNumberBody(NumberBody const* aSource);
    /// A view.
    static NumberBody* createNumberBody(NumberBody const* aSource, VARNEX::NumberUtils::CopyIndexOnly);

    /// One row in the caller's storage, which holds `aCount` elements in the form that `NumberBody` describes.
    static NumberBody* createNumberBody(void* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
                                        unsigned long aCount, fxpModeRounding aRounding, fxpModeOverflow aOverflow,
                                        bool aIsComplex);
    /// One row from real-world values; a complex body takes real and imaginary parts in turn.
    static NumberBody* createNumberBody(double const* aValues, fxpDataTypeProp const& aType,
                                        VarnexClientInterface& aClient, unsigned long aCount, fxpModeRounding aRounding,
                                        fxpModeOverflow aOverflow, bool aIsComplex);
    /// One complex row from separate parts.
    static NumberBody* createNumberBody(double const* aReal, double const* aImag, fxpDataTypeProp const& aType,
                                        VarnexClientInterface& aClient, unsigned long aCount, fxpModeRounding aRounding,
                                        fxpModeOverflow aOverflow);
};
