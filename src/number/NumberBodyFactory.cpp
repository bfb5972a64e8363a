/*
 * Creates number bodies on the heap, picks the fixed-point or the floating class by the data type,
 * and hands them to the caller as raw pointers. The overloads that take doubles build on the one
 * that takes storage: they create a body without storage and let `setValue` convert the values.
 * Where that overload has no class for a type, they return null too.
 */
#include <ktvarnex/number/NumberBodyFactory.h>

#include "number/FixedPointNumber.h"
#include "number/FloatingPointNumber.h"
#include "ownNames.h"

#include <memory>
#include <vector>

using VARNEX::NumberUtils::CopyIndexOnly;

NumberBody* NumberBodyFactory::createNumberBody(NumberBody const* aSource)
{
    // The unique pointer deletes the view if `detach` throws.
    std::unique_ptr<NumberBody> body(createNumberBody(aSource, CopyIndexOnly()));
    body->detach();
    return body.release();
}

NumberBody* NumberBodyFactory::createNumberBody(NumberBody const* aSource, CopyIndexOnly aView)
{
    if (isFixedPoint(aSource->getDataType())) return new FixedPointNumber(*aSource, aView);
    return new FloatingPointNumber(*aSource, aView);
}

// Returns null for a complex floating type, and for a type that is neither fixed-point nor
// floating.
NumberBody* NumberBodyFactory::createNumberBody(void* aData, fxpDataTypeProp const& aType,
                                                VarnexClientInterface& aClient, unsigned long aCount,
                                                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aIsComplex)
{
    NumberBody* body = nullptr;
    if (isFixedPoint(aType))
        body = new FixedPointNumber(aCount, aType, aClient, aRounding, aOverflow, aIsComplex);
    else if (isFloating(aType) && !aIsComplex)
        body = new FloatingPointNumber(aCount, aType, aClient, aRounding, aOverflow, false);
    if (body != nullptr) body->setSIArray(aData);
    return body;
}

NumberBody* NumberBodyFactory::createNumberBody(double const* aValues, fxpDataTypeProp const& aType,
                                                VarnexClientInterface& aClient, unsigned long aCount,
                                                fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aIsComplex)
{
    // A plain `nullptr` would fit both `void*` and `double const*`. The typed constant selects the
    // overload above.
    void* const noStorage = nullptr;
    std::unique_ptr<NumberBody> body(
        createNumberBody(noStorage, aType, aClient, aCount, aRounding, aOverflow, aIsComplex));
    if (!body) return nullptr;
    // `setValue` takes its count from the body, so the count is set first.
    body->setNumberOfElements(aCount);
    body->setValue(aValues);
    return body.release();
}

NumberBody* NumberBodyFactory::createNumberBody(double const* aReal, double const* aImag, fxpDataTypeProp const& aType,
                                                VarnexClientInterface& aClient, unsigned long aCount,
                                                fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    std::vector<double> parts;
    parts.reserve(2 * aCount);
    // Interleaves the parts as `setValue` reads them: reals 1, 2 and imaginaries 3, 4 become 1, 3,
    // 2, 4.
    for (unsigned long index = 0; index < aCount; ++index) parts.insert(parts.end(), {aReal[index], aImag[index]});
    return createNumberBody(parts.data(), aType, aClient, aCount, aRounding, aOverflow, true);
}
