#pragma once

#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktplatform/boost.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <boost/optional/optional.hpp>

#include <cstddef>
#include <limits>
#include <random>
#include <vector>

/// What the tests of errors, conversion diagnostics and design ranges share.
namespace errorTests {

using Tolerance = ktboost::optional<double>;

constexpr double kInf = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

/// A type of half mode without a half's layout. It holds a stored integer.
constexpr fxpDataTypeProp kNoHalf = makeType(FXP_MODE_HALF, true, 12);

/// Scalars of one type in a buffer that is not aligned and ends with the last of them.
class Scalars {
public:
    /// Each value is what the container holds: a stored integer or a floating number, without the type's scaling.
    Scalars(fxpDataTypeProp const& aType, std::vector<double> const& aStored)
        : type(aType), fSize(fxpDataTypeProp_GetSize(&aType)), fBytes(1 + aStored.size() * fSize)
    {
        for (std::size_t index = 0; index < aStored.size(); ++index) {
            fxpScalarOversized fat;
            fat.FltPt = aStored[index];
            if (isFloating(type))
                fhpReformatFat2Thin(at(index), &fat, &type);
            else
                mpr::writeStoredInteger(at(index), isBoolean(type) ? u(8) : type,
                                        mpr::roundTo(mpr::exactFloat(aStored[index]), 0, FXP_ROUND_ZERO));
        }
    }
    Scalars(fxpDataTypeProp const& aType, double aStored) : Scalars(aType, std::vector{aStored}) {}
    /// A double.
    Scalars(double aValue) : Scalars(kDoubleType, aValue) {}

    static Scalars ofInteger(fxpDataTypeProp const& aType, Integer const& aStored)
    {
        Scalars scalar(aType, 0.0);
        mpr::writeStoredInteger(scalar.at(0), aType, aStored);
        return scalar;
    }
    /// Every bit is random, also those above the word length.
    static Scalars ofNoise(fxpDataTypeProp const& aType, std::size_t aCount, std::mt19937& aRandom)
    {
        Scalars scalars(aType, std::vector<double>(aCount));
        for (std::byte& byte : scalars.fBytes) byte = std::byte(aRandom());
        return scalars;
    }

    std::byte* at(std::size_t aIndex) { return fBytes.data() + 1 + aIndex * fSize; }
    std::byte const* at(std::size_t aIndex) const { return fBytes.data() + 1 + aIndex * fSize; }
    std::byte const* data() const { return at(0); }
    std::size_t count() const { return (fBytes.size() - 1) / fSize; }
    mpr::Element operator[](std::size_t aIndex) const { return {at(aIndex), type}; }

    fxpDataTypeProp type;

private:
    std::size_t fSize;
    std::vector<std::byte> fBytes;
};

inline Scalars single(double aValue) { return {kSingleType, aValue}; }
inline Scalars half(double aValue) { return {kHalfType, aValue}; }
inline Scalars boolean(double aByte) { return {kBooleanType, aByte}; }

/// Names the first scalar in a failure message.
inline std::string nameOf(Scalars const& aScalars)
{
    std::ostringstream text;
    text << std::hexfloat << mpr::toDouble(aScalars[0]) << " in " << textOf(aScalars.type);
    return text.str();
}

/// Every kind of type, with words on both sides of each container's size.
inline std::vector<fxpDataTypeProp> everyKindOfType()
{
    return {kDoubleType,
            kSingleType,
            kHalfType,
            kBooleanType,
            kNoHalf,
            scaledDouble(s(16, -4)),
            scaledDouble(u(8, 2, 1.3, -7.5)),
            s(1),
            u(7, -2),
            s(8, -4),
            u(8),
            s(9, -3, 1.25, 3.0),
            s(16, -8),
            u(16),
            u(17, -9),
            s(31, -20, 1.3),
            s(32),
            u(32, -31),
            s(33, -16, 1.0, -0.1),
            u(63, -40),
            s(64, -30),
            u(64),
            s(65, -60, 1.5, 2.0),
            u(127, -100),
            s(128, -64),
            u(128),
            s(129, -120),
            u(192, -150, 1.1),
            s(200, -100)};
}

/// Types that neither a conversion diagnostic nor a range check takes.
inline std::vector<fxpDataTypeProp> malformedTypes()
{
    return {s(0),
            u(-8),
            s(8, 0, 0.0),
            s(8, 0, -1.0),
            s(8, 0, kInf),
            s(8, 0, kNaN),
            s(8, 0, 1.0, -kInf),
            s(8, 0, 1.0, kNaN),
            scaledDouble(s(0)),
            scaledDouble(s(8, 0, kNaN)),
            scaledDouble(s(8, 0, 1.0, kInf)),
            makeType(FXP_MODE_HALF, true, 0),
            makeType(FXP_MODE_HALF, true, 129)};
}

} // namespace errorTests
