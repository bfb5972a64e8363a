/*
 * Turns a description of a lookup in real-world values into one call of a lookup function and
 * gives the output back as real-world values. TableCall is the description; TableArrays builds the
 * typed arrays from its lists, and run picks the function by rule number and by whether there are
 * column breakpoints. A test may alter the arrays or their tags between construction and run,
 * which passes on whatever they then hold. lookUp does all of this in one step for calls that
 * should give no message.
 */
#pragma once

#include "fx1/fxp_util/lookup/randomTables.h"
#include "fx1/fxp_util/valueArray.h"

#include <ktvarnex/fx1/fxp_util/lookup/tableLookup.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

/// The ten table lookups behind one call with named fields.
namespace lookupTest {

// The numbers are indices into the three arrays below, so the orders must match. Tests also rely
// on the rules before interp being those that pick one table value.
enum Rule { below, above, nearest, interp, extrap };
inline constexpr Lookup1D* kLookups1D[] = {fxpLook1DBelow, fxpLook1DAbove, fxpLook1DNearest, fxpLook1DInterp,
                                           fxpLook1DInterpExtrap};
inline constexpr Lookup2D* kLookups2D[] = {fxpLook2DBelow, fxpLook2DAbove, fxpLook2DNearest, fxpLook2DInterp,
                                           fxpLook2DInterpExtrap};
inline constexpr char const* kRuleNames[] = {"Below", "Above", "Nearest", "Interp", "InterpExtrap"};

inline constexpr fxpOperationChoices kFloorWrap = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
// An element that still reads 77 after a run was not written.
inline constexpr double kUntouched = 77;

/// A lookup in real-world values. It has two dimensions when it has column breakpoints.
struct TableCall {
    fxpDataTypeProp inType = kDoubleType, pointType = inType, tableType = inType, outType = tableType;
    fxpDataTypeProp columnInType = inType, columnType = pointType;
    Values points = {0, 10, 20}, columns = {}, table = {10, 30, 20}, inputs = {}, columnInputs = {};
    bool isComplex = false;
    // One input may serve several elements, so the longer list counts. The default is worked out
    // at initialisation and does not follow later changes of the inputs.
    std::size_t outCount = std::max(inputs.size(), columnInputs.size());
    fxpOperationChoices choices = kFloorWrap;

    std::string text() const
    {
        return textOf(inType) + " among " + textOf(pointType) + ", " + textOf(columnInType) + " among " +
               textOf(columnType) + ", " + textOf(tableType) + " into " + textOf(outType) + ", modes " +
               std::to_string(choices.rounding) + std::to_string(choices.overflow) + testing::PrintToString(points) +
               testing::PrintToString(columns) + testing::PrintToString(table) + testing::PrintToString(inputs);
    }
};

struct TableArrays {
    explicit TableArrays(TableCall const& aCall)
        : call(aCall), out(aCall.outType, Values(aCall.outCount * (1 + aCall.isComplex), kUntouched), aCall.isComplex),
          in(aCall.inType, aCall.inputs), columnIn(aCall.columnInType, aCall.columnInputs),
          points(aCall.pointType, aCall.points), columns(aCall.columnType, aCall.columns),
          table(aCall.tableType, aCall.table, aCall.isComplex)
    {
        table.fTag.numRows = aCall.points.size();
        table.fTag.numColumns = aCall.columns.size();
    }
    /// The ID of the message that stopped the lookup, if any.
    std::string run(int aRule, fxpBlockProperties* aBlock)
    {
        tssvDiagnosticImpl* diagnostic =
            call.columns.empty()
                ? kLookups1D[aRule](aBlock, out.data(), &out.fTag, in.data(), &in.fTag, points.data(), &points.fTag,
                                    table.data(), &table.fTag, &call.choices)
                : kLookups2D[aRule](aBlock, out.data(), &out.fTag, in.data(), &in.fTag, columnIn.data(), &columnIn.fTag,
                                    points.data(), &points.fTag, columns.data(), &columns.fTag, table.data(),
                                    &table.fTag, &call.choices);
        // Copied before the diagnostic that holds the text is discarded.
        const std::string id = diagnostic != nullptr ? diagnostic->fMessage.fId : "";
        tssvDiscardDiagnostic(diagnostic);
        return id;
    }

    const TableCall call;
    ValueArray out, in, columnIn, points, columns, table;
};

// NaN differs from itself, so an expected list that may hold one must pass through withoutNaN too.
inline Values lookUp(int aRule, TableCall const& aCall, fxpBlockProperties* aBlock = nullptr)
{
    TableArrays arrays(aCall);
    EXPECT_EQ(arrays.run(aRule, aBlock), "");
    return withoutNaN(arrays.out.values());
}

} // namespace lookupTest
