/*
 * Tests the diagnostics that compare one element of a value buffer with the same element of a
 * reference buffer. The error is value minus reference, and the status grades it against the
 * tolerances. diagnosticOf builds the object from raw pointers and types; one test calls the
 * factory directly to leave all tolerances out. The Scalars objects own the buffers, so they have
 * to outlive the diagnostic that points into them.
 */
#include <ktvarnex/mpr/conversionDiagnostic/ConversionDiagnosticFactory.h>

#include "mpr/numericError/scalars.h"

#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

namespace errorTests {
namespace {

using enum ConversionDiagnosticStatus;
using Dims = std::vector<unsigned long>;

/// With an absolute tolerance of 1/64. The factory, the types and the dimensions are gone when it returns.
auto diagnosticOf(void const* aValues, fxpDataTypeProp aValueType, void const* aReferences,
                  fxpDataTypeProp aReferenceType, Dims const& aDims = {}, bool aIsComplex = false)
{
    return std::make_unique<ConversionDiagnosticFactory>(0x1p-6, boost::none, boost::none)
        ->getConversionDiagnosticObj(aValues, *std::make_unique<fxpDataTypeProp>(aValueType), aReferences,
                                     *std::make_unique<fxpDataTypeProp>(aReferenceType), Dims(aDims), aIsComplex);
}

TEST(ConversionDiagnostic, TellsWhyAToleranceIsMissed)
{
    // One step of fixed is 1/16, so a stored 16 is 1.0. Against it, an error of exactly 1/64 is
    // still within tolerance. The span for a precision loss is open at one end: a reference of
    // 15/16 already counts as overflow, while 17/16 doesn't. Underflow goes with a real-world zero
    // and not a stored one: with a bias of 2, a stored -2 is 0.0 and underflows, but a stored 0 is
    // 2.0 and loses precision.
    const fxpDataTypeProp fixed = s(16, -4), scaled = scaledDouble(fixed);
    const struct {
        Scalars value, reference;
        ConversionDiagnosticStatus status;
    } cases[] = {
        {{fixed, 16}, 1 - 0x1p-6, WithinTolerance},
        {{fixed, 16}, 1 - 0x1p-4 + 0x1p-50, PrecisionLoss},
        {{fixed, 16}, 1 - 0x1p-4, Overflow},
        {{fixed, 16}, 1 + 0x1p-4, PrecisionLoss},
        {{fixed, 16}, 1 + 0x1p-4 + 0x1p-50, Overflow},
        {{fixed, 0}, 0x1p-4, Underflow},
        {{fixed, 0}, 1.0, Overflow},
        {{s(8, 0, 1.0, 2.0), -2}, 0.5, Underflow},
        {{s(8, 0, 1.0, 2.0), 0}, 2.5, PrecisionLoss},
        {{fixed, 1}, kInf, Overflow},
        {{fixed, 1}, kNaN, PrecisionLoss},
        {{fixed, 0}, kNaN, Underflow},
        {kNaN, 1.0, Overflow},
        {kNaN, half(kNaN), WithinTolerance},
        {-kInf, kInf, Overflow},
        {kInf, kInf, WithinTolerance},
        {1e308, -1e308, PrecisionLoss},
        {-0.0, 1.0, Underflow},
        {{scaled, kInf}, 1.0, Overflow},
        {{scaled, 1e9}, 1.0, PrecisionLoss},
        {single(kInf), 1e300, Overflow},
        {single(-kInf), boolean(1), Overflow},
        {single(kInf), -kInf, PrecisionLoss},
        {single(kInf), kNaN, PrecisionLoss},
        {single(kNaN), 1.0, PrecisionLoss},
        {half(kInf), 1e6, PrecisionLoss},
        {boolean(1), 100.0, PrecisionLoss},
        {boolean(0), 100.0, Underflow},
        {boolean(200), 200.0, WithinTolerance},
        {{kNoHalf, 1}, 100.0, PrecisionLoss},
    };
    for (auto const& [value, reference, status] : cases) {
        // The dimensions stay empty here, which makes a scalar whose only element has index 0.
        const auto diagnostic = diagnosticOf(value.data(), value.type, reference.data(), reference.type);
        EXPECT_EQ(diagnostic->diagnoseElementAtIndex(0, true).status, status)
            << nameOf(value) << " against " << nameOf(reference);
    }
}

TEST(ConversionDiagnostic, FindsEachPartByIndexAndBySubscripts)
{
    const std::vector<double> counting = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    // The values have exponent 1, so a stored n is 2n, while the references hold n itself. Each
    // error is therefore n, which tells exactly which scalar was read.
    const Scalars values(s(200, 1), counting);
    Scalars references(s(12), counting);
    const auto complex = diagnosticOf(values.data(), values.type, references.data(), references.type, {2, 3}, true);
    // With no tolerance set, every error is within tolerance, even the 12 at index 11.
    const auto real =
        ConversionDiagnosticFactory({}, {}, {})
            .getConversionDiagnosticObj(values.data(), values.type, references.data(), references.type, 12, false);

    for (unsigned long index = 0; index < 12; ++index) {
        const unsigned long element = index / 2;
        const bool isReal = index % 2 == 0;
        EXPECT_EQ(complex->diagnoseElementAtIndex(element, isReal).error, counting[index]);
        // The first subscript varies fastest: element 3 of a 2 by 3 matrix is {1, 1}. The 99 goes
        // beyond the last dimension and is ignored.
        EXPECT_EQ(complex->diagnoseElementAtSubscripts({element % 2, element / 2, 99}, isReal).error, counting[index]);
        EXPECT_EQ(real->diagnoseElementAtSubscripts({index}, true).error, counting[index]);
        EXPECT_EQ(real->diagnoseElementAtIndex(index, true).status, WithinTolerance);
    }
    // The buffers are read at each diagnosis, within the word length.
    references.at(0)[0] = std::byte(7);
    // Only the low four bits of this byte belong to the 12-bit word, and they are zero. The
    // reference thus reads as 7, and the error is 2 - 7.
    references.at(0)[1] = std::byte(0x50);
    EXPECT_EQ(real->diagnoseElementAtIndex(0, true).error, -5);
}

TEST(ConversionDiagnostic, RefusesElementsOutsideItsShape)
{
    const Scalars data(u(8), {1, 2, 3, 4, 5, 6});
    const auto withDims = [&](Dims const& aDims) {
        // Both sides read the same bytes, but the value's type doubles them, so the error of an
        // element is its stored number.
        return diagnosticOf(data.data(), u(8, 1), data.data(), u(8), aDims);
    };
    const auto matrix = withDims({2, 3});
    EXPECT_THROW(matrix->diagnoseElementAtIndex(6, true), std::out_of_range);
    // Each dimension is exceeded once, then there are too few subscripts. Without the check per
    // dimension, {2, 0} would pass as the valid index 2.
    for (Dims const& subscripts : {Dims{2, 0}, Dims{0, 3}, Dims{1}, Dims{}})
        EXPECT_THROW(matrix->diagnoseElementAtSubscripts(subscripts, true), std::out_of_range);
    // A zero dimension leaves no element at all, whereas empty dimensions leave one.
    EXPECT_THROW(withDims({2, 0})->diagnoseElementAtIndex(0, true), std::out_of_range);
    EXPECT_THROW(withDims({})->diagnoseElementAtIndex(1, true), std::out_of_range);
    EXPECT_EQ(withDims({})->diagnoseElementAtSubscripts({}, true).error, 1);

    // Real data have an imaginary part of zero on both sides. It is answered before the index or
    // the subscripts are looked at, so even index 99 doesn't throw.
    for (auto const& [error, status] :
         {matrix->diagnoseElementAtIndex(99, false), matrix->diagnoseElementAtSubscripts({}, false)}) {
        EXPECT_EQ(error, 0.0);
        EXPECT_EQ(status, WithinTolerance);
    }
}

TEST(ConversionDiagnostic, CountsANullBufferAsNaNThroughout)
{
    // Four scalars make two complex elements. The loop asks for the imaginary part of the second
    // one, the last scalar.
    const Scalars ones(kDoubleType, {1, 1, 1, 1}), infinities(kSingleType, {kInf, kInf, kInf, kInf});
    const std::pair<std::unique_ptr<ConversionDiagnosticInterface>, ConversionDiagnosticStatus> cases[] = {
        {diagnosticOf(nullptr, s(16), ones.data(), kDoubleType, {2}, true), PrecisionLoss},
        {diagnosticOf(nullptr, kDoubleType, ones.data(), kDoubleType, {2}, true), Overflow},
        {diagnosticOf(ones.data(), kDoubleType, nullptr, s(200), {2}, true), PrecisionLoss},
        {diagnosticOf(infinities.data(), kSingleType, nullptr, s(16), {2}, true), Overflow},
        {diagnosticOf(nullptr, s(16), nullptr, kBooleanType, {2}, true), WithinTolerance},
    };
    // The declared type still decides the status: against 1.0, a null buffer of s(16) is a
    // precision loss and one of doubles an overflow.
    for (auto const& [diagnostic, status] : cases) {
        const ConversionDiagnosticResult result = diagnostic->diagnoseElementAtIndex(1, false);
        EXPECT_TRUE(std::isnan(result.error));
        EXPECT_EQ(result.status, status);
    }
}

TEST(ConversionDiagnostic, RefusesMalformedTypesAndReadsAnUnknownModeAsAByte)
{
    const Scalars bytes(u(8), {7, 200}), references(kDoubleType, {0, 50});
    for (fxpDataTypeProp const& type : malformedTypes()) {
        // Each malformed type is tried on either side, with a sound type on the other, so that
        // both arguments are validated.
        EXPECT_THROW(diagnosticOf(bytes.data(), type, bytes.data(), u(8)), std::invalid_argument) << textOf(type);
        EXPECT_THROW(diagnosticOf(bytes.data(), u(8), bytes.data(), type), std::invalid_argument) << textOf(type);
    }
    // Only fixed point and scaled doubles have a scaling.
    const fxpDataTypeProp garbledDouble = makeType(FXP_MODE_DOUBLE, false, 0, 3, kNaN, kInf);
    // Both modes take one byte per element and ignore the word length of 64, the exponent and the
    // NaN slope. Element 1 is therefore 200, and the error 200 - 50.
    for (const fxpModeDataType mode : {fxpModeDataType(6), FXP_MODE_BOOLEAN}) {
        const auto [error, status] =
            diagnosticOf(bytes.data(), makeType(mode, true, 64, -3, kNaN), references.data(), garbledDouble, {2})
                ->diagnoseElementAtIndex(1, true);
        EXPECT_EQ(error, 150);
        EXPECT_EQ(status, PrecisionLoss);
    }
}

} // namespace
} // namespace errorTests
