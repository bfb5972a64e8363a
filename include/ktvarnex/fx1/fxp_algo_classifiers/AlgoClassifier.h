#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstddef>
#include <cstdint>
#include <vector>

namespace FXP {

/// Tells whether an addition or subtraction that is built from casts may be replaced by a simpler form.
/// `AlgoClassifierBuilder` describes the algorithm and creates its classifier.
///
/// Each check keeps its answer in its fail code and analyses only while that is `UNKNOWN`. The checks write the
/// object, so it serves one thread at a time.
class KTVARNEX_API AlgoClassifier {
public:
    /// Where a check found the obstacle.
    enum DiagnosticsT : std::int32_t {
        FAIL_INPUT1 = 0,      ///< the type or a cast of port 0
        FAIL_INPUT2 = 1,      ///< the type or a cast of port 1
        FAIL_NO_IDEAL = 2,    ///< no fixed-point type holds the exact result
        FAIL_ACCUMULATOR = 3, ///< the accumulator does not hold the inputs or the exact result
        FAIL_OUTPUT = 4,      ///< the casts from the exact result to the output are not one cast
        FAIL_BIAS = 6,        ///< the accumulator's bias is not the sum or difference of the inputs' biases
        UNKNOWN = 7,
        PASS = 8,
    };

    virtual ~AlgoClassifier() = 0;

    /// Cast after operation: whether the algorithm gives what the exact sum or difference gives when it is cast once
    /// into the output type, with the output overflow mode and any of the output rounding modes. A "no" may be too
    /// cautious.
    virtual bool checkCAO() = 0;

    /// Cast before operation: whether the algorithm only casts its inputs into the accumulator and operates there. At
    /// most one output cast may follow.
    virtual bool checkCBO() = 0;

    /// The type in which a port's stored integer is read, once all reinterpretations of its chain are folded into it.
    /// Throws `std::out_of_range` for a port other than 0 or 1.
    virtual fxpDataTypeProp const& getAlgoInputType(std::size_t aPort) const = 0;

    /// The type of the last cast. A reinterpretation after it changes no stored integer and does not show here.
    virtual fxpDataTypeProp const& getAlgoOutputType() const = 0;

    /// The modes are those that the latest analysis found; before any, those of the last cast.
    virtual fxpModeOverflow const& getAlgoOutputOvMode() const = 0;
    /// Rounding modes that all give the same results, the cheapest first. Empty when a type is not supported.
    virtual std::vector<fxpModeRounding> const& getAlgoOutputRndMode() const = 0;

    DiagnosticsT getCAOFailCode() const { return fCAOFailureCode; }
    DiagnosticsT getCBOFailCode() const { return fCBOFailureCode; }
    void setCAOFailCode(DiagnosticsT const& aCode) { fCAOFailureCode = aCode; }
    void setCBOFailCode(DiagnosticsT const& aCode) { fCBOFailureCode = aCode; }
    void setFailCode(DiagnosticsT const& aCode) { fCAOFailureCode = fCBOFailureCode = aCode; }

    /// The code that blames the cast chain of a port.
    static DiagnosticsT inputCCFailCodeEnum(std::size_t aPort) { return aPort == 0 ? FAIL_INPUT1 : FAIL_INPUT2; }

protected:
    DiagnosticsT fCAOFailureCode = UNKNOWN;
    DiagnosticsT fCBOFailureCode = UNKNOWN;
};

} // namespace FXP
