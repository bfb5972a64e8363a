/*
 * Compares stored fixed-point values with ideal ones and with a design range. Both checks use the
 * same four elements, seen as a list or as a 2-by-2 matrix. In the matrix, elements run down the
 * columns, so the third one is in the first row and second column.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <cstdint>

static const fxpDataTypeProp kSixteenths = ktvarnex::makeFixedPoint(true, 8, -4);
static const std::int8_t kConverted[] = {24, 0, 127, -20}; // 1.5, 0, 7.9375, -1.25

static const Check diagnosis("conversion diagnosis", [] {
    const double ideal[] = {1.5, 0.03, 9.0, -1.27};
    const ConversionDiagnosticFactory factory(0.01, {}, {});
    const auto diagnostic =
        factory.getConversionDiagnosticObj(kConverted, kSixteenths, ideal, ktvarnex::kDoubleType, 4, false);
    const auto matrix =
        factory.getConversionDiagnosticObj(kConverted, kSixteenths, ideal, ktvarnex::kDoubleType, {2, 2}, false);

    using enum ConversionDiagnosticStatus;
    unsigned long index = 0;
    // The statuses follow the order of the elements: 1.5 is exact, 0.03 became 0, 9.0 lies above
    // the largest value 7.9375, and -1.27 became -1.25, an error of 0.02 against a tolerance of
    // 0.01.
    for (const ConversionDiagnosticStatus status : {WithinTolerance, Underflow, Overflow, PrecisionLoss})
        if (diagnostic->diagnoseElementAtIndex(index++, true).status != status) return false;
    // Subscripts count from 0 here, while the design range message below counts from 1. The error
    // is converted minus ideal: 7.9375 - 9.0.
    return matrix->diagnoseElementAtSubscripts({0, 1}, true).error == -1.0625 &&
           factory.getAbsoluteTolerance() == 0.01 && !factory.getRelativeTolerance() &&
           !factory.getErrorInBitTolerance();
});

static const Check designRange("design range", [] {
    using ktvarnex::kDoubleType;
    const double min = -2.0, max = 7.5;
    const DesignRangeCheck factory;
    const auto strict = factory.makeMinMaxChecker(&min, kDoubleType, &max, kDoubleType, kSixteenths, false);
    const auto lenient =
        factory.makeMinMaxChecker(&min, kDoubleType, &max, kDoubleType, kSixteenths, false, {}, {}, 7.0); // bits
    // A true result from check() means that a value violates the range. 7.9375 exceeds 7.5 by
    // 0.4375, which is 7 steps of 1/16, so a tolerance of 7 bits just accepts it.
    if (!strict->check(kConverted, 4) || lenient->check(kConverted, 4)) return false;

    const DesignMinMaxDiagnostic violation = strict->diagnostics({2, 2}).at(0);
    return DesignMinMaxDiagnostic::getCoordinateIdxAsString(violation.fCoordinates) == "(1,2)" &&
           violation.fMessage == "\nThe real part of the output value, which is fi(7.9375,1,8,4), is greater than the "
                                 "quantized design max fi(7.5,1,8,4). This occurs for element (1,2).\n";
});
