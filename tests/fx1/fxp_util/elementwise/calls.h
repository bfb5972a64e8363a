/*
 * Lets one test loop go through element-wise operations that differ in signature and in number of
 * inputs. A test picks an entry of kOperations and fills a Call with typed arrays and settings.
 * Then run() lays the inputs out as Placed buffers, chooses the signature by the operation's
 * family and writes into a Placed output that the test made. That output outlives the call, so its
 * bytes can be compared with the Call's own out, which run() leaves as it was. The stream
 * operators and textOf() turn calls and logs into text for failure messages and comparisons.
 */
#pragma once

#include "client/testClient.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/elementwise/absAndConj.h>
#include <ktvarnex/fx1/fxp_util/elementwise/bitwiseArrays.h>
#include <ktvarnex/fx1/fxp_util/elementwise/deadZone.h>
#include <ktvarnex/fx1/fxp_util/elementwise/extremes.h>
#include <ktvarnex/fx1/fxp_util/elementwise/logic.h>
#include <ktvarnex/fx1/fxp_util/elementwise/power2Gain.h>
#include <ktvarnex/fx1/fxp_util/elementwise/relational.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <array>
#include <ostream>
#include <sstream>
#include <string>
#include <vector>

/// All element-wise operations behind one kind of call, for tests that go through all of them.
namespace ElementwiseTest {

// Packed parts follow each other directly, with gaps one spare byte follows each part, and with
// pointers the operation is given a table of element addresses instead of the elements.
enum class Layout { packed, gaps, pointers };

/// Elements in memory of exactly their size, so that a sanitizer catches any access outside them.
struct Array {
    fxpDataTypeProp type = s(8);
    bool isComplex = false;
    std::vector<char> bytes = {};

    // A part is a whole real element or one half of a complex one. Six bytes of a complex s(8)
    // array are six parts but three elements.
    std::size_t partSize() const { return fxpDataTypeProp_GetSize(&type); }
    std::size_t parts() const { return bytes.size() / partSize(); }
    std::size_t count() const { return parts() / (isComplex ? 2 : 1); }
};

/// An array as an operation is given it. No plain loop takes one with pointers, or several elements with gaps.
class Placed {
public:
    // Copies the array part by part, so the source stays unchanged and can be placed again for
    // another run or layout.
    Placed(Array const& aArray, Layout aLayout) : fType(aArray.type)
    {
        fxpArrayProp_Set_Scalar(&array, aArray.isComplex, &fType, &fType);
        array.numElements = aArray.count();
        // The spare byte is added per part, not per element: a 2-byte part gets a stride of 3, so
        // a complex element takes 6 bytes and its second part starts at an odd offset.
        array.elementSize += aLayout == Layout::gaps;
        array.isDiscontiguous = aLayout == Layout::pointers;
        // The stride must be final before this line, as the buffer's size and the offsets below
        // follow from it. An empty array gives an empty buffer, and neither loop runs.
        bytes = std::vector<char>(aArray.parts() * array.elementSize);
        for (std::size_t part = 0; part < aArray.parts(); ++part)
            std::copy_n(&aArray.bytes[part * aArray.partSize()], aArray.partSize(), &bytes[part * array.elementSize]);
        fTable = std::vector<char*>(aLayout == Layout::pointers ? aArray.count() : 0);
        // Elements start at equal distances, and the two parts of a complex one stay together.
        // Three complex elements with 2-byte parts fill 12 bytes and start at 0, 4 and 8.
        for (std::size_t index = 0; index < fTable.size(); ++index)
            fTable[index] = &bytes[index * bytes.size() / fTable.size()];
    }
    // The table points into this object's own bytes, so a copy would keep addresses of the first
    // object's memory.
    Placed(Placed const&) = delete;
    // With pointers this is the address table, so read results from the member bytes instead.
    char* data() { return array.isDiscontiguous != 0 ? reinterpret_cast<char*>(fTable.data()) : bytes.data(); }

    fxpArrayProp_tag array;
    std::vector<char> bytes;

private:
    const fxpDataTypeProp fType;
    std::vector<char*> fTable;
};

enum class Family { logic, bitwise, extreme, compare, slice, deadZone, gain, abs, conj };

struct Operation {
    char const* name;
    Family family;
    decltype(&fxpAbs) function = nullptr; ///< of those that take nothing but one input

    // Finds the piece anywhere in the name. Through this, collapses() depends on the names in the
    // table below: a reducing operation needs Collapse in its name, or the tests expect the wrong
    // checks of it.
    bool is(char const* aPart) const { return std::string(name).find(aPart) != std::string::npos; }
    bool collapses() const { return is("Collapse"); }
    // Counts the arrays that the operation reads. Call::run() places all three in any case, and
    // those not needed may stay empty.
    std::size_t inputs() const
    {
        return family == Family::deadZone ? 3 : family == Family::compare || family == Family::gain ? 2 : 1;
    }
};
inline std::ostream& operator<<(std::ostream& aStream, Operation const& aOperation)
{
    return aStream << aOperation.name;
}

// Entries without a function have a signature of their own and need a case in Call::run(), whose
// default branch calls the function without testing it for null.
inline constexpr Operation kOperations[] = {{"fxpOrCollapse", Family::logic, fxpOrCollapse},
                                            {"fxpAndCollapse", Family::logic, fxpAndCollapse},
                                            {"fxpXorCollapse", Family::logic, fxpXorCollapse},
                                            {"fxpOrEqual", Family::logic, fxpOrEqual},
                                            {"fxpAndEqual", Family::logic, fxpAndEqual},
                                            {"fxpXorEqual", Family::logic, fxpXorEqual},
                                            {"fxpCleanBoolean", Family::logic, fxpCleanBoolean},
                                            {"fxpComplement", Family::logic, fxpComplement},
                                            {"fxpBitwiseAndEqual", Family::bitwise, fxpBitwiseAndEqual},
                                            {"fxpBitwiseOrEqual", Family::bitwise, fxpBitwiseOrEqual},
                                            {"fxpBitwiseXorEqual", Family::bitwise, fxpBitwiseXorEqual},
                                            {"fxpBitwiseComplement", Family::bitwise, fxpBitwiseComplement},
                                            {"fxpBitwiseAndCollapse", Family::bitwise, fxpBitwiseAndCollapse},
                                            {"fxpBitwiseOrCollapse", Family::bitwise, fxpBitwiseOrCollapse},
                                            {"fxpBitwiseXorCollapse", Family::bitwise, fxpBitwiseXorCollapse},
                                            {"fxpMinCollapse", Family::extreme, fxpMinCollapse},
                                            {"fxpMaxCollapse", Family::extreme, fxpMaxCollapse},
                                            {"fxpMinRefine", Family::extreme, fxpMinRefine},
                                            {"fxpMaxRefine", Family::extreme, fxpMaxRefine},
                                            {"fxpAbs", Family::abs, fxpAbs},
                                            {"fxpConj", Family::conj, fxpConj},
                                            {"fxpCompare", Family::compare},
                                            {"fxpBitSlice", Family::slice},
                                            {"fxpDeadZone", Family::deadZone},
                                            {"fxpPower2Gain", Family::gain}};

struct Call {
    Call(Operation aOperation, Array aOut = {}) : operation(aOperation), out(std::move(aOut)) {}

    Operation operation;
    Array out;
    std::array<Array, 3> in;
    fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
    fxpComparisonType comparison = FXP_COMPARE_LT;
    fxpDataTypeProp compareType = s(8);
    unsigned int high = 7, low = 0;
    bool isInPlace = false; ///< the first input is the output itself, if it is packed

    /// The layout is that of the first input.
    tssvDiagnosticImpl* run(fxpBlockProperties* aBlock, Placed& aOut, Layout aLayout = Layout::packed) const
    {
        // All three must live until the operation returns, because it works on pointers into them.
        Placed first(in[0], aLayout), second(in[1], Layout::packed), third(in[2], Layout::packed);
        // In place, the operation reads what the output holds, while type and size still come from
        // the first input. The bytes of that input are ignored, so the caller has to put suitable
        // values into the output first.
        char const* const data = isInPlace && aLayout == Layout::packed ? aOut.data() : first.data();
        switch (operation.family) {
        case Family::compare:
            return fxpCompare(aBlock, comparison, aOut.data(), &aOut.array, &compareType, data, &first.array,
                              second.data(), &second.array, &choices);
        case Family::slice:
            return fxpBitSlice(aBlock, aOut.data(), &aOut.array, data, &first.array, high, low, &choices);
        case Family::deadZone:
            return fxpDeadZone(aBlock, aOut.data(), &aOut.array, data, &first.array, second.data(), &second.array,
                               third.data(), &third.array, &choices);
        case Family::gain:
            return fxpPower2Gain(aBlock, aOut.data(), &aOut.array, data, &first.array, second.data(), &second.array,
                                 &choices);
        default: return operation.function(aBlock, aOut.data(), &aOut.array, data, &first.array, &choices);
        }
    }
};

inline std::ostream& operator<<(std::ostream& aStream, Call const& aCall)
{
    // An empty array around the comparison type lets the loop print it like the others. Its count
    // shows as 0.
    const Array compared = {aCall.compareType};
    for (Array const* const array : {&aCall.out, &aCall.in[0], &aCall.in[1], &aCall.in[2], &compared}) {
        fxpDataTypeProp const& type = array->type;
        aStream << "\nmode " << type.mode << (isSigned(type) ? " s" : " u") << type.wordLength << 'e'
                << type.fixedExponent << " slope " << type.slopeAdjustmentFactor << " bias " << type.bias
                << (array->isComplex ? ", complex " : ", real ") << array->count();
    }
    return aStream << "\nrounding " << aCall.choices.rounding << ", overflow " << aCall.choices.overflow
                   << ", comparison " << aCall.comparison << ", bits " << aCall.low << " to " << aCall.high
                   << (aCall.isInPlace ? ", in place" : "");
}

/// Everything that a log holds.
inline std::string textOf(fxpLogStruct_tag const& aLog)
{
    std::ostringstream text;
    // Hexadecimal floating-point text is exact, so logs whose extremes differ only in the last bit
    // still give different texts.
    text << std::hexfloat << aLog.minimum << " to " << aLog.maximum << ", integers " << aLog.alwaysInteger << ", zeros "
         << aLog.zeros << ", wraps " << aLog.overflows << ", saturations " << aLog.saturations;
    for (FxpHistogramBin const& bin : aLog.histogram)
        text << ' ' << bin.exponent << ':' << bin.positive << ':' << bin.other;
    return text.str();
}

} // namespace ElementwiseTest
