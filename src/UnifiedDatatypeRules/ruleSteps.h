#pragma once

#include "fx1/fxp_data/raise.h"
#include "ownNames.h"

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/dataTypeUtil/ruleUtilities.h>
#include <ktvarnex/fx1/fxp_data/messages.h>
#include <ktvarnex/type_basic/dataType.h>

#include <bit>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

/// Small steps that rules of all kinds share.
namespace DatatypeRules {

/// Throws `fxpGeneralMsg` for input that a rule cannot handle.
[[noreturn]] inline void refuse(char const* aReason) { FXP::raise(TessarilFixedPoint::data::fxpGeneralMsg(aReason)); }

/// Narrows a computed word length or exponent. Throws if no data type can carry it.
inline int checkedInt(std::int64_t aNumber)
{
    if (!std::in_range<int>(aNumber)) refuse("The word length or the fixed exponent of the result is too large.");
    return int(aNumber);
}

/// Returns the client, for a rule that needs the target's hardware. Throws when there is none.
inline std::shared_ptr<VarnexClientInterface> requiredClient(DatatypeRulesCommonAttributes const& aAttributes)
{
    std::shared_ptr<VarnexClientInterface> client = aAttributes.getClient();
    if (client == nullptr) refuse("The rule needs a client to know the target's hardware.");
    return client;
}

/// Returns the type after the model's data-type override.
inline fxpDataTypeProp applyOverride(fxpDataTypeProp aType, DatatypeRulesCommonAttributes const& aAttributes)
{
    fxpDataTypeAdjustForDTOverIfNecessary(aAttributes.getClient().get(), aType, aAttributes.getDTOSetting(),
                                          aAttributes.getDTOAppliesTo());
    return aType;
}

inline bool isDivideInput(Signal const& aInput) { return aInput.Operator() == MulDivOperator::DIVIDE; }
inline bool isMinusInput(Signal const& aInput) { return aInput.Operator() == FXP_SIGN_MINUS; }

/// Returns the bias of a sum of inputs whose types are known. A single input is added `aAddends` times.
inline double biasOfSum(PortProperties const& aInputs, unsigned long aAddends)
{
    double bias = 0.0;
    for (Signal const& input : aInputs) bias += isMinusInput(input) ? -input.DataType()->bias : input.DataType()->bias;
    return aInputs.size() == 1 ? bias * double(aAddends) : bias;
}

/// One property of every input, in the order of the ports.
template <class Value> std::vector<Value> collect(PortProperties const& aInputs, Value const& (Signal::*aGet)() const)
{
    std::vector<Value> values;
    for (Signal const& input : aInputs) values.push_back((input.*aGet)());
    return values;
}

/// Returns how many carry bits a sum of `aCount` addends needs; 0 for a count of 0 or 1.
inline int ceilLog2(unsigned long aCount) { return aCount < 2 ? 0 : int(std::bit_width(aCount - 1)); }

/// The end of a word that stays in place when its length changes.
enum class KeptEnd { LeastSignificant, MostSignificant };

inline fxpDataTypeProp changeWordLength(fxpDataTypeProp aType, int aWordLength, KeptEnd aKept)
{
    if (aKept == KeptEnd::MostSignificant)
        aType.fixedExponent = checkedInt(std::int64_t{aType.fixedExponent} + aType.wordLength - aWordLength);
    aType.wordLength = aWordLength;
    return aType;
}

/// The one object of a stateless rule, made on first use.
template <class Rule> std::shared_ptr<Rule> sharedInstance()
{
    static const std::shared_ptr<Rule> instance = std::make_shared<Rule>();
    return instance;
}

} // namespace DatatypeRules
