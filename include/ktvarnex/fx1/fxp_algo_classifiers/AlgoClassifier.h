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
/// Each check caches its answer in its fail code, and runs its analysis only while that code is `UNKNOWN`. The checks
/// modify the object, so only one thread may use it at a time.
class KTVARNEX_API AlgoClassifier {
public:
    /// The result of a check: which part of the algorithm made it fail, or that it passed or is still undecided.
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

    /// "Cast after operation": returns whether the algorithm gives the same results as the exact sum or difference cast
    /// once into the output type, with the output overflow mode and any of the output rounding modes. True is a
    /// guarantee; false may be conservative.
    virtual bool checkCAO() = 0;

    /// "Cast before operation": returns whether the algorithm only casts its inputs into the accumulator and operates
    /// there. At most one output cast may follow. For floating-point algorithms the two checks are not independent: a
    /// failure of one can set the fail code of the other.
    virtual bool checkCBO() = 0;

    /// The type in which a port's stored integer is read, once all reinterpretations of its chain are folded into it.
    /// Throws `std::out_of_range` for a port other than 0 or 1.
    virtual fxpDataTypeProp const& getAlgoInputType(std::size_t aPort) const = 0;

    /// The type of the last output cast, or the accumulator if there is none. A final reinterpretation changes no
    /// stored integer and is not reflected here.
    virtual fxpDataTypeProp const& getAlgoOutputType() const = 0;

    /// The two mode getters return what the latest check found. Before any check they return the modes of the last
    /// output cast, or of the operation if there is none.
    virtual fxpModeOverflow const& getAlgoOutputOvMode() const = 0;
    /// Rounding modes that all give the same results, the cheapest first. Empty when a type is not supported.
    virtual std::vector<fxpModeRounding> const& getAlgoOutputRndMode() const = 0;

    DiagnosticsT getCAOFailCode() const { return fCAOFailureCode; }
    DiagnosticsT getCBOFailCode() const { return fCBOFailureCode; }
    void setCAOFailCode(DiagnosticsT const& aCode) { fCAOFailureCode = aCode; }
    void setCBOFailCode(DiagnosticsT const& aCode) { fCBOFailureCode = aCode; }
    void setFailCode(DiagnosticsT const& aCode) { fCAOFailureCode = fCBOFailureCode = aCode; }

    /// Returns the fail code for a fault in the type or the cast chain of a port.
    static DiagnosticsT inputCCFailCodeEnum(std::size_t aPort) { return aPort == 0 ? FAIL_INPUT1 : FAIL_INPUT2; }

protected:
    DiagnosticsT fCAOFailureCode = UNKNOWN;
    DiagnosticsT fCBOFailureCode = UNKNOWN;
};

} // namespace FXP
