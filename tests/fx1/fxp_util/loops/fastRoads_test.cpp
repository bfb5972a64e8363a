/*
 * Compares the quick paths of the array operations with the element-by-element one. RandomCalls,
 * seeded with the operation, produces a Call with types, shapes, memory and client behaviour;
 * outcomeOf carries it out through operate on a copy of that memory. Meanwhile Witness writes its
 * reports into the same Outcome and hashes the memory as it stands, so the order of storing,
 * logging and reporting counts too. The feature switches and the data manager are shared beyond a
 * single call, so outcomeOf sets them up each time. Three single tests cover cases with known
 * results.
 */
#include "client/blockClient.h"
#include "client/testClient.h"
#include "fx1/fxp_util/valueArray.h"
#include "ownNames.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/fx1/fxp_util/arrays/negationArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/quotientArrays.h>
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <random>
#include <sstream>
#include <string_view>

// Calls are drawn at random and made twice: as they are, and with one input behind a table of pointers or with gaps
// between its elements, which no fast road takes. Memory, reports, log and diagnostic must be the same, and so must
// what the client finds in memory and in its log whenever it hears of something.

namespace {

// The order carries meaning: Call compares against it to tell binary, collapsing and multiplying
// operations, outcomeOf to choose whose NaNs are unified, and the number seeds RandomCalls. A new
// operation needs its place here, in the names below, in operate and in the list of the test
// suite.
enum class Operation {
    convert,
    negate,
    add,
    subtract,
    sumRuns,
    addRuns,
    subtractRuns,
    squareMagnitudes,
    reciprocal,
    multiply, ///< this one and the later ones have two inputs
    multiplyAccumulate,
    dotProduct,
    matrixProduct,
    matrixAccumulate,
    divide
};
using enum Operation;

std::ostream& operator<<(std::ostream& aStream, Operation aOperation)
{
    constexpr char const* kNames[] = {"convert",
                                      "negate",
                                      "add",
                                      "subtract",
                                      "sumRuns",
                                      "addRuns",
                                      "subtractRuns",
                                      "squareMagnitudes",
                                      "reciprocal",
                                      "multiply",
                                      "multiplyAccumulate",
                                      "dotProduct",
                                      "matrixProduct",
                                      "matrixAccumulate",
                                      "divide"};
    return aStream << kNames[int(aOperation)];
}

struct Array {
    fxpDataTypeProp type = {};
    bool isComplex = false;
    std::vector<std::uint64_t> dimensions;
    std::uint64_t count = 0; ///< the product of the dimensions, unless one value stands for all
    std::size_t offset = 0;  ///< in the memory of the call

    std::size_t partSize() const { return fxpDataTypeProp_GetSize(&type); }
    std::size_t parts() const { return count * (isComplex ? 2 : 1); }
    std::size_t bytes() const { return parts() * partSize(); }
    void shape(std::vector<std::uint64_t> const& aDimensions)
    {
        dimensions = aDimensions;
        count = 1;
        for (const std::uint64_t length : dimensions) count *= length;
    }
    // The result points at the type and dimensions of this object, which must outlive it. At least
    // one dimension is needed. Further ones are multiplied onto the column count that
    // fxpArrayProp_Set_Scalar left, which has to be 1: lengths 4, 3 and 2 then give 4 rows, 6
    // columns and a width of 24. numElements comes from count and may differ from that.
    fxpArrayProp_tag descriptor() const
    {
        fxpArrayProp_tag array;
        fxpArrayProp_Set_Scalar(&array, isComplex, &type, &type);
        array.numElements = count;
        array.numDimensions = int(dimensions.size());
        array.dimensions = dimensions.data();
        array.numRows = dimensions[0];
        for (std::size_t index = 1; index < dimensions.size(); ++index) array.numColumns *= dimensions[index];
        array.width = array.numRows * array.numColumns;
        return array;
    }
};

// With absent the operation gets no block at all. The last three stop it once patience is used up,
// by the hold flag, by a diagnostic level of 2 or by a C++ exception.
enum class Temper { absent, listens, holdsError, returnsError, throws };
enum class Logging { counts, values, dataManager };

struct Call {
    Operation operation;
    Array out, first, second; ///< only the last input may overlap the output
    fxpDataTypeProp loggingType;
    fxpOperationChoices choices;
    int dimension = -1;
    bool isRowMajor = false, storesDirectly = false;
    std::vector<char> memory;

    Temper temper;
    int patience; ///< the number of the report at which the client stops
    Logging logging;
    int hardware, netSlopeMethod, constantLevel, sharesEvents, betterSlopes, strictSingle;

    bool isBinary() const { return operation >= multiply; }
    bool isCollapse() const { return operation >= sumRuns && operation <= subtractRuns; }
    bool isMatrix() const { return operation == matrixProduct || operation == matrixAccumulate; }
    // A squared magnitude counts as the product of the input with itself, for which drawTypes
    // copies the first type to the second.
    bool isProduct() const { return operation == squareMagnitudes || (isBinary() && operation != divide); }
};

std::ostream& operator<<(std::ostream& aStream, Call const& aCall)
{
    for (Array const* const array : {&aCall.out, &aCall.first, &aCall.second}) {
        fxpDataTypeProp const& type = array->type;
        aStream << "\nmode " << type.mode << (isSigned(type) ? " s" : " u") << type.wordLength << 'e'
                << type.fixedExponent << " slope " << type.slopeAdjustmentFactor << " bias " << type.bias
                << (array->isComplex ? ", complex " : ", real ") << array->count << " of "
                << testing::PrintToString(array->dimensions) << " at " << array->offset;
    }
    return aStream << "\nrounding " << aCall.choices.rounding << ", overflow " << aCall.choices.overflow
                   << ", dimension " << aCall.dimension << ", temper " << int(aCall.temper) << ", logging "
                   << int(aCall.logging);
}

class RandomCalls {
public:
    explicit RandomCalls(Operation aOperation) : fOperation(aOperation), fRandom(unsigned(aOperation)) {}

    Call next()
    {
        Call call;
        call.operation = fOperation;
        // The same types again under other settings show what a thread remembers wrongly.
        if (fHasTypes && oneIn(4)) {
            call.out.type = fLast.out.type, call.first.type = fLast.first.type, call.second.type = fLast.second.type;
            call.choices = fLast.choices;
        } else {
            drawTypes(call);
        }
        drawShapes(call);
        drawMemory(call);
        drawClient(call);
        fLast = call;
        fHasTypes = true;
        return call;
    }

private:
    int between(int aLeast, int aGreatest) { return aLeast + int(fRandom() % unsigned(aGreatest - aLeast + 1)); }
    bool oneIn(int aCount) { return between(1, aCount) == 1; }
    template <class Value> Value anyOf(std::initializer_list<Value> aValues)
    {
        return aValues.begin()[fRandom() % aValues.size()];
    }

    void drawTypes(Call& aCall)
    {
        enum Family { floating, mixed, machine, anyLength, scaled };
        const Family family = anyOf({floating, mixed, machine, machine, anyLength, anyLength, anyLength, scaled});
        const bool isAlike = oneIn(2);
        for (Array* const array : {&aCall.first, &aCall.second, &aCall.out}) {
            const int length = family == machine ? anyOf({8, 16, 32})
                               : oneIn(2)
                                   ? between(1, 32)
                                   : anyOf({8, 12, 16, 24, 31, 32, 33, 40, 50, 51, 53, 61, 62, 63, 64, 64, 70, 128});
            fxpDataTypeProp& type = array->type = makeFixedPoint(!oneIn(3), length, between(-20, 6));
            if (family == scaled) type.slopeAdjustmentFactor = anyOf({1.0, 1.25, 1.5, 1.5, 1.1});
            if (family == scaled && oneIn(fOperation == convert ? 2 : 8)) type.bias = anyOf({1.0, -3.5});
            if (family == floating || (family == mixed && oneIn(3))) type = oneIn(2) ? kDoubleType : kSingleType;
            if (family == mixed && oneIn(12)) type = anyOf({kBooleanType, kHalfType});
        }
        if (family == machine && oneIn(2)) aCall.out.type.wordLength = 32;
        if (fOperation == multiply && isFixedPoint(aCall.out.type) && oneIn(6))
            aCall.out.type.wordLength = between(65, 128);
        // Operations with one input get a second type too, because the exact scaling of a square
        // is computed from both below.
        if (isAlike || !aCall.isBinary()) aCall.second.type = aCall.first.type;
        aCall.choices = {fxpModeRounding(between(0, oneIn(20) ? 7 : 6)), fxpModeOverflow(between(0, 1)), 2};

        fxpDataTypeProp &out = aCall.out.type, &first = aCall.first.type, &second = aCall.second.type;
        if (!isFixedPoint(out) || !isFixedPoint(first) || !isFixedPoint(second)) return;
        // The scaling and the length of the exact result.
        int exponent = first.fixedExponent, bits = first.wordLength;
        double slope = first.slopeAdjustmentFactor;
        if (aCall.isProduct())
            exponent += second.fixedExponent, bits += second.wordLength, slope *= second.slopeAdjustmentFactor;
        if (fOperation == divide) exponent -= second.fixedExponent, slope /= second.slopeAdjustmentFactor;
        if (fOperation == reciprocal) exponent = -exponent, bits = 1, slope = 1.0 / slope;
        // Two slopes of 1.5 multiply to 2.25, so slope and exponent are adjusted together before
        // the output takes them over. An output with exactly this slope leaves just a shift
        // between the result and the stored integer.
        splitSlope(slope, exponent);
        if (!oneIn(fOperation == convert ? 2 : 6)) out.slopeAdjustmentFactor = slope;
        if (fOperation == reciprocal && oneIn(20)) out.slopeAdjustmentFactor = -slope;

        // Shifts that just fill the output, a lane or a double, and those that leave nothing.
        const int up =
            anyOf({0, 0, between(-20, 20), out.wordLength - bits + between(-3, 1), 62 - bits + between(-1, 3),
                   51 - bits + between(-1, 4), -bits + between(-3, 2), between(-70, 70)});
        // up is the left shift from the exact result to the output. Two 8-bit factors with
        // exponents -4 and -3 give 16 bits at exponent -7. For a 32-bit output the fourth choice
        // draws 13 to 17, and 16 leads to exponent -23, where the product just reaches the top of
        // the word. A shift of -16 leads to exponent 9, and the product's bits drop out below.
        out.fixedExponent = exponent - (family == machine && oneIn(2) ? 0 : up);
    }

    void drawShapes(Call& aCall)
    {
        // Lengths lie next to a power of two in three of four draws if the border fits, and
        // between 1 and 9 otherwise. None is 0, as the smallest border is 2, so the division by
        // count below is defined.
        const auto length = [&](int aLongest) {
            const int border = anyOf({2, 2, 4, 16, 32, 64, 64, 256, 256, 512, 1024, 2048});
            return std::uint64_t(border <= aLongest && !oneIn(4) ? border + between(-1, 1) : between(1, 9));
        };
        Array &out = aCall.out, &first = aCall.first, &second = aCall.second;
        const std::uint64_t count = length(oneIn(4) ? 2048 : 256);
        for (Array* const array : {&out, &first, &second}) array->shape({count, 1});
        if (aCall.isCollapse() || aCall.isMatrix()) {
            // The bound for the second side falls as the first grows, which keeps the arrays
            // small: a count of 512 leaves the bound 4, and the second side then has at most 9.
            std::vector<std::uint64_t> sides = {count, length(2048 / int(count)), std::uint64_t(between(1, 3))};
            std::shuffle(sides.begin(), sides.end(), fRandom);
            if (oneIn(6)) sides = {1, count, 1};
            if (aCall.isMatrix()) {
                first.shape({sides[0], sides[1]}), second.shape({sides[1], sides[2]}), out.shape({sides[0], sides[2]});
                aCall.storesDirectly = oneIn(2);
            } else {
                sides.resize(std::size_t(between(1, 3)));
                first.shape(sides);
                // -1 goes with a single output for the whole array. One draw in ten may also reach
                // one past the last dimension, and the output then keeps the shape of the input.
                aCall.dimension = between(-1, int(sides.size()) - !oneIn(10));
                aCall.isRowMajor = oneIn(2) && aCall.dimension < 0;
                if (aCall.dimension >= 0 && aCall.dimension < int(sides.size()))
                    sides[std::size_t(aCall.dimension)] = 1;
                out.shape(aCall.dimension < 0 ? std::vector<std::uint64_t>{1} : sides);
                // count is changed after shape and so departs from the dimensions: one element
                // stands for the whole input, or the output may be one too short or too long.
                // Adding -1 as an unsigned number wraps round to a subtraction.
                if (oneIn(12)) first.count = 1;
                if (oneIn(12) && aCall.dimension >= 0) out.count += std::uint64_t(between(-1, 1));
            }
        } else {
            if (fOperation == dotProduct) out.shape({1, 1});
            for (Array* const array : {&first, &second})
                if (oneIn(6)) array->shape({1, 1});
            // One array gets a length that need not fit the others, 0 included. Both roads must
            // then end alike, with a diagnostic or without.
            if (oneIn(12))
                anyOf({&out, &first, &second})->shape({anyOf<std::uint64_t>({0, 2, count - 1, count + 1}), 1});
        }
        // Stands after the lines that may reshape the second array, so that with one input it is
        // empty, takes no memory and draws no values.
        if (!aCall.isBinary()) second.shape({0, 1});

        if (!oneIn(3)) return;
        first.isComplex = fOperation == reciprocal ? oneIn(10) : !oneIn(3);
        second.isComplex = aCall.isBinary() && (fOperation == divide ? oneIn(10) : !oneIn(3));
        out.isComplex = !oneIn(10);
    }

    /// Values of which none, few or most overflow somewhere. Bits above the word are left at random now and then.
    void drawValues(Call& aCall, Array const& aArray)
    {
        fxpDataTypeProp const& type = aArray.type;
        // Usual values fill either the whole word or at most half of it, where products of two
        // have room. With usual = 4, 60 bits are shifted out, which yields -8 to 7 if signed and 0
        // to 15 if not.
        const int length = std::min(type.wordLength, 64), usual = oneIn(3) ? length : between(1, (length + 1) / 2);
        const int rarity = anyOf({3, 100, 100000, 100000});
        const bool hasJunk = oneIn(4) && length < 64, hasNegatives = oneIn(2);
        for (std::size_t part = 0; part < aArray.parts(); ++part) {
            const bool isRare = oneIn(rarity);
            std::uint64_t bits = fRandom();
            if (isRare) bits = anyOf<std::uint64_t>({0, ~0ULL, 1ULL << 63, ~0ULL >> 1, bits, bits});
            const int spare = 64 - (isRare ? length : usual);
            Int128 stored = isSigned(type) ? Int128(std::int64_t(bits) >> spare) : Int128(bits >> spare);
            // Changes bits above the word and leaves the value alone: a 12-bit word in two bytes
            // gets four random bits on top.
            if (hasJunk) stored ^= Int128(fRandom()) << length;

            char* const place = aCall.memory.data() + aArray.offset + part * aArray.partSize();
            std::memcpy(place, &stored, aArray.partSize());
            if (!isDoubleMode(type) && !isSingleMode(type)) continue;
            constexpr double kInfinity = std::numeric_limits<double>::infinity();
            constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
            // A number of up to 63 bits times 2^-70 to 2^-55 has a magnitude of at most 2^8. The
            // exponent is drawn for each value, so sums have to round. Among the rare values,
            // 1e-310 is subnormal as a double, 1e-42 as a single, and 3e38 has an infinite square
            // as a single.
            const double value = isRare ? anyOf({0.0, -0.0, kInfinity, -kInfinity, kNan, 1e-310, 3e38, 1e-42, 2.5})
                                        : std::ldexp(double(std::int64_t(bits >> !hasNegatives)), between(-70, -55));
            const float single = float(value);
            std::memcpy(place, isDoubleMode(type) ? static_cast<void const*>(&value) : &single, aArray.partSize());
        }
    }

    void drawMemory(Call& aCall)
    {
        Array &out = aCall.out, &last = aCall.isBinary() ? aCall.second : aCall.first;
        std::size_t end = 0;
        for (Array* const array : {&aCall.first, &aCall.second, &out}) {
            // Rounds up to a multiple of 16 that leaves at least 16 bytes free: an end of 5 gives
            // 32. One array in ten starts a byte later, at an odd offset. The gaps belong to the
            // compared memory, so a write into them by one road shows.
            array->offset = (end + 31) / 16 * 16 + oneIn(10);
            end = array->offset + array->bytes();
        }
        // Row-major calls get no overlap because their element road reads a copy of the input. The
        // output and the last input end up at or above the old place of that input, so the first
        // of two inputs, which lies below, stays clear of them.
        if (oneIn(4) && !aCall.isRowMajor) {
            const std::size_t touching = last.offset + last.bytes();
            out.offset =
                anyOf({last.offset, last.offset, last.offset, last.offset + last.partSize(), touching, touching - 1});
            if (oneIn(6)) std::swap(out.offset, last.offset);
        }
        aCall.memory.assign(std::max(out.offset + out.bytes(), last.offset + last.bytes()) + 16, 99);
        // The output is filled first, so that bytes shared with an input hold input values.
        for (Array const* const array : {&out, &aCall.first, &aCall.second}) drawValues(aCall, *array);
    }

    void drawClient(Call& aCall)
    {
        using enum Temper;
        aCall.temper = anyOf({absent, listens, listens, listens, holdsError, returnsError, throws});
        aCall.patience = anyOf({1, 2, 5, 40});
        aCall.logging = anyOf({Logging::counts, Logging::counts, Logging::counts, Logging::values, Logging::values,
                               Logging::dataManager});
        aCall.hardware = between(0, 2);
        aCall.netSlopeMethod = between(0, 2);
        aCall.constantLevel = oneIn(6) ? between(1, 2) : 0;
        aCall.sharesEvents = oneIn(2);
        aCall.betterSlopes = oneIn(4) ? 0 : TSFEAT_BetterSlopeQuantization->value();
        aCall.strictSingle = oneIn(2);

        // The logging type reads the same bits in another way, or reads fewer of them.
        fxpDataTypeProp& type = aCall.loggingType = aCall.out.type;
        if (!isFixedPoint(type) || !oneIn(5)) return;
        if (oneIn(2)) type.fixedExponent += 3, type.bias += 1.5;
        if (oneIn(2)) type.isSigned = !isSigned(type);
        // Keeps the container as large as it was: 12 bits may become 11, but 17 stay, as 16 would
        // fit into fewer bytes, and 1 does not become 0.
        if (oneIn(2) && type.wordLength % 8 != 1) --type.wordLength;
    }

    const Operation fOperation;
    std::mt19937_64 fRandom;
    Call fLast = {};
    bool fHasTypes = false;
};

std::size_t hashOf(std::vector<char> const& aMemory)
{
    return std::hash<std::string_view>()({aMemory.data(), aMemory.size()});
}

/// Everything that can be seen of a call.
struct Outcome {
    std::vector<char> memory;
    std::string reports; ///< a letter for each, and for some what the client saw at that moment
    std::string end;     ///< how the call ended, and the log then
    std::vector<std::uint64_t> managedValues;
};

/// Writes down what it hears, and stops as the call says. It lets failed checks pass.
struct Witness final : TestClient {
    // Keeps references, so the call and the outcome must outlive the client. outcome.memory is the
    // very buffer the operation works in, which lets hear see results that are half done.
    Witness(Call const& aCall, Outcome& aOutcome) : call(aCall), outcome(aOutcome)
    {
        const fxpProdHardware targets[] = {{HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO},
                                           {HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_FLOOR},
                                           {HW_MICROPROCESSOR, 8, 16, 16, 32, HW_ROUND_FLOOR}};
        setProductionHardware(targets[call.hardware]);
        table.precisionLoss = table.overflow = call.constantLevel;
    }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
    {
        return FxpUseDivisionForNetSlopeComputation(call.netSlopeMethod);
    }
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return &access; }

    // Holds from the report numbered patience onwards, not for that one alone.
    bool isOutOfPatience(Temper aTemper) const { return call.temper == aTemper && heard >= call.patience; }
    int level() const { return isOutOfPatience(Temper::returnsError) ? 2 : 0; }
    int getDiagnosticSetting_Overflow() const override { return level(); }
    int getDiagnosticSetting_Saturation() const override { return level(); }
    int getDiagnosticSetting_DivByZero() const override { return level(); }

    void handleOverflowWrap() override { hear('w'); }
    void handleSaturationToMin() override { hear('s'); }
    void handleSaturationToMax() override { hear('S'); }
    void handleDivisionByZero() override { hear('z'); }
    // A diagnostic is noted but not counted in heard, so it uses up no patience. It is dropped at
    // level 0 and left to the operation otherwise.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        outcome.reports += 'd';
        if (level() == 0) tssvDiscardDiagnostic(aDiagnostic);
    }
    void hear(char aEvent)
    {
        // Each event leaves its letter, but the memory is hashed and the log written out just for
        // the first four and for each 61st, which limits the cost in calls with thousands of
        // reports. Stopping comes last, so the report that stops the call is in the outcome as
        // well.
        outcome.reports += aEvent;
        if (++heard < 5 || heard % 61 == 0)
            outcome.reports += ' ' + std::to_string(hashOf(outcome.memory)) + ' ' + logText() + '\n';
        if (isOutOfPatience(Temper::holdsError)) setHoldErrorFlag();
        if (isOutOfPatience(Temper::throws)) throw heard;
    }
    std::string logText()
    {
        fxpLogStruct_tag const& log = *getFxpLogs();
        std::ostringstream text;
        // Hexadecimal output gives doubles exactly and shows the sign of a zero, so a minimum of
        // -0 differs from one of 0.
        text << std::hexfloat << log.minimum << ' ' << log.maximum << ' ' << log.alwaysInteger << ' ' << log.zeros
             << ' ' << log.overflows << ' ' << log.saturations << ' ' << log.divisionsByZero;
        for (FxpHistogramBin const& bin : log.histogram)
            text << ' ' << bin.exponent << ':' << bin.positive << ':' << bin.other;
        return text.str();
    }

    Call const& call;
    Outcome& outcome;
    ConstantLevels table;
    // Holds the address of table, which is declared before it. It is mutable because the const
    // getter hands out a non-const pointer.
    mutable _tsDataTypeAccess_tag access{&table};
    int heard = 0;
};

tssvDiagnosticImpl* operate(Call const& aCall, fxpBlockProperties* aBlock, void* aOut,
                            fxpArrayProp_tag const* aOutArray, void const* aFirst, fxpArrayProp_tag const* aFirstArray,
                            void const* aSecond, fxpArrayProp_tag const* aSecondArray)
{
    // Extra arguments such as the dimension go before the choices here and after them in binary,
    // following the signatures of the functions called.
    const auto unary = [&](auto aFunction, auto... aMore) {
        return aFunction(aBlock, aOut, aOutArray, aFirst, aFirstArray, aMore..., &aCall.choices);
    };
    const auto binary = [&](auto aFunction, auto... aMore) {
        return aFunction(aBlock, aOut, aOutArray, aFirst, aFirstArray, aSecond, aSecondArray, &aCall.choices, aMore...);
    };
    switch (aCall.operation) {
    case convert: return unary(fxpConvert);
    case negate: return unary(fxpUnaryMinus);
    case add: return unary(fxpAccumPos);
    case subtract: return unary(fxpAccumNeg);
    case sumRuns: return unary(fxpSumPosCollapse, aCall.dimension);
    case addRuns: return unary(fxpAccumPosCollapse, aCall.dimension);
    case subtractRuns: return unary(fxpAccumNegCollapse, aCall.dimension);
    case squareMagnitudes: return unary(fxpMagSquared);
    case reciprocal: return unary(fxpReciprocal);
    case multiply: return binary(fxpMultiply);
    case multiplyAccumulate: return binary(fxpMultiplyAccum);
    case dotProduct: return binary(fxpDotProduct);
    case matrixProduct: return binary(fxpMultiplyMatrix, aCall.storesDirectly);
    case matrixAccumulate: return binary(fxpMultiplyMatrixAccum);
    case divide: break;
    }
    return binary(fxpDivide);
}

/// Of two NaNs that meet in a sum or a product, the compiler chooses which one comes out.
template <class Float> void unifyNaNs(char* aParts, std::size_t aCount)
{
    // Parts are copied out because they may start at an odd address. All ones is a NaN again, so
    // the rewritten parts stay what they were and agree bit for bit.
    for (char* part = aParts; part != aParts + aCount * sizeof(Float); part += sizeof(Float)) {
        Float value;
        std::memcpy(&value, part, sizeof value);
        if (std::isnan(value)) std::memset(part, 0xff, sizeof value);
    }
}

Outcome outcomeOf(Call const& aCall, bool aTakesElementRoad)
{
    // These have to be named locals, as temporaries would end with their statement, before the
    // operation runs.
    const TsScopedValue sharesEvents(*TSFEAT_FxpSharedDiagnosticReport, aCall.sharesEvents),
        betterSlopes(*TSFEAT_BetterSlopeQuantization, aCall.betterSlopes),
        strictSingle(*TSFEAT_StrictSingleMath, aCall.strictSingle),
        usesManager(*TSFEAT_DataManagerInstrumentation, aCall.logging == Logging::dataManager);
    Outcome outcome;
    outcome.memory = aCall.memory;
    char* const memory = outcome.memory.data();
    fxpArrayProp_tag out = aCall.out.descriptor(), first = aCall.first.descriptor(), second = aCall.second.descriptor();
    out.loggingDataType = &aCall.loggingType;
    out.isRowMajor = aCall.isRowMajor;

    void const* firstData = memory + aCall.first.offset;
    std::vector<char const*> table;
    std::vector<char> spread;
    const std::size_t size = first.elementSize;
    // With two inputs or row-major order, the first input is copied with a gap after each part:
    // 4-byte parts go to 0, 8 and 16, with an elementSize of 8. A copy would miss what the output
    // writes over its input, so this form relies on drawMemory keeping the first input apart from
    // the output in these calls.
    if (aTakesElementRoad && (aCall.isBinary() || aCall.isRowMajor)) {
        spread.resize(2 * aCall.first.bytes());
        for (std::size_t part = 0; part < aCall.first.parts(); ++part)
            std::memcpy(&spread[2 * part * size], memory + aCall.first.offset + part * size, size);
        first.elementSize *= 2;
        firstData = spread.data();
    } else if (aTakesElementRoad) {
        // With one input the table points into the memory of the call itself, so an output that
        // overwrites the input affects later elements here too.
        for (std::size_t index = 0; index < first.numElements; ++index)
            table.push_back(memory + aCall.first.offset + index * size * (aCall.first.isComplex ? 2 : 1));
        first.isDiscontiguous = 1;
        firstData = table.data();
    }

    auto& manager = IRInstrumentation::DataManager::getInstance();
    fxpBlockProperties block;
    Witness* const client = new Witness(aCall, outcome);
    block.setFxpClientProp(client);
    fxpLogStruct_Init(&block, aCall.logging == Logging::counts ? 2 : 1, aCall.logging == Logging::dataManager);
    try {
        // Without a block the witness hears nothing, and its log stays as it was initialised;
        // memory and diagnostic then decide the comparison.
        tssvDiagnosticImpl* diagnostic =
            operate(aCall, aCall.temper == Temper::absent ? nullptr : &block, memory + aCall.out.offset, &out,
                    firstData, &first, memory + aCall.second.offset, &second);
        // A diagnostic outranks the hold flag in this text. The log is appended after an exception
        // too, so both roads must have logged alike up to the throw.
        outcome.end = diagnostic != nullptr ? "diagnostic " : client->getHoldErrorFlag() ? "held " : "done ";
        tssvDiscardDiagnostic(diagnostic);
    } catch (int) {
        outcome.end = "thrown ";
    }
    outcome.end += client->logText();
    if (aCall.logging == Logging::dataManager) {
        // NaNs are recorded as 1 because their bits may differ between the roads. Other values
        // keep theirs, so 0 and -0 stay apart.
        for (const double value :
             manager.entry(manager.getLoggingIDGivenKey(client->getFxpLogs()->dataManagerId)).values)
            outcome.managedValues.push_back(std::isnan(value) ? 1 : std::bit_cast<std::uint64_t>(value));
        manager.reset();
    }
    // Conversions, negations, reciprocals and quotients are left out, so their NaNs must agree bit
    // for bit.
    if (aCall.operation > negate && aCall.operation != reciprocal && aCall.operation != divide) {
        if (isDoubleMode(aCall.out.type)) unifyNaNs<double>(memory + aCall.out.offset, aCall.out.parts());
        if (isSingleMode(aCall.out.type)) unifyNaNs<float>(memory + aCall.out.offset, aCall.out.parts());
    }
    return outcome;
}

struct FastRoads : testing::TestWithParam<Operation> {};

TEST_P(FastRoads, LeaveWhatTheElementRoadLeaves)
{
    constexpr int kCalls = 4000;
    RandomCalls calls(GetParam());
    // The first difference ends the test for this operation. Its index leads back to the call,
    // because the seed is fixed and the calls are drawn in sequence.
    for (int index = 0; index < kCalls; ++index) {
        const Call call = calls.next();
        const Outcome fast = outcomeOf(call, false), slow = outcomeOf(call, true);
        const auto [differing, other] = std::ranges::mismatch(fast.memory, slow.memory);
        ASSERT_EQ(differing, fast.memory.end())
            << "call " << index << ", byte " << differing - fast.memory.begin() << call;
        ASSERT_EQ(fast.reports, slow.reports) << "call " << index << call;
        ASSERT_EQ(fast.end, slow.end) << "call " << index << call;
        ASSERT_EQ(fast.managedValues, slow.managedValues) << "call " << index << call;
    }
}
INSTANTIATE_TEST_SUITE_P(Random, FastRoads,
                         testing::Values(convert, negate, add, subtract, sumRuns, addRuns, subtractRuns,
                                         squareMagnitudes, reciprocal, multiply, multiplyAccumulate, dotProduct,
                                         matrixProduct, matrixAccumulate, divide));

// Repeated or in place, the input of a fast conversion goes through a buffer that holds words of up to 128 bits.
TEST(LongWordsOffTheFastRoads, AreCopiedWhole)
{
    // Each word has 4 * 64 = 256 bits, twice what the buffer holds. The output starts at zero, so
    // chunks that were not copied would show as 0 instead of 7.
    constexpr std::uint64_t kCount = 1024, kChunks = 4;
    Array one, many;
    one.type = many.type = makeFixedPoint(false, 64 * kChunks);
    one.shape({1}), many.shape({kCount});
    const fxpArrayProp_tag inArray = one.descriptor(), outArray = many.descriptor();
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    const std::vector<std::uint64_t> in(kChunks, 7);
    std::vector<std::uint64_t> out(kCount * kChunks);
    EXPECT_EQ(fxpConvert(nullptr, out.data(), &outArray, in.data(), &inArray, &choices), nullptr);
    EXPECT_EQ(out, std::vector<std::uint64_t>(kCount * kChunks, 7));
}

// Element by element the log sees 1, 0, -0 and 5. Logging all terms before all sums would put the -0 first.
TEST(FloatingFastRoads, LogTheFirstOfTwoZerosAsTheMinimum)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 1, false);
    // The sums are -1 + 1 = 0 and 5 + -0 = 5. A -0 that arrives after the 0 is not less than it
    // and leaves the minimum alone.
    ValueArray out(kDoubleType, {-1.0, 5.0}), in(kDoubleType, {1.0, -0.0});
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    EXPECT_EQ(fxpAccumPos(&block, out.data(), &out.fTag, in.data(), &in.fTag, &choices), nullptr);
    // The bits are compared because 0.0 == -0.0 holds and would accept either zero.
    EXPECT_EQ(std::bit_cast<std::uint64_t>(block.log().minimum), 0U);
}

// The imaginary part of 2 / NaN is 0, in the log too.
TEST(FloatingFastRoads, LogTheZeroThatTheyStoreBesideANaN)
{
    TestBlock block;
    fxpLogStruct_Init(&block, 1, false);
    // Two numbers 2 + 0i are divided by two real NaNs. The output starts at 1, so a 0 in it must
    // come from the division.
    ValueArray out(kDoubleType, {1.0, 1.0, 1.0, 1.0}, true), in(kDoubleType, {2.0, 0.0, 2.0, 0.0}, true),
        nans(kDoubleType, {std::nan(""), std::nan("")});
    const fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    EXPECT_EQ(fxpDivide(&block, out.data(), &out.fTag, in.data(), &in.fTag, nans.data(), &nans.fTag, &choices),
              nullptr);
    EXPECT_EQ(out.values()[1], 0.0);
    // One zero for the imaginary part of each of the two quotients; the real parts are NaN.
    EXPECT_EQ(block.log().zeros, 2U);
}

} // namespace
