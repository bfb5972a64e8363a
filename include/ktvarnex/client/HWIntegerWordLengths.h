#pragma once

#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <vector>

/// Models of the integer types that a target has: a short list for a microprocessor, every width for an ASIC or FPGA.
/// All widths are in bits. `fxpProdHardware` holds one such model.

/// Where the search for a container begins: at the smallest integer, or at the target's int.
enum HWContainerEnum : std::uint32_t { HW_CONTAINER_ANY = 0, HW_CONTAINER_FROM_INT = 1 };

/// The condition that `HWIntegerWordLengths::find_first` searches with.
class KTVARNEX_API WordLengthBasePredicate {
public:
    virtual ~WordLengthBasePredicate();
    virtual bool operator()(unsigned int aWordLength) = 0;
};

namespace ktvarnex {

/// Iterates over the widths of a model. Changing or destroying the model invalidates it.
class WordLengthIterator {
public:
    enum Kind : std::uint32_t { MicroElement = 0, MicroUnique = 1, AsicElement = 2 };

    /// If `aWidths` is null, the position itself is the width.
    WordLengthIterator(Kind aKind, unsigned int const* aWidths, unsigned int aPosition, unsigned int aEnd)
        : fKind(aKind), fWidths(aWidths), fPosition(aPosition), fEnd(aEnd)
    {
    }
    unsigned int operator*() const { return fWidths != nullptr ? fWidths[fPosition] : fPosition; }
    /// Incrementing the end iterator has no effect.
    WordLengthIterator& operator++()
    {
        if (fPosition == fEnd) return *this;
        const unsigned int width = **this;
        do ++fPosition;
        while (fKind == MicroUnique && fPosition < fEnd && **this == width);
        return *this;
    }
    bool operator==(WordLengthIterator const& aOther) const
    {
        return fKind == aOther.fKind && fPosition == aOther.fPosition;
    }

private:
    Kind fKind;
    unsigned int const* fWidths;
    unsigned int fPosition;
    unsigned int fEnd;
};

} // namespace ktvarnex

/// The native integer widths of a target. A value wider than the largest one is multi-word: it takes several of the
/// largest integers. Only `addNewWordLength` and `removeLargestWordLength` change a model; threads may share the rest.
class KTVARNEX_API HWIntegerWordLengths {
public:
    enum Kind : std::uint32_t { Asic = 0, Micro = 1 };

    virtual ~HWIntegerWordLengths();
    /// Hashes the widths. The hash does not depend on which of them is the target's int.
    virtual std::uint64_t getHashValue() const = 0;
    virtual unsigned int getBitsPerSmallestInteger() const = 0;
    virtual unsigned int getBitsPerLargestInteger() const = 0;
    virtual unsigned int getBitsPerNominalInteger() const = 0; ///< the target's int
    /// Returns the narrowest native integer that holds `aWidth` bits, or else the narrowest multi-word one.
    virtual unsigned int getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom) = 0;
    /// Returns the narrowest native integer wider than `aWidth`, or the largest if there is none.
    virtual unsigned int getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom) = 0;
    /// Returns the next multiple of the largest integer above `aWidth`; on an ASIC, `aWidth + 1`.
    virtual unsigned int getNextLargestMultiWordInteger(unsigned int aWidth) = 0;
    virtual bool isMultiWord(unsigned int aWidth) const = 0;
    /// Whether a value of this width leaves bits of its container unused. Never true on an ASIC.
    virtual bool isWordLengthEmulated(unsigned int aWidth) = 0;
    virtual bool isHWBuiltInWordLength(unsigned int aWidth) = 0;
    virtual void addNewWordLength(unsigned int aWidth) = 0;
    virtual void removeLargestWordLength() = 0;
    /// Integer types of equal width count separately.
    virtual unsigned int getNumIntegers() const = 0;
    /// Element iterators visit every integer type, unique iterators skip repeated widths. The "Integer" forms start at
    /// the target's int. Compare an iterator only with the end of its own family, element or unique.
    virtual ktvarnex::WordLengthIterator beginElementIterator() const = 0;
    virtual ktvarnex::WordLengthIterator endElementIterator() const = 0;
    virtual ktvarnex::WordLengthIterator beginUniqueIterator() const = 0;
    virtual ktvarnex::WordLengthIterator endUniqueIterator() const = 0;
    virtual ktvarnex::WordLengthIterator beginIntegerElementIterator() const = 0;
    virtual ktvarnex::WordLengthIterator beginIntegerUniqueIterator() const = 0;
    virtual std::shared_ptr<HWIntegerWordLengths> clone() const = 0;
    virtual Kind kind() const = 0;
    /// Returns the first native width of at least `aWidth` that satisfies `aPasses`, or the largest if none does.
    virtual unsigned int find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses) = 0;
    /// Compares kind and widths, but not which of them is the int. `aOther` must not be null.
    virtual bool isEqual(HWIntegerWordLengths const* aOther) const = 0;
};

/// A microprocessor. Give the widths in ascending order, starting with char: the searches rely on that. There must be
/// at least one, and none may be 0. The constructors clamp widths to 128.
class KTVARNEX_API MicroIntegerWordLengths : public HWIntegerWordLengths {
public:
    /// `aNominalIndex` is the position of the target's int in `aWidths`.
    MicroIntegerWordLengths(std::vector<unsigned int> aWidths, unsigned int aNominalIndex);
    MicroIntegerWordLengths(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong)
        : MicroIntegerWordLengths({aChar, aShort, aInt, aLong}, 2)
    {
    }
    MicroIntegerWordLengths(unsigned int aChar, unsigned int aShort, unsigned int aInt, unsigned int aLong,
                            unsigned int aLongLong)
        : MicroIntegerWordLengths({aChar, aShort, aInt, aLong, aLongLong}, 2)
    {
    }

    std::uint64_t getHashValue() const override { return fHash; }
    unsigned int getBitsPerSmallestInteger() const override;
    unsigned int getBitsPerLargestInteger() const override;
    unsigned int getBitsPerNominalInteger() const override { return fWidths[fNominalIndex]; }
    unsigned int getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom) override;
    unsigned int getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom) override;
    unsigned int getNextLargestMultiWordInteger(unsigned int aWidth) override;
    bool isMultiWord(unsigned int aWidth) const override;
    bool isWordLengthEmulated(unsigned int aWidth) override;
    bool isHWBuiltInWordLength(unsigned int aWidth) override;
    /// Inserts the width in order. The target's int keeps its width.
    void addNewWordLength(unsigned int aWidth) override;
    /// Never removes the only width left. If the int is removed, the largest remaining integer becomes the int.
    void removeLargestWordLength() override;
    unsigned int getNumIntegers() const override { return unsigned(fWidths.size()); }
    ktvarnex::WordLengthIterator beginElementIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroElement, 0);
    }
    ktvarnex::WordLengthIterator endElementIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroElement, getNumIntegers());
    }
    ktvarnex::WordLengthIterator beginUniqueIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroUnique, 0);
    }
    ktvarnex::WordLengthIterator endUniqueIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroUnique, getNumIntegers());
    }
    ktvarnex::WordLengthIterator beginIntegerElementIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroElement, fNominalIndex);
    }
    ktvarnex::WordLengthIterator beginIntegerUniqueIterator() const override
    {
        return at(ktvarnex::WordLengthIterator::MicroUnique, fNominalIndex);
    }
    std::shared_ptr<HWIntegerWordLengths> clone() const override;
    Kind kind() const override { return Micro; }
    unsigned int find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses) override;
    bool isEqual(HWIntegerWordLengths const* aOther) const override;

private:
    ktvarnex::WordLengthIterator at(ktvarnex::WordLengthIterator::Kind aKind, unsigned int aPosition) const
    {
        return {aKind, fWidths.data(), aPosition, getNumIntegers()};
    }
    void sortWidths();
    void rehash();

    std::vector<unsigned int> fWidths;
    unsigned int fNominalIndex;
    std::uint64_t fHash = 0;
};

/// An ASIC or FPGA, on which every width from 1 to 128 is native. Its int has 32 bits.
class KTVARNEX_API AsicIntegerWordLengths : public HWIntegerWordLengths {
public:
    std::uint64_t getHashValue() const override;
    unsigned int getBitsPerSmallestInteger() const override { return 1; }
    unsigned int getBitsPerLargestInteger() const override { return fLargest; }
    unsigned int getBitsPerNominalInteger() const override { return kNominal; }
    unsigned int getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom) override;
    unsigned int getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom) override;
    unsigned int getNextLargestMultiWordInteger(unsigned int aWidth) override { return aWidth + 1; }
    bool isMultiWord(unsigned int aWidth) const override { return fLargest < aWidth; }
    bool isWordLengthEmulated(unsigned int) override { return false; }
    bool isHWBuiltInWordLength(unsigned int aWidth) override { return aWidth <= fLargest; }
    /// Makes `aWidth` the largest width. It may exceed 128: the selection of wide types relies on that.
    void addNewWordLength(unsigned int aWidth) override { fLargest = aWidth; }
    /// Resets the largest width to 128.
    void removeLargestWordLength() override { fLargest = kEnd - 1; }
    unsigned int getNumIntegers() const override { return fLargest; }
    /// The iterators end after 128, whatever the largest width is.
    ktvarnex::WordLengthIterator beginElementIterator() const override { return at(1); }
    ktvarnex::WordLengthIterator endElementIterator() const override { return at(kEnd); }
    ktvarnex::WordLengthIterator beginUniqueIterator() const override { return at(1); }
    ktvarnex::WordLengthIterator endUniqueIterator() const override { return at(kEnd); }
    ktvarnex::WordLengthIterator beginIntegerElementIterator() const override { return at(kNominal); }
    ktvarnex::WordLengthIterator beginIntegerUniqueIterator() const override { return at(kNominal); }
    std::shared_ptr<HWIntegerWordLengths> clone() const override;
    Kind kind() const override { return Asic; }
    /// Searches by bisection: if a width satisfies `aPasses`, every larger width must do so too.
    unsigned int find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses) override;
    bool isEqual(HWIntegerWordLengths const* aOther) const override;

private:
    static constexpr unsigned int kNominal = 32, kEnd = 129;
    static ktvarnex::WordLengthIterator at(unsigned int aWidth)
    {
        return {ktvarnex::WordLengthIterator::AsicElement, nullptr, aWidth, kEnd};
    }

    unsigned int fLargest = kEnd - 1;
};

/// Predefined microprocessor models.
struct KTVARNEX_API HWIntegerWordLengthsFactory {
    /// Returns the model of the machine that the library runs on. All callers share it: `clone` it to change it.
    static std::shared_ptr<HWIntegerWordLengths> getCalvaneHostHardware();
    /// Returns a new model with 8, 16, 32 and 32 bits.
    static std::shared_ptr<HWIntegerWordLengths> get32BitDefaultHardware();
    /// Returns a new model with 8, 16, 32 and 32 bits, followed by every width from 33 to 128.
    static std::shared_ptr<HWIntegerWordLengths> getQBXHardware();
};
