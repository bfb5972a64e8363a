#pragma once

#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <vector>

/// Where the search for a container begins: at the smallest integer, or at the target's int.
enum HWContainerEnum : std::uint32_t { HW_CONTAINER_ANY = 0, HW_CONTAINER_FROM_INT = 1 };

class KTVARNEX_API WordLengthBasePredicate {
public:
    virtual ~WordLengthBasePredicate();
    virtual bool operator()(unsigned int aWordLength) = 0;
};

namespace ktvarnex {

/// Walks the widths of a model, which must outlive it unchanged.
class WordLengthIterator {
public:
    enum Kind : std::uint32_t { MicroElement = 0, MicroUnique = 1, AsicElement = 2 };

    /// Without a list, a position is a width.
    WordLengthIterator(Kind aKind, unsigned int const* aWidths, unsigned int aPosition, unsigned int aEnd)
        : fKind(aKind), fWidths(aWidths), fPosition(aPosition), fEnd(aEnd)
    {
    }
    unsigned int operator*() const { return fWidths != nullptr ? fWidths[fPosition] : fPosition; }
    /// Stays at the end once it is there.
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

/// The integers that a target has. A width beyond them takes several words.
class KTVARNEX_API HWIntegerWordLengths {
public:
    enum Kind : std::uint32_t { Asic = 0, Micro = 1 };

    virtual ~HWIntegerWordLengths();
    /// The width of int is no part of it.
    virtual std::uint64_t getHashValue() const = 0;
    virtual unsigned int getBitsPerSmallestInteger() const = 0;
    virtual unsigned int getBitsPerLargestInteger() const = 0;
    virtual unsigned int getBitsPerNominalInteger() const = 0; ///< the target's int
    /// The narrowest place for a value of this width.
    virtual unsigned int getContainerWordLength(unsigned int aWidth, HWContainerEnum aFrom) = 0;
    /// The next wider integer, or the largest there is.
    virtual unsigned int getNextLargestSingleWordInteger(unsigned int aWidth, HWContainerEnum aFrom) = 0;
    virtual unsigned int getNextLargestMultiWordInteger(unsigned int aWidth) = 0;
    virtual bool isMultiWord(unsigned int aWidth) const = 0;
    virtual bool isWordLengthEmulated(unsigned int aWidth) = 0;
    virtual bool isHWBuiltInWordLength(unsigned int aWidth) = 0;
    virtual void addNewWordLength(unsigned int aWidth) = 0;
    virtual void removeLargestWordLength() = 0;
    virtual unsigned int getNumIntegers() const = 0;
    virtual ktvarnex::WordLengthIterator beginElementIterator() const = 0;
    virtual ktvarnex::WordLengthIterator endElementIterator() const = 0;
    virtual ktvarnex::WordLengthIterator beginUniqueIterator() const = 0;
    virtual ktvarnex::WordLengthIterator endUniqueIterator() const = 0;
    virtual ktvarnex::WordLengthIterator beginIntegerElementIterator() const = 0; ///< from int on
    virtual ktvarnex::WordLengthIterator beginIntegerUniqueIterator() const = 0;
    virtual std::shared_ptr<HWIntegerWordLengths> clone() const = 0;
    virtual Kind kind() const = 0;
    /// The first width, from the given one up, that passes; the largest when none does.
    virtual unsigned int find_first(unsigned int aWidth, WordLengthBasePredicate& aPasses) = 0;
    virtual bool isEqual(HWIntegerWordLengths const* aOther) const = 0;
};

/// A processor with a short list of integers, given from char on. Widths above 128 count as 128.
class KTVARNEX_API MicroIntegerWordLengths : public HWIntegerWordLengths {
public:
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
    void addNewWordLength(unsigned int aWidth) override;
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

/// Programmable logic, on which every width from 1 to 128 is native; int has 32 bits.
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
    /// Becomes the largest one, also above 128: searches for wide types rely on it.
    void addNewWordLength(unsigned int aWidth) override { fLargest = aWidth; }
    void removeLargestWordLength() override { fLargest = kEnd - 1; }
    unsigned int getNumIntegers() const override { return fLargest; }
    /// The walk ends at 128, whatever the largest width is.
    ktvarnex::WordLengthIterator beginElementIterator() const override { return at(1); }
    ktvarnex::WordLengthIterator endElementIterator() const override { return at(kEnd); }
    ktvarnex::WordLengthIterator beginUniqueIterator() const override { return at(1); }
    ktvarnex::WordLengthIterator endUniqueIterator() const override { return at(kEnd); }
    ktvarnex::WordLengthIterator beginIntegerElementIterator() const override { return at(kNominal); }
    ktvarnex::WordLengthIterator beginIntegerUniqueIterator() const override { return at(kNominal); }
    std::shared_ptr<HWIntegerWordLengths> clone() const override;
    Kind kind() const override { return Asic; }
    /// By bisection: whatever passes stays passed by every larger width.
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

struct KTVARNEX_API HWIntegerWordLengthsFactory {
    /// One model, shared by all who ask.
    static std::shared_ptr<HWIntegerWordLengths> getCalvaneHostHardware();
    static std::shared_ptr<HWIntegerWordLengths> get32BitDefaultHardware();
    /// 8, 16, 32, 32, then every width up to 128.
    static std::shared_ptr<HWIntegerWordLengths> getQBXHardware();
};
