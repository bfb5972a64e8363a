/*
 * Provides mock blocks whose client, inputs and override settings are set directly by a test.
 * Mock_TsBlock keeps one Signal for each input, and its getters each gather one property of all
 * inputs, in input order. Mock_ProductBase fixes the override settings, and Mock_GainBlock holds a
 * gain and its bounds as Mock_ParameterValue matrices.
 */
#include <ktvarnex/harness/mockBlocks.h>

#include "UnifiedDatatypeRules/ruleSteps.h"
#include "ownNames.h"

#include <ktvarnex/harness/MockBlockClientProxy.h>

#include <stdexcept>
#include <utility>

namespace DatatypeRules {

using Complex = std::complex<double>;

// Returns the pointer so that the test fits into an initializer or an assignment and runs before
// anything is stored.
static std::shared_ptr<VarnexClientInterface> notNull(std::shared_ptr<VarnexClientInterface> aClient)
{
    if (aClient == nullptr) throw std::invalid_argument("A mock block needs a client.");
    return aClient;
}

MockBlockClientProxy::MockBlockClientProxy(std::shared_ptr<VarnexClientInterface> aClient)
    : fClient(notNull(std::move(aClient)))
{
}

Mock_TsBlock::Mock_TsBlock(std::shared_ptr<VarnexClientInterface> aClient, FixPtDataTypeOverride aOverride,
                           FixPtDataTypeOverrideAppliesTo aAppliesTo, FixedOpFloatingYields aMixedResult)
    : fClient(std::move(aClient)), fOverride(aOverride), fOverrideAppliesTo(aAppliesTo), fMixedResult(aMixedResult)
{
    // Uses fClient because aClient has been moved from and is empty by now. The proxy's
    // constructor throws on a null client, so a block cannot be constructed without one.
    fBlockProperties.setFxpClientProp(new MockBlockClientProxy(fClient));
}

Mock_TsBlock::~Mock_TsBlock() = default;

// A null client throws before the assignment, so the block keeps the client it had.
void Mock_TsBlock::setClient(std::shared_ptr<VarnexClientInterface> aClient) { fClient = notNull(std::move(aClient)); }

void Mock_TsBlock::setDTOSettings(FixPtDataTypeOverride aOverride, FixPtDataTypeOverrideAppliesTo aAppliesTo)
{
    fOverride = aOverride;
    fOverrideAppliesTo = aAppliesTo;
}

void Mock_TsBlock::setInput(unsigned long aIndex, SignalType const& aType, PortOperator const& aOperator,
                            SignalDimensions const& aDimensions, boost::tribool aIsComplex,
                            boost::tribool aIsVariableSize)
{
    setInput(aIndex, Signal(aType, aOperator, aDimensions, aIsComplex, aIsVariableSize, {}));
}

// The current number of inputs is the index just past the last one, so the new input goes to the
// end.
void Mock_TsBlock::addInput(SignalType const& aType, PortOperator const& aOperator, SignalDimensions const& aDimensions,
                            boost::tribool aIsComplex, boost::tribool aIsVariableSize)
{
    setInput(fInputs.size(), aType, aOperator, aDimensions, aIsComplex, aIsVariableSize);
}

std::vector<SignalType> Mock_TsBlock::getInputTypes() const { return collect(fInputs, &Signal::DataType); }
std::vector<PortOperator> Mock_TsBlock::getInputOperators() const { return collect(fInputs, &Signal::Operator); }
std::vector<SignalDimensions> Mock_TsBlock::getInputSizes() const { return collect(fInputs, &Signal::Dimensions); }
std::vector<boost::tribool> Mock_TsBlock::getInputComplexities() const { return collect(fInputs, &Signal::IsComplex); }
std::vector<boost::tribool> Mock_TsBlock::getInputHasVariableDimensions() const
{
    return collect(fInputs, &Signal::IsVariableSize);
}

std::vector<SignalRange> Mock_TsBlock::getInputRanges() const
{
    std::vector<SignalRange> ranges;
    for (Signal const& input : fInputs) {
        // The type must be known before its word length may be read. Beyond FXP_MAX_BITS no fat
        // value can hold the stored integer, so the range is not computed.
        const bool hasNoValues = input.isTypeKnown() && input.DataType()->wordLength > FXP_MAX_BITS;
        // An empty range still takes its place in the list, so that index 2 means the same input
        // here as in the other getters.
        ranges.push_back(hasNoValues ? SignalRange() : input.Range());
    }
    return ranges;
}

Mock_ProductBase::Mock_ProductBase(std::shared_ptr<VarnexClientInterface> aClient)
    : Mock_TsBlock(std::move(aClient), FixPtDataTypeOverride::Local, FixPtDataTypeOverrideAppliesTo::NumericTypes,
                   FixedOpFloatingYields::FloatingPoint)
{
}

// The element type has to be named by the caller, because aValues may be a scalar, a column or a
// list of rows. The matching constructor then decides the shape: a vector of 3 values becomes a 3
// by 1 matrix.
template <class Element, class Values> static std::shared_ptr<Mock_ParameterValue_Base> matrixOf(Values const& aValues)
{
    return std::make_shared<Mock_ParameterValue<Element>>(aValues);
}

// Each call creates a new matrix and replaces the pointer, whatever element type the gain had
// before.
void Mock_GainBlock::setGainParameterValue(double const& aValue) { fValue = matrixOf<double>(aValue); }
void Mock_GainBlock::setGainParameterValue(std::vector<double> const& aColumn) { fValue = matrixOf<double>(aColumn); }
void Mock_GainBlock::setGainParameterValue(std::vector<std::vector<double>> const& aRows)
{
    fValue = matrixOf<double>(aRows);
}
void Mock_GainBlock::setGainParameterValue(Complex const& aValue) { fValue = matrixOf<Complex>(aValue); }
void Mock_GainBlock::setGainParameterValue(std::vector<Complex> const& aColumn) { fValue = matrixOf<Complex>(aColumn); }
void Mock_GainBlock::setGainParameterValue(std::vector<std::vector<Complex>> const& aRows)
{
    fValue = matrixOf<Complex>(aRows);
}
// Keeps int as the element type, so getValueCx gives an array of class cxINT32_CLASS instead of
// cxDOUBLE_CLASS.
void Mock_GainBlock::setGainParameterValue(int const& aValue) { fValue = matrixOf<int>(aValue); }

// Bounds are scalars and become 1 by 1 matrices. They are not compared with each other or with the
// gain, so they can be set in any order.
void Mock_GainBlock::setGainParameterValueMin(double const& aBound) { fMinimum = matrixOf<double>(aBound); }
void Mock_GainBlock::setGainParameterValueMin(Complex const& aBound) { fMinimum = matrixOf<Complex>(aBound); }
void Mock_GainBlock::setGainParameterValueMin(int const& aBound) { fMinimum = matrixOf<int>(aBound); }
void Mock_GainBlock::setGainParameterValueMax(double const& aBound) { fMaximum = matrixOf<double>(aBound); }
void Mock_GainBlock::setGainParameterValueMax(Complex const& aBound) { fMaximum = matrixOf<Complex>(aBound); }
void Mock_GainBlock::setGainParameterValueMax(int const& aBound) { fMaximum = matrixOf<int>(aBound); }

} // namespace DatatypeRules
