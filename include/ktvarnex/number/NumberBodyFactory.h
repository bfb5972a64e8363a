#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/NumberBody.h>

/// Creates the `NumberBody` for a data type: fixed point of any word length, real or complex, and real half, single,
/// double and scaled double. For any other type the result is null. The caller owns the body, whose current element
/// is 0; the client must outlive it.
class KTVARNEX_API NumberBodyFactory {
public:
    /// Returns a copy with its own storage and shape.
    static NumberBody* createNumberBody(NumberBody const* aSource);
    /// Returns a view, which shares storage and shape with `aSource`.
    static NumberBody* createNumberBody(NumberBody const* aSource, VARNEX::NumberUtils::CopyIndexOnly);

    /// Returns a row that uses the caller's storage and never frees it. The storage holds `aCount` elements, laid out
    /// as `NumberBody` describes.
    static NumberBody* createNumberBody(void* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
                                        unsigned long aCount, fxpModeRounding aRounding, fxpModeOverflow aOverflow,
                                        bool aIsComplex);
    /// Quantizes real-world values into a new row. A complex body reads 2 × `aCount` values, with real and imaginary
    /// parts interleaved.
    static NumberBody* createNumberBody(double const* aValues, fxpDataTypeProp const& aType,
                                        VarnexClientInterface& aClient, unsigned long aCount, fxpModeRounding aRounding,
                                        fxpModeOverflow aOverflow, bool aIsComplex);
    /// Quantizes separate arrays of real and imaginary parts into a new complex row.
    static NumberBody* createNumberBody(double const* aReal, double const* aImag, fxpDataTypeProp const& aType,
                                        VarnexClientInterface& aClient, unsigned long aCount, fxpModeRounding aRounding,
                                        fxpModeOverflow aOverflow);
};
