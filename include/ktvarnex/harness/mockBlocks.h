#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/harness/Mock_ParameterValue.h>

#include <complex>
#include <memory>
#include <string>
#include <vector>

/// Mock blocks for tests of the data-type rules. They store their inputs and settings unchecked, and have the getters
/// that the rules' attributes need. They don't derive from an attributes class: a test writes one that forwards to
/// them.
namespace DatatypeRules {

class KTVARNEX_API Mock_TsBlock {
public:
    /// A block without inputs. A null client throws `std::invalid_argument`, here and in `setClient`.
    Mock_TsBlock(std::shared_ptr<VarnexClientInterface> aClient, FixPtDataTypeOverride aOverride,
                 FixPtDataTypeOverrideAppliesTo aAppliesTo, FixedOpFloatingYields aMixedResult);

    /// Returns the lines that a derived block adds to `toString`.
    virtual std::string toString_hook() const { return {}; }
    virtual ~Mock_TsBlock() = 0;
    virtual std::string getName() const = 0;
    /// Describes the block for a failing test: its hardware, its override, and its inputs without their ranges.
    std::string toString() const;

    std::shared_ptr<VarnexClientInterface> getClient() const { return fClient; }
    FixPtDataTypeOverride getDTOSetting() const { return fOverride; }
    FixPtDataTypeOverrideAppliesTo getDTOAppliesTo() const { return fOverrideAppliesTo; }
    FixedOpFloatingYields getFixedOpFloatingYields() const { return fMixedResult; }
    PortProperties const& getPortProperties() const { return fInputs; }
    /// The client of these properties is a `MockBlockClientProxy` for the client given to the constructor.
    fxpBlockProperties const& getBlockProperties() const { return fBlockProperties; }

    /// Doesn't affect `getBlockProperties`, which keeps the client given to the constructor.
    void setClient(std::shared_ptr<VarnexClientInterface> aClient);
    void setDTOSettings(FixPtDataTypeOverride aOverride, FixPtDataTypeOverrideAppliesTo aAppliesTo);
    void setFixedOpFloatingYields(FixedOpFloatingYields aMixedResult) { fMixedResult = aMixedResult; }
    void setPortProperties(PortProperties const& aInputs) { fInputs = aInputs; }

    /// An index past the end first adds inputs of which nothing is known.
    void setInput(unsigned long aIndex, Signal const& aSignal) { fInputs.setSignal(aIndex, aSignal); }
    void setInput(unsigned long aIndex, SignalType const& aType, PortOperator const& aOperator,
                  ktvarnex::SignalDimensions const& aDimensions, ktboost::logic::tribool aIsComplex,
                  ktboost::logic::tribool aIsVariableSize);
    void addInput(SignalType const& aType, PortOperator const& aOperator, ktvarnex::SignalDimensions const& aDimensions,
                  ktboost::logic::tribool aIsComplex, ktboost::logic::tribool aIsVariableSize);

    // Each of these returns one entry for each input, in the order of the ports.

    std::vector<SignalType> getInputTypes() const;
    std::vector<PortOperator> getInputOperators() const;
    std::vector<ktvarnex::SignalDimensions> getInputSizes() const;
    /// Returns `Signal::Range` of each input, so one that has a type but was given no range has the type's full range.
    /// An input of more than 128 bits has no range.
    std::vector<SignalRange> getInputRanges() const;
    std::vector<ktboost::logic::tribool> getInputComplexities() const;
    std::vector<ktboost::logic::tribool> getInputHasVariableDimensions() const;

private:
    PortProperties fInputs;
    std::shared_ptr<VarnexClientInterface> fClient;
    FixPtDataTypeOverride fOverride;
    FixPtDataTypeOverrideAppliesTo fOverrideAppliesTo;
    FixedOpFloatingYields fMixedResult;
    fxpBlockProperties fBlockProperties;
};

class KTVARNEX_API Mock_GenericBlock : public Mock_TsBlock {
public:
    using Mock_TsBlock::Mock_TsBlock;
    std::string getName() const override { return "Mock_GenericBlock"; }
};

/// Lets one test drive products and gains alike. Each kind of block ignores the setters that are meant for the other.
class KTVARNEX_API Mock_ProductBase : public Mock_TsBlock {
public:
    using Mock_TsBlock::Mock_TsBlock;
    /// The override is `Local` for all numeric types, and mixed operations yield floating point.
    explicit Mock_ProductBase(std::shared_ptr<VarnexClientInterface> aClient);

    virtual ktboost::logic::tribool getNeedsReorder() const { return false; }
    virtual void setNeedsReorder(ktboost::logic::tribool) {}

    // The setters take what the constructors of `Mock_ParameterValue` take. The getters return a new array, or null
    // while nothing is set.

    virtual void setGainParameterValue(double const&) {}
    virtual void setGainParameterValue(std::vector<double> const&) {}
    virtual void setGainParameterValue(std::vector<std::vector<double>> const&) {}
    virtual void setGainParameterValue(std::complex<double> const&) {}
    virtual void setGainParameterValue(std::vector<std::complex<double>> const&) {}
    virtual void setGainParameterValue(std::vector<std::vector<std::complex<double>>> const&) {}
    virtual ktvarnex::cxArrayPtr getParameterValue() const { return nullptr; }
    virtual void setGainParameterValueMin(double const&) {}
    virtual void setGainParameterValueMax(double const&) {}
    virtual ktvarnex::cxArrayPtr getParameterValueMin() const { return nullptr; }
    virtual ktvarnex::cxArrayPtr getParameterValueMax() const { return nullptr; }
};

class KTVARNEX_API Mock_ProductBlock : public Mock_ProductBase {
public:
    using Mock_ProductBase::Mock_ProductBase;
    std::string toString_hook() const override;
    std::string getName() const override { return "Mock_ProductBlock"; }

    ktboost::logic::tribool getNeedsReorder() const override { return fNeedsReorder; }
    void setNeedsReorder(ktboost::logic::tribool aNeedsReorder) override { fNeedsReorder = aNeedsReorder; }

private:
    ktboost::logic::tribool fNeedsReorder = false;
};

/// A block with a gain parameter. The setters for `int` make an array of class int32. The value rules terminate the
/// process for such an array, and for a complex bound: those setters exist to test these checks.
class KTVARNEX_API Mock_GainBlock : public Mock_ProductBase {
public:
    using Mock_ProductBase::Mock_ProductBase;
    std::string toString_hook() const override;
    std::string getName() const override { return "Mock_GainBlock"; }

    void setGainParameterValue(double const& aValue) override;
    void setGainParameterValue(std::vector<double> const& aColumn) override;
    void setGainParameterValue(std::vector<std::vector<double>> const& aRows) override;
    void setGainParameterValue(std::complex<double> const& aValue) override;
    void setGainParameterValue(std::vector<std::complex<double>> const& aColumn) override;
    void setGainParameterValue(std::vector<std::vector<std::complex<double>>> const& aRows) override;
    void setGainParameterValue(int const& aValue);
    void setGainParameterValueMin(double const& aBound) override;
    void setGainParameterValueMin(std::complex<double> const& aBound);
    void setGainParameterValueMin(int const& aBound);
    void setGainParameterValueMax(double const& aBound) override;
    void setGainParameterValueMax(std::complex<double> const& aBound);
    void setGainParameterValueMax(int const& aBound);

    ktvarnex::cxArrayPtr getParameterValue() const override { return fValue->getValueCx(); }
    ktvarnex::cxArrayPtr getParameterValueMin() const override { return fMinimum->getValueCx(); }
    ktvarnex::cxArrayPtr getParameterValueMax() const override { return fMaximum->getValueCx(); }

private:
    std::shared_ptr<Mock_ParameterValue_Base> fValue = std::make_shared<Mock_ParameterValue<double>>();
    std::shared_ptr<Mock_ParameterValue_Base> fMinimum = std::make_shared<Mock_ParameterValue<double>>();
    std::shared_ptr<Mock_ParameterValue_Base> fMaximum = std::make_shared<Mock_ParameterValue<double>>();
};

} // namespace DatatypeRules
