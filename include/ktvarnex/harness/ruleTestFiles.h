#pragma once

#include <ktplatform/options.h>
#include <ktvarnex/UnifiedDatatypeRules/Signal.h>
#include <ktvarnex/export.h>
#include <ktvarnex/harness/FxpClientInternalTest.h>
#include <ktvarnex/type_basic/dataType.h>

#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <vector>

/// Test cases for the data-type rules, read from JSON files. The caller runs them.
///
/// Each member of a file's top-level array or object is one record, or an array of records. A type is written as
/// "fixdt(1, 16, 4)", "sfix16_En4" or "fixdt('sfix16_En4')" (see `typeParsing.h`); "default" stands for no type.
///
/// An empty path reads nothing. The first failure ends a call, and the records before it stay loaded:
///     std::runtime_error      the file cannot be opened
///     json_parser_error       it is not JSON, or is nested more than 100 levels deep
///     ptree_bad_path          a required key is missing
///     ptree_bad_data          a "size" is not an unsigned integer, or a port's "op" is not one character
///     std::out_of_range       "hw" names no client
///     std::logic_error        a type or a mode is unknown, or an object stands in place of an array
/// `json_parser_error` and the two `ptree` exceptions are those of Boost's property tree.

/// The cases of blocks, each on a named hardware:
///
///     {"rule_inputs": {"port_inputs": [{"dt": "int8", "size": [2, 3], "op": "+"}, {"dt": "uint8", "op": "-"}]},
///      "rule_outputs": {"dt_out": "int16", "dt_acc": "int32"}, "hw": "arm", "rnd": "floor", "ov": "wrap"}
namespace DatatypeRulesTest {

struct input_t {
    DatatypeRules::SignalType dt;
    ktvarnex::SignalDimensions size; ///< 1 by 1 when the key is absent
    char op = 0;
};

struct testcase_t {
    std::vector<input_t> port_inputs;
    /// The members of "rule_inputs" that name a type. Here and in the outputs, the first member of a name counts.
    std::map<std::string, DatatypeRules::SignalType> rule_inputs;
    std::map<std::string, DatatypeRules::SignalType> rule_outputs;
    fxpDataTypeProp dt_out = ktvarnex::makeFixedPoint(true, 16);
    DatatypeRules::SignalType dt_acc;
    std::int32_t apply_to_dim = 1;
    std::string hw;
    FxpClientInternalTest* client = nullptr; ///< an element of the map of clients, which must outlive the case
    /// Required: "wrap" or "sat".
    fxpModeOverflow ov = FXP_OVERFLOW_WRAP;
    /// Required: "floor", "ceil", "zero", "near", "nearcv", "convergent" or "simplest".
    fxpModeRounding rnd = FXP_ROUND_ZERO;
    /// "local", "scaled_doubles", "true_doubles", "true_singles", "off", "ignore", or "unknown", which is stored as 6
    /// and acts as "off".
    FixPtDataTypeOverride dto_mode = FixPtDataTypeOverride::Local;
    /// "numeric_types", "float" or "fixed".
    FixPtDataTypeOverrideAppliesTo dto_applies_to = FixPtDataTypeOverrideAppliesTo::NumericTypes;
};

/// Adds a client for each record whose name the map doesn't have yet:
///
///     {"name": "arm", "type": "micro", "char": 8, "short": 16, "int": 32, "long": 64}
///
/// Any other "type" makes an ASIC. A width that is absent or not an unsigned integer counts as 0.
KTVARNEX_API void load_test_hardware(std::string const& aPath, std::map<std::string, FxpClientInternalTest>* aClients);

/// Appends the file's cases. Load the hardware first.
KTVARNEX_API void load_test_data(std::string const& aPath, std::map<std::string, FxpClientInternalTest>* aClients,
                                 std::list<testcase_t>* aCases);

} // namespace DatatypeRulesTest

/// The cases of the host language's fixed-point objects, which name no hardware:
///
///     {"rule_inputs": {"port_inputs": [{"dt": "int8", "complex": false}, {"dt": "uint8", "size": [2, 3]}]},
///      "arch_prod": "int16", "dt_out": "int16", "op": "*", "rnd": "Floor", "ov": "saturate"}
namespace FiDatatypeRulesTest {

struct input_t {
    DatatypeRules::SignalType dt;
    ktvarnex::SignalDimensions size; ///< 1 by 1 when the key is absent
    ktboost::logic::tribool complex = ktboost::logic::indeterminate;
};

struct testcase_t {
    std::vector<input_t> port_inputs;
    DatatypeRules::SignalType arch_sum;
    DatatypeRules::SignalType arch_prod;
    std::uint64_t max_word_length = 65535; ///< no key sets it
    /// Required: "wrap" or "saturate".
    fxpModeOverflow ov = FXP_OVERFLOW_WRAP;
    /// Required: "Floor", "Ceiling", "Zero", "Nearest", "Round", "Convergent" or "Simplest".
    fxpModeRounding rnd = FXP_ROUND_ZERO;
    /// "+" (also when the key is absent), "-" or "*". Any other text divides.
    DatatypeRules::PortOperator op;
    std::int32_t apply_to_dim = 2;
    fxpDataTypeProp dt_out = ktvarnex::makeFixedPoint(true, 16);
};

/// Appends the file's cases.
KTVARNEX_API void load_test_data(std::string const& aPath, std::list<testcase_t>* aCases);

} // namespace FiDatatypeRulesTest
