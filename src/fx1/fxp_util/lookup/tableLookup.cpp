/*
 * Looks inputs up in a 1-D or 2-D table and writes a selected, interpolated or extrapolated value
 * for each output element. The entry points at the end bundle their arguments and differ in the
 * method and the number of dimensions. `lookUp1D` and `lookUp2D` report failed checks and turn
 * away shapes that the loop can't index, then `lookUp` picks a loop for the types. `TableLoop`
 * first places the inputs of an element in brackets and then evaluates the table there. Brackets
 * and values survive from one element to the next, which lets a scalar input serve the whole
 * output.
 */
#include <ktvarnex/fx1/fxp_util/lookup/tableLookup.h>

#include "fx1/fxp_util/lookup/generalTable.h"
#include "fx1/fxp_util/lookup/plainTable.h"

#include <array>
#include <cstring>
#include <utility>

using namespace lookup;

namespace {

/// The rows, and in a 2-D table the columns.
template <std::size_t kCount> using Dimensions = std::array<Dimension, kCount>;

/// The loop of all ten lookups: an index rule in each dimension, then a value rule.
template <class Axis, class Stage, std::size_t kCount> class TableLoop {
public:
    // The index sequence lets the private constructor build each axis and stage in place from its
    // own dimension. The loop keeps references to the request and the dimensions, so both must
    // outlive it.
    TableLoop(TableRequest const& aRequest, Dimensions<kCount> const& aDimensions, bool aIsFloating,
              LoggedSteps& aSteps)
        : TableLoop(aRequest, aDimensions, aIsFloating, aSteps, std::make_index_sequence<kCount>{})
    {
    }

    // Goes through the output in storage order. A false from any step ends the run at once, and
    // the elements from there on keep what they held.
    void run()
    {
        for (std::size_t dimension = 0; dimension < kCount; ++dimension)
            if (!fAxes[dimension].prepare(fRequest) || !fStages[dimension].prepare()) return;

        // `elementSize` is the size of one part, so `out` advances twice for each complex element.
        const std::uint64_t count = fRequest.outArray.numElements, outSize = fRequest.outArray.elementSize;
        const int parts = fRequest.outArray.isComplex != 0 ? 2 : 1;
        char* out = static_cast<char*>(fRequest.out);
        // Declared outside the loop because an element for which no input moves writes these
        // values again.
        Value values[2] = {};
        for (std::uint64_t index = 0; index < count; ++index) {
            bool hasMoved = false;
#pragma GCC unroll 2
            for (std::size_t dimension = 0; dimension < kCount; ++dimension) {
                // An input that has run out keeps the bracket of its last element. With a scalar
                // row input and 100 column inputs, the row is placed at index 0 alone, the column
                // 100 times.
                if (index >= fDimensions[dimension].in.array.numElements) continue;
                if (!place(dimension, index)) return;
                hasMoved = true;
            }
            // Both parts are evaluated before either is written. Two scalar inputs with 100 output
            // elements are evaluated once and written 100 times.
            for (int part = 0; hasMoved && part < parts; ++part)
                if (!evaluate(values[part], part)) return;
            // The first stage makes the final value: it is the sole stage in 1-D, and the one
            // along the rows in 2-D.
            for (int part = 0; part < parts; ++part, out += outSize) fStages[0].write(out, values[part]);
        }
    }

private:
    using Value = typename Stage::Value;
    // In 1-D both are 0 and name the same dimension, so code that asks for the rows and the
    // columns sees one bracket twice.
    static constexpr std::size_t kRows = 0, kColumns = kCount - 1;

    /// The last dimension is interpolated first: its stage reads the table.
    template <std::size_t... kDimension>
    TableLoop(TableRequest const& aRequest, Dimensions<kCount> const& aDimensions, bool aIsFloating,
              LoggedSteps& aSteps, std::index_sequence<kDimension...>)
        : fRequest(aRequest), fDimensions(aDimensions), fAxes{Axis(aRequest, aDimensions[kDimension], aSteps)...},
          fStages{Stage(aRequest, *(kDimension == kColumns ? aRequest.table.array : aRequest.outArray).dataType,
                        aDimensions[kDimension], aIsFloating, aSteps)...}
    {
    }

    /// The index rule. A method that selects a table value leaves its index in `low`.
    bool place(std::size_t aDimension, std::uint64_t aIndex)
    {
        Axis& axis = fAxes[aDimension];
        Bracket& bracket = fBrackets[aDimension];
        const std::uint64_t last = fDimensions[aDimension].last();
        // Has to come before the comparisons below, which are about the axis's current input.
        axis.read(aIndex);
        const bool isAtFirst = axis.isAtOrBelowFirst();
        // Inputs at or beyond an end need no search, nor does a single breakpoint, which has no
        // interval to search.
        if (last == 0 || isAtFirst || !axis.isBelowLast()) {
            const bool extrapolates = fRequest.method == Method::interpExtrap && last > 0;
            // With five breakpoints `last` is 4. An input beyond the end gets the bracket 4, 4, or
            // 3, 4 when extrapolating; one at or below the first gets 0, 0 or 0, 1. With one
            // breakpoint nothing extrapolates, so `last - 1` can't wrap.
            const std::uint64_t low = isAtFirst ? 0 : last - extrapolates;
            bracket = {low, low + extrapolates, extrapolates};
        } else {
            std::uint64_t low;
            if (!axis.search(low)) return false;
            // Relies on the search leaving `low` below `last`, or `low + 1` would lie past the
            // breakpoints.
            bracket = {low, low + 1, false};
        }

        // Stays true for the methods below, interp and interpExtrap, whose brackets must not
        // change any more.
        bool takesLow = true;
        // The search has found the input at or above this breakpoint, with an allowance for rounded decimals. Where a
        // comparison makes a smaller one, the input seems to lie below, and still counts as being at the breakpoint.
        if (fRequest.method == Method::above) takesLow = axis.isAtOrBelow(bracket.low);
        if (fRequest.method == Method::nearest && !axis.isNearerToLow(bracket, takesLow)) return false;
        // Moves `low` to `high` without a branch: the bracket 2, 3 becomes 3, 3 when the upper
        // value is taken. At the ends the difference is 0, so an input beyond the last breakpoint
        // stays there whatever the comparison says.
        bracket.low += (bracket.high - bracket.low) * !takesLow;
        return true;
    }

    /// Selects or interpolates the output's real or imaginary part.
    bool evaluate(Value& aOut, int aPart) const
    {
        Bracket const& rows = fBrackets[kRows];
        // `place` has already settled the choice in `low`, so one table value is read and
        // converted, with no arithmetic between neighbours.
        if (!fRequest.interpolates())
            return fStages[kColumns].convert(aOut, tableValue(rows.low, fBrackets[kColumns].low, aPart));
        // One dimension outside its range is enough to compute the whole element in double, also
        // along the other dimension.
        if (rows.extrapolates || fBrackets[kColumns].extrapolates) return extrapolate(aOut, aPart);

        const auto alongColumns = [&](Value& aValue, std::uint64_t aRow) {
            return interpolate(kColumns, aValue, tableValue(aRow, fBrackets[kColumns].low, aPart),
                               tableValue(aRow, fBrackets[kColumns].high, aPart));
        };
        if constexpr (kCount == 1) return alongColumns(aOut, 0);
        Value low, high;
        // Interpolates along the columns in the lower and the upper row, then between the two
        // results. These are already values of the output type, so swapping the dimensions could
        // round differently. With 1 and 3 in the lower row, 5 and 9 in the upper and both inputs
        // halfway, it goes from 2 and 7 to 4.5, if the output type holds that.
        return alongColumns(low, rows.low) && alongColumns(high, rows.high) && interpolate(kRows, aOut, low, high);
    }

    // The one step of an interpolation between two neighbours. `aY0` and `aY1` are table values
    // along the last dimension, and values of the output type along the rows of a 2-D table.
    bool interpolate(std::size_t aDimension, Value& aOut, Value const& aY0, Value const& aY1) const
    {
        Bracket const& bracket = fBrackets[aDimension];
        // Without a width there is nothing to divide by, so the lower value is converted instead.
        // This covers inputs at or beyond the ends, where `low` equals `high`.
        if (bracket.low == bracket.high || !fAxes[aDimension].hasWidth(bracket))
            return fStages[aDimension].convert(aOut, aY0);
        return fStages[aDimension].interpolate(aOut, aY0, aY1, fAxes[aDimension], bracket);
    }

    /// Computes the whole element in double. The values along the columns are quantised only for the log and its
    /// events.
    bool extrapolate(Value& aOut, int aPart) const
    {
        // The straight line through two points, not limited to the interval between them. From
        // (10, 1) and (20, 3) an input of 25 gives (3 - 1) * 1.5 + 1 = 4.
        const auto along = [&](std::size_t aDimension, double aY0, double aY1) {
            Axis const& axis = fAxes[aDimension];
            const double x0 = axis.real(fBrackets[aDimension].low), x1 = axis.real(fBrackets[aDimension].high);
            // The factor 0 avoids a division by zero for equal breakpoints. It also serves a
            // dimension with a single breakpoint, whose bracket is 0, 0, and gives `aY0`.
            return (aY1 - aY0) * (x0 == x1 ? 0.0 : (axis.realInput(fBrackets[aDimension]) - x0) / (x1 - x0)) + aY0;
        };
        // The last stage is the one built for the table's type, so it alone can turn table values
        // into doubles.
        Stage const& stage = fStages[kColumns];
        const auto alongColumns = [&](std::uint64_t aRow) {
            return along(kColumns, stage.real(tableValue(aRow, fBrackets[kColumns].low, aPart)),
                         stage.real(tableValue(aRow, fBrackets[kColumns].high, aPart)));
        };
        if constexpr (kCount == 1) return stage.quantize(aOut, alongColumns(0));
        const double low = alongColumns(fBrackets[kRows].low), high = alongColumns(fBrackets[kRows].high);
        // Each call overwrites `aOut`, so the last has to be the final result. That one starts
        // from the unrounded `low` and `high`, not from their quantised forms.
        return stage.quantize(aOut, low) && stage.quantize(aOut, high) && stage.quantize(aOut, along(kRows, low, high));
    }

    /// A 1-D table counts as a single row, whatever `aRow` is.
    Value tableValue(std::uint64_t aRow, std::uint64_t aColumn, int aPart) const
    {
        fxpArrayProp_tag const& table = fRequest.table.array;
        // The table is stored column by column: with 3 rows, row 2 of column 1 has index 2 + 1 * 3
        // = 5. In 1-D `numRows` is left out, so a row vector and a column vector read alike.
        const std::uint64_t index = kCount == 1 ? aColumn : aRow + aColumn * table.numRows;
        // The imaginary part follows its real part directly, one `elementSize` further.
        return fStages[kColumns].read(static_cast<char const*>(fRequest.table.data) + index * bytesPerElement(table) +
                                      std::uint64_t(aPart) * table.elementSize);
    }

    TableRequest const& fRequest;
    Dimensions<kCount> const& fDimensions;
    Axis fAxes[kCount];
    Stage fStages[kCount];
    // Written by `place` and read by `evaluate`. An entry stays valid until its dimension is
    // placed again.
    Bracket fBrackets[kCount];
};

// The attribute makes the compiler inline the calls inside this function where it can, so each
// combination of stage and dimensions gets one loop of its own.
template <class Stage, std::size_t kCount>
[[gnu::flatten]] void runPlainLoop(TableRequest const& aRequest, Dimensions<kCount> const& aDimensions,
                                   LoggedSteps& aSteps)
{
    TableLoop<PlainAxis, Stage, kCount>(aRequest, aDimensions, std::is_same_v<Stage, DoubleStage>, aSteps).run();
}

/// Chooses the loop. The table is not empty, and matches the breakpoints and the output.
template <std::size_t kCount>
tssvDiagnosticImpl* lookUp(TableRequest const& aRequest, Dimensions<kCount> const& aDimensions)
{
    fxpDataTypeProp const &outType = *aRequest.outArray.dataType, &tableType = *aRequest.table.array.dataType;
    // A single floating type among the output, the table, the inputs and the breakpoints makes the
    // whole lookup floating.
    bool hasInput = true, isFloatingLookup = isFloating(outType) || isFloating(tableType);
    bool isPlain = PlainFormat::suits(outType) && PlainFormat::suits(tableType);
    for (Dimension const& dimension : aDimensions) {
        hasInput &= dimension.in.array.numElements != 0;
        isFloatingLookup |= isFloating(dimension.inType()) || isFloating(dimension.breakpointType());
        isPlain &= PlainAxis::suits(dimension, aRequest.method);
    }
    if (!hasInput) {
        // One empty input is enough to fill the output with zero bytes. An empty output is
        // skipped, because `memset` needs a valid pointer even for a length of 0.
        if (aRequest.outArray.numElements != 0)
            std::memset(aRequest.out, 0, aRequest.outArray.numElements * bytesPerElement(aRequest.outArray));
        return nullptr;
    }

    LoggedSteps steps(aRequest.block, *aRequest.outArray.loggingDataType);
    // A lookup that logs its steps goes to the general loop, whatever its types are.
    isPlain = isPlain && !steps.logs();
    // A plain loop needs both its axes and its stage to suit the types. A floating lookup that
    // `DoubleStage` doesn't take falls through to the general loop, never to `WordStage`.
    if (isPlain && isFloatingLookup && DoubleStage::suits(outType, tableType))
        runPlainLoop<DoubleStage>(aRequest, aDimensions, steps);
    else if (isPlain && !isFloatingLookup && WordStage::suits(outType, tableType))
        runPlainLoop<WordStage>(aRequest, aDimensions, steps);
    else
        TableLoop<GeneralAxis, GeneralStage, kCount>(aRequest, aDimensions, isFloatingLookup, steps).run();
    // `run` returns nothing, also when it ends early, so the caller learns the outcome from the
    // steps.
    return steps.diagnostic();
}

bool isComplex(ArrayView aArray) { return aArray.array.isComplex != 0; }
// Compares with 1, whereas any nonzero `isComplex` counts as complex.
bool isDiscontiguous(ArrayView aArray) { return aArray.array.isDiscontiguous == 1; }

constexpr char kSizeMessage[] = "nonscalarinputsbethesamesizeastheoutput";
constexpr char kComplexOutputMessage[] = "outputcomplexifandonlyifYDatacomplex";

tssvDiagnosticImpl* lookUp1D(char const* aOperation, TableRequest const& aRequest, Dimension const& aDimension)
{
    const std::uint64_t count = aDimension.breakpoints.array.numElements;
    // Compares the total counts, so a row of breakpoints goes with a column of table values.
    const bool differsInCount = count != aRequest.table.array.numElements;
    const bool differsInComplexity = (aRequest.outArray.isComplex != 0) != isComplex(aRequest.table);
    const bool isScattered = isDiscontiguous(aDimension.breakpoints) || isDiscontiguous(aRequest.table);
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aRequest.block, aOperation,
        {{differsInSize(aDimension.in.array, aRequest.outArray.numElements), kSizeMessage},
         {differsInCount, "XDataandYDatabethesamesize"},
         {isComplex(aDimension.in) || isComplex(aDimension.breakpoints), "neitherinputnorXDataareallowedbecomplex"},
         {differsInComplexity, kComplexOutputMessage},
         {isScattered, "neitherXDatanorYDataallowedbediscontiguous"}});
    if (diagnostic != nullptr || holdsError(aRequest.block)) return diagnostic;
    // A failed check need not have ended the operation, so the cases that would misread the table
    // are turned away here and the output stays untouched. With no breakpoints `last()` would wrap
    // to the largest 64-bit number. A differing input size isn't among them, since the loop copes
    // with a shorter input.
    if (count == 0 || differsInCount || differsInComplexity || isScattered) return nullptr;
    // The array of dimensions is a temporary that lives until `lookUp` has returned, which is long
    // enough for the loop's reference to it.
    return lookUp<1>(aRequest, {aDimension});
}

tssvDiagnosticImpl* lookUp2D(char const* aOperation, TableRequest const& aRequest, Dimension const& aRows,
                             Dimension const& aColumns)
{
    fxpArrayProp_tag const& table = aRequest.table.array;
    const std::uint64_t outCount = aRequest.outArray.numElements;
    // The position of a breakpoint serves as the row or column number in the table, so the counts
    // have to agree in each dimension.
    const bool differsInRows = aRows.breakpoints.array.numElements != table.numRows;
    const bool differsInColumns = aColumns.breakpoints.array.numElements != table.numColumns;
    const bool differsInComplexity = (aRequest.outArray.isComplex != 0) != isComplex(aRequest.table);
    const bool isScattered =
        isDiscontiguous(aRows.breakpoints) || isDiscontiguous(aColumns.breakpoints) || isDiscontiguous(aRequest.table);
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aRequest.block, aOperation,
        {{differsInSize(aRows.in.array, outCount) || differsInSize(aColumns.in.array, outCount), kSizeMessage},
         {differsInRows, "ThelengthofU0DatabethesameasthenumberofrowsofYData"},
         {differsInColumns, "ThelengthofU1DatabethesameasthenumberofcolumnsofYData"},
         {isComplex(aRows.in) || isComplex(aRows.breakpoints) || isComplex(aColumns.in) ||
              isComplex(aColumns.breakpoints),
          "neithercomplexinputsnorcomplexU0Dataareallowed"},
         {differsInComplexity, kComplexOutputMessage},
         {isScattered, "neitherU0DatanorU1DatanorYDataallowedbediscontiguous"}});
    if (diagnostic != nullptr || holdsError(aRequest.block)) return diagnostic;

    // The product is taken in 128 bits because 2^32 rows by 2^32 columns would wrap to 0 in 64. It
    // may be less than the number of elements, and the lookup then stays within the first `count`
    // of them.
    const Uint128 count = Uint128{table.numRows} * table.numColumns;
    if (count == 0 || count > table.numElements || differsInRows || differsInColumns || differsInComplexity ||
        isScattered)
        return nullptr;
    return lookUp<2>(aRequest, {aRows, aColumns});
}

} // namespace

// Takes the table value at the last breakpoint not above the input. With breakpoints 0, 10, 20 and
// table values 5, 6, 7, an input of 14 gives 6. The descriptors are dereferenced here, so none may
// be null.
tssvDiagnosticImpl* fxpLook1DBelow(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                   fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                   fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp1D("fxpLook1DBelow_", {aBlock, Method::below, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aIn, *aInArray}, {aBreakpoints, *aBreakpointArray}});
}

// With the same breakpoints and values, 14 gives 7, while exactly 10 gives 6. An input above 20
// gives 7.
tssvDiagnosticImpl* fxpLook1DAbove(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                   fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                   fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp1D("fxpLook1DAbove_", {aBlock, Method::above, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aIn, *aInArray}, {aBreakpoints, *aBreakpointArray}});
}

// Here 14 gives 6, being nearer to 10 than to 20. The axis decides a tie.
tssvDiagnosticImpl* fxpLook1DNearest(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                     fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                     fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp1D("fxpLook1DNearest_", {aBlock, Method::nearest, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aIn, *aInArray}, {aBreakpoints, *aBreakpointArray}});
}

// An input of 14 gives 6.4, as far as the output type can hold it. Beyond the ends the outer
// values hold, so 25 gives 7.
tssvDiagnosticImpl* fxpLook1DInterp(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                    void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                    fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                    fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp1D("fxpLook1DInterp_", {aBlock, Method::interp, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aIn, *aInArray}, {aBreakpoints, *aBreakpointArray}});
}

// Continues the outer intervals: 25 gives (7 - 6) * 1.5 + 6 = 7.5, and -5 gives 4.5.
tssvDiagnosticImpl* fxpLook1DInterpExtrap(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                          void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                          fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                          fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp1D("fxpLook1DInterpExtrap_",
                    {aBlock, Method::interpExtrap, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aIn, *aInArray}, {aBreakpoints, *aBreakpointArray}});
}

// The first input chooses the row and the second the column. With row breakpoints 0, 10 and column
// breakpoints 0, 1, 2, the inputs 12 and 1.5 select row 1 and column 1, stored at index 1 + 1 * 2
// = 3.
tssvDiagnosticImpl* fxpLook2DBelow(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aRowIn, fxpArrayProp_tag const* aRowInArray, void const* aColumnIn,
                                   fxpArrayProp_tag const* aColumnInArray, void const* aRows,
                                   fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                   fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                   fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp2D("fxpLook2DBelow_", {aBlock, Method::below, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aRowIn, *aRowInArray}, {aRows, *aRowArray}},
                    {{aColumnIn, *aColumnInArray}, {aColumns, *aColumnArray}});
}

// Each dimension moves up on its own: with those breakpoints, 3 moves up to row 1, while exactly 1
// stays at column 1.
tssvDiagnosticImpl* fxpLook2DAbove(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                   void const* aRowIn, fxpArrayProp_tag const* aRowInArray, void const* aColumnIn,
                                   fxpArrayProp_tag const* aColumnInArray, void const* aRows,
                                   fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                   fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                   fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp2D("fxpLook2DAbove_", {aBlock, Method::above, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aRowIn, *aRowInArray}, {aRows, *aRowArray}},
                    {{aColumnIn, *aColumnInArray}, {aColumns, *aColumnArray}});
}

// Rounds each input to a breakpoint separately, so 3 and 1.9 select row 0 and column 2, at index
// 4.
tssvDiagnosticImpl* fxpLook2DNearest(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aRowIn, fxpArrayProp_tag const* aRowInArray, void const* aColumnIn,
                                     fxpArrayProp_tag const* aColumnInArray, void const* aRows,
                                     fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                     fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                     fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp2D("fxpLook2DNearest_", {aBlock, Method::nearest, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aRowIn, *aRowInArray}, {aRows, *aRowArray}},
                    {{aColumnIn, *aColumnInArray}, {aColumns, *aColumnArray}});
}

// Bilinear, with each input held at the ends of its own breakpoints.
tssvDiagnosticImpl* fxpLook2DInterp(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                    void const* aRowIn, fxpArrayProp_tag const* aRowInArray, void const* aColumnIn,
                                    fxpArrayProp_tag const* aColumnInArray, void const* aRows,
                                    fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                    fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                    fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp2D("fxpLook2DInterp_", {aBlock, Method::interp, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
                    {{aRowIn, *aRowInArray}, {aRows, *aRowArray}},
                    {{aColumnIn, *aColumnInArray}, {aColumns, *aColumnArray}});
}

// An input inside its range is still interpolated when the other one lies outside, but in double,
// as the whole element is.
tssvDiagnosticImpl* fxpLook2DInterpExtrap(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                          void const* aRowIn, fxpArrayProp_tag const* aRowInArray,
                                          void const* aColumnIn, fxpArrayProp_tag const* aColumnInArray,
                                          void const* aRows, fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                          fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                          fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices)
{
    return lookUp2D(
        "fxpLook2DInterpExtrap_", {aBlock, Method::interpExtrap, aOut, *aOutArray, {aTable, *aTableArray}, *aChoices},
        {{aRowIn, *aRowInArray}, {aRows, *aRowArray}}, {{aColumnIn, *aColumnInArray}, {aColumns, *aColumnArray}});
}
