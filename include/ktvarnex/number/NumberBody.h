#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

class ElementCast;
class VarnexClientInterface;

namespace mpr {
struct Element;
}

namespace VARNEX {
class Number;

namespace NumberUtils {
/// Selects the copy that is a view: it shares storage and shape with its source, and has its own current element.
struct CopyIndexOnly {};
} // namespace NumberUtils
} // namespace VARNEX

/// The elements behind a `VARNEX::Number`, with their type, modes, client and shape. `NumberBodyFactory` makes bodies.
///
/// Storage: a fixed-point value takes 1, 2, 4 or 8 bytes, or above 64 bits as many 64-bit chunks as it needs, the least
/// significant first. It is written sign- or zero-extended, and only the bits within the word length are read. A
/// complex element is its real part followed by its imaginary part. Half, single and double are stored as such, a
/// scaled double as the double that stands for its stored integer.
///
/// Operations work on the current element of each body involved, and throw `std::out_of_range` before they change
/// anything if there is no such element. A result is rounded and fitted under the modes of the body that receives it,
/// whose client gets the events and may throw. Casts, sums and shifts store their result before they raise its event;
/// products and quotients store nothing until all events have passed.
///
/// One thread at a time uses a body and its views.
class KTVARNEX_API NumberBody {
public:
    /// A body of one row, without storage so far.
    NumberBody(unsigned long aCount, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
               fxpModeRounding aRounding, fxpModeOverflow aOverflow, bool aIsComplex);
    NumberBody(NumberBody const& aSource, VARNEX::NumberUtils::CopyIndexOnly);
    NumberBody& operator=(NumberBody const&) = delete;

    // Other libraries call the virtual functions by position: keep their order.

    virtual ~NumberBody();

    /// RW is the real-world value, SI the stored integer. The imaginary getters of a real body return 0.
    virtual double getRWDoubleValue() const;
    virtual double getImagRWDoubleValue() const;
    virtual double getSIDoubleValue() const;
    virtual double getImagSIDoubleValue() const;
    virtual void* getSIArray() const;
    /// All stored integers of a real fixed-point body, three spaces apart. A negative one shows all bits of its
    /// storage.
    virtual std::string getSIArrayInHex() const;

    /// The lowest 64 bits of a stored integer. A floating value loses its fraction; a NaN or a value that 64 bits don't
    /// hold gives the bits of -2^63.
    virtual std::uint64_t getSIArrayValueUnsigned() const;
    virtual std::int64_t getSIArrayValueSigned() const;
    virtual std::int64_t getSIArrayValueSigned(unsigned long aIndex) const;
    virtual std::uint64_t getSIArrayValueUnsigned(unsigned long aIndex) const;
    /// The floating number in the storage, not scaled; 0 in a fixed-point body.
    virtual double getFloatingValue() const;
    virtual std::uint64_t getImagSIArrayValueUnsigned() const;
    virtual std::int64_t getImagSIArrayValueSigned() const;
    virtual std::int64_t getImagSIArrayValueSigned(unsigned long aIndex) const;
    virtual std::uint64_t getImagSIArrayValueUnsigned(unsigned long aIndex) const;
    /// Always 0: floating bodies are real.
    virtual double getImagFloatingValue() const;

    /// Uses the caller's storage from now on, and never frees it. Views keep the storage that they have.
    virtual void setSIArray(void* aData);
    /// Overwrites the first elements with bytes that are already in the form of the storage.
    virtual void copyDataIntoSIArray(void const* aData, unsigned long aCount);
    /// The 64-bit chunks of one real or imaginary part; 1 for floating bodies.
    virtual int getNumChunks() const;

    /// A real body drops an imaginary part. A real source leaves stored integer 0 in the imaginary part.
    virtual void assignElement(NumberBody const* aOther);
    /// Also sets the imaginary part to stored integer 0.
    virtual void assignReal(double const* aValue);
    virtual void assignImag(double const* aValue);
    /// Sets all elements from real-world values; a complex body takes real and imaginary parts in turn. Above 500
    /// values the client may be called from several threads.
    virtual void setValue(double const* aValues);
    /// A real fixed-point body takes the stored integer of the other's imaginary part, without a cast.
    virtual void imag(NumberBody const* aOther);
    /// Negates the stored integers of all imaginary parts, wrapping without an event.
    virtual void conj();

    virtual bool isSingleWord() const;
    virtual bool isMultiWord() const;
    /// Where the current element of a multi-word body begins, counted in chunks. For other bodies it is the index.
    virtual unsigned long currentChunkOffset() const;
    virtual bool isComplex() const;

    // Floating bodies have no arithmetic: the first two print a line, and the others do nothing.

    /// Casts the operand into this type and then adds stored integers; each step may raise an event.
    virtual void plusEquals(NumberBody const* aOther) = 0;
    virtual void minusEquals(NumberBody const* aOther) = 0;
    virtual void timesEquals(NumberBody const* aOther);
    /// These two take the other's real part into the imaginary part of a complex body.
    virtual void imagEquals(NumberBody const* aOther);
    virtual void imagPlusEquals(NumberBody const* aOther);
    /// Exact and then rounded once when both operands are fixed point; slope adjustments and biases don't count then.
    /// Otherwise computed in real-world doubles. Only the real part of `aRight` is used.
    virtual void isProductOf(NumberBody const* aLeft, NumberBody const* aRight);
    virtual void isQuotientOf(NumberBody const* aLeft, NumberBody const* aRight);

    /// Moves the elements into new storage of the body's own, cut or filled with stored 0. Shape and views stay as they
    /// are. A current element that is gone becomes element 0.
    virtual void setNumberOfElements(unsigned long aCount);

    /// These do nothing in a complex body. The smallest positive value is stored integer 1, or the smallest normal
    /// half, single or double.
    virtual void setMaxRWValue() = 0;
    virtual void setMinRWValue() = 0;
    virtual void setMinPositiveRWValue() = 0;

    /// Exact between fixed-point types of equal slope adjustment and bias; otherwise real-world doubles are compared.
    virtual bool isEqual(NumberBody const* aOther) const;
    /// Orders the real parts in the same way: -1, 0 or 1, and 2 with a NaN.
    virtual int compare(NumberBody const* aOther) const;

    /// These combine stored integers without aligning binary points, and wrap the result to the word length. Half,
    /// single and double stay unchanged.
    virtual void bitAndEqual(NumberBody const* aOther) = 0;
    virtual void bitOrEqual(NumberBody const* aOther) = 0;
    virtual void bitXorEqual(NumberBody const* aOther) = 0;
    virtual void bitCmp() = 0;
    /// Position 1 is the least significant bit. Only real fixed-point bodies have bits to get and set.
    virtual bool bitGet(unsigned int aPosition) const;
    virtual void bitSet(unsigned int aPosition, bool aValue);
    /// Single, double and scaled double are scaled by the power of two, with the count read as a signed number.
    virtual void bitShiftRightArith(unsigned int aCount) = 0;
    virtual void bitShiftRightLogical(unsigned int aCount) = 0;
    virtual void bitShiftLeftLogical(unsigned int aCount) = 0;
    /// Fixed point only. A positive count shifts right; a negative one shifts left and, under saturation, saturates.
    virtual void bitShiftArith(int aCount);

    /// `isEqual` and `assignElement` for the first `aCount` elements; a body of one element serves every index. The
    /// current elements stay. Above 500 elements the client may be called from several threads.
    virtual void arrayIsEqual(NumberBody const* aOther, bool* aResults, unsigned long aCount) const;
    virtual void arrayAssign(NumberBody const* aOther, unsigned long aCount);

    unsigned long getNumberOfElements() const { return fNumberOfElements; }
    fxpDataTypeProp const& getDataType() const { return fDataType; }
    unsigned long getIndex() const { return fIndex; }
    /// Chooses the current element. The index is checked when the element is used.
    void setIndex(unsigned long aIndex) const { fIndex = aIndex; }

protected:
    enum Part { kReal, kImag };
    int partCount() const { return fIsComplex ? 2 : 1; }

    /// One part of an element where it lies. The imaginary part of a real body is a 0 of an unscaled fixed-point type.
    mpr::Element element(unsigned long aIndex, int aPart) const;
    static mpr::Element currentOf(NumberBody const& aBody, int aPart = kReal);
    /// Where a part of the current element is to be written.
    void* currentData(int aPart = kReal);
    /// A word length below 1 holds nothing but 0: for such a type this stores 0, and the operation is done.
    bool clearIfWordless();

    /// Throws unless the storage has this many elements.
    void checkCount(unsigned long aCount) const;
    char* address(unsigned long aIndex, int aPart) const
    {
        return static_cast<char*>(fStorage.get()) + (aIndex * partCount() + aPart) * fPartSize;
    }

    fxpDataTypeProp fDataType;
    /// The type by which the storage is read and written. It differs from `fDataType` where that has a word length
    /// which arithmetic can't use: one below 1 is 1 here, and that of a half is always 16.
    fxpDataTypeProp fElementType;
    fxpModeRounding fRoundMode;
    fxpModeOverflow fOverflowMode;
    VarnexClientInterface* fClient;
    std::size_t fPartSize; ///< in bytes

private:
    friend class NumberBodyFactory;
    friend class VARNEX::Number;
    struct Shape;

    NumberBody(NumberBody const&) = default;

    /// The new type must need the same storage.
    void setDataType(fxpDataTypeProp const& aType);
    /// Gives a view a storage and a shape of its own.
    void detach();
    /// Fills storage that is all stored 0 with real-world 0, without events.
    void fillWithRealWorldZero();
    void storeRealWorldValue(VarnexClientInterface& aClient, void* aOut, double aValue) const;
    void castElement(ElementCast const& aCast, unsigned long aIndex, NumberBody const& aOther,
                     unsigned long aOtherIndex);
    bool isEqualAt(unsigned long aIndex, NumberBody const& aOther, unsigned long aOtherIndex) const;
    /// Checks that a whole-array operation stays within the storage. Returns 0 for a body of one element, else 1.
    unsigned long stepFor(unsigned long aCount) const;
    void assignElements(NumberBody const& aOther, unsigned long aCount, bool aInOrder);

    unsigned long fNumberOfElements;
    mutable unsigned long fIndex = 0;
    bool fIsComplex;
    bool fIsWordless;
    bool fDataIsExternal = false;
    std::shared_ptr<void> fStorage; ///< owns nothing while the data is external
    std::shared_ptr<Shape> fShape;
};
