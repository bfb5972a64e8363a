#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

class VarnexClientInterface;

namespace VARNEX {
class Number;

namespace NumberUtils {
/// Selects the copy that is a view: it shares storage and shape with its source, and has its own current element.
struct CopyIndexOnly {};
} // namespace NumberUtils
} // namespace VARNEX

/// Holds the elements of a `VARNEX::Number`, with their type, modes, client and shape, and does the operations on them.
/// Most callers use `Number` and read here what its operations do. `NumberBodyFactory` creates bodies.
///
/// Storage: a fixed-point value takes 1, 2, 4 or 8 bytes, or above 64 bits as many 64-bit chunks as it needs, the least
/// significant first. It is written sign- or zero-extended, and only the bits within the word length are read. A
/// complex element is its real part followed by its imaginary part. Half, single and double are stored as such, a
/// scaled double as a double that holds its stored integer unrounded.
///
/// Operations work on the current element of each body involved, and throw `std::out_of_range` before they change
/// anything if there is no such element. A result is rounded, and wrapped or saturated, under the modes of the body
/// that receives it. That body's client gets the events and may throw. Casts, sums and shifts store their result before
/// they raise its event; products and quotients store nothing if the client throws.
///
/// Only one thread at a time may use a body and its views.
class KTVARNEX_API NumberBody {
public:
    /// Makes a row of `aCount` elements that has no storage yet.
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
    /// Returns all stored integers of a real fixed-point body in hexadecimal, separated by three spaces. A negative one
    /// shows all bits of its storage: -1 in 12 bits is "ffff". Other bodies return "Need to implement".
    virtual std::string getSIArrayInHex() const;

    /// These return the low 64 bits of a stored integer. A floating value is truncated toward zero; NaN and values out
    /// of range give the bits of -2^63, except that the unsigned getters return 0 from 2^64 upward.
    virtual std::uint64_t getSIArrayValueUnsigned() const;
    virtual std::int64_t getSIArrayValueSigned() const;
    virtual std::int64_t getSIArrayValueSigned(unsigned long aIndex) const;
    virtual std::uint64_t getSIArrayValueUnsigned(unsigned long aIndex) const;
    /// Returns the floating-point number in the storage, without scaling it. A fixed-point body returns 0.
    virtual double getFloatingValue() const;
    virtual std::uint64_t getImagSIArrayValueUnsigned() const;
    virtual std::int64_t getImagSIArrayValueSigned() const;
    virtual std::int64_t getImagSIArrayValueSigned(unsigned long aIndex) const;
    virtual std::uint64_t getImagSIArrayValueUnsigned(unsigned long aIndex) const;
    /// Always returns 0, because floating bodies are real.
    virtual double getImagFloatingValue() const;

    /// Uses the caller's storage from now on, and never frees it. Views keep the storage that they have.
    virtual void setSIArray(void* aData);
    /// Overwrites the first elements with bytes that are already laid out like the storage. Throws
    /// `std::out_of_range` if the body has fewer than `aCount` elements.
    virtual void copyDataIntoSIArray(void const* aData, unsigned long aCount);
    /// Returns how many 64-bit chunks a real or imaginary part takes: 1 up to 64 bits, and in floating bodies.
    virtual int getNumChunks() const;

    /// Casts the other's element into this one. A real body drops the imaginary part; a complex body sets it to
    /// real-world zero if the source is real. If a bias keeps the type from representing zero, that zero is rounded,
    /// and wrapped or saturated with an event.
    virtual void assignElement(NumberBody const* aOther);
    /// Quantizes a real-world value into the real part, and sets the imaginary part to zero as `assignElement` does. In
    /// fixed point NaN gives stored integer 0 without an event.
    virtual void assignReal(double const* aValue);
    /// Quantizes a real-world value into the imaginary part. A real body does nothing.
    virtual void assignImag(double const* aValue);
    /// Sets all elements from real-world values; the parts of complex elements are interleaved. Above 500
    /// values the client may be called from several threads.
    virtual void setValue(double const* aValues);
    /// A real fixed-point body takes the stored integer of the other's imaginary part, without a cast, or real-world
    /// zero from a real body. Other bodies do nothing.
    virtual void imag(NumberBody const* aOther);
    /// Negates all imaginary parts. One that overflows wraps, or under a bias saturates, without an event.
    virtual void conj();

    virtual bool isSingleWord() const;
    virtual bool isMultiWord() const;
    /// Returns the offset of the current element in the storage, in chunks. Bodies of one chunk return the index.
    virtual unsigned long currentChunkOffset() const;
    virtual bool isComplex() const;

    // Arithmetic. Floating bodies have none: their `plusEquals` and `minusEquals` print a line to the standard output,
    // and the other operations do nothing.

    /// These two cast the operand into this type, and then add or subtract the stored integers. Each step may raise an
    /// event.
    virtual void plusEquals(NumberBody const* aOther) = 0;
    virtual void minusEquals(NumberBody const* aOther) = 0;
    /// Multiplies as `isProductOf` does. For two complex operands, each of the four partial products and each of the
    /// two sums is quantized into this type and may raise an event.
    virtual void timesEquals(NumberBody const* aOther);
    /// These two assign or add the other's real part to the imaginary part of a complex body.
    virtual void imagEquals(NumberBody const* aOther);
    virtual void imagPlusEquals(NumberBody const* aOther);
    /// If both operands are fixed point, the exact result is rounded once, and all slope adjustments and biases are
    /// ignored; a zero divisor raises its event and gives the largest value, or the smallest for a negative dividend.
    /// Otherwise the result is computed from real-world doubles. Only the real part of `aRight` is used, and the
    /// imaginary part is real-world zero if `aLeft` is real.
    virtual void isProductOf(NumberBody const* aLeft, NumberBody const* aRight);
    virtual void isQuotientOf(NumberBody const* aLeft, NumberBody const* aRight);

    /// Copies the leading elements into new storage, which the body owns, and appends stored integers 0. The shape
    /// stays as it is, and views keep the old storage. If the current element is cut off, element 0 becomes the current
    /// one.
    virtual void setNumberOfElements(unsigned long aCount);

    /// These do nothing in a complex body. The smallest positive value is stored integer 1, or the smallest normal
    /// half, single or double.
    virtual void setMaxRWValue() = 0;
    virtual void setMinRWValue() = 0;
    virtual void setMinPositiveRWValue() = 0;

    /// Compares exactly if both types are fixed point with the same slope adjustment and bias, and real-world doubles
    /// otherwise. A real element equals a complex one only if the imaginary part of that is real-world zero, but for
    /// the rounding error of a decimal slope or bias.
    virtual bool isEqual(NumberBody const* aOther) const;
    /// Compares the real parts in the same way. Returns -1, 0 or 1 if this one is less, equal or greater, and 2 if
    /// either is NaN.
    virtual int compare(NumberBody const* aOther) const;

    /// These combine stored integers without aligning binary points, and wrap the result to the word length. Half,
    /// single and double stay unchanged.
    virtual void bitAndEqual(NumberBody const* aOther) = 0;
    virtual void bitOrEqual(NumberBody const* aOther) = 0;
    virtual void bitXorEqual(NumberBody const* aOther) = 0;
    virtual void bitCmp() = 0;
    /// Position 1 is the least significant bit. In all but real fixed-point bodies, `bitGet` returns false and
    /// `bitSet` does nothing.
    virtual bool bitGet(unsigned int aPosition) const;
    virtual void bitSet(unsigned int aPosition, bool aValue);
    /// Fixed-point bodies shift the stored integer and wrap it without an event. Single, double and scaled double
    /// divide or multiply by 2^aCount, with the count read as a signed number; a half is shifted as an integer. The
    /// logical right shift changes only fixed point and scaled doubles.
    virtual void bitShiftRightArith(unsigned int aCount) = 0;
    virtual void bitShiftRightLogical(unsigned int aCount) = 0;
    virtual void bitShiftLeftLogical(unsigned int aCount) = 0;
    /// A positive count shifts right; a negative one shifts left and, under saturation, saturates. `Number` counts the
    /// other way round. Floating bodies do nothing.
    virtual void bitShiftArith(int aCount);

    /// These apply `isEqual` or `assignElement` to the first `aCount` elements; a body of one element is paired with
    /// every index. The current elements don't move. Above 500 elements the client may be called from several threads.
    virtual void arrayIsEqual(NumberBody const* aOther, bool* aResults, unsigned long aCount) const;
    virtual void arrayAssign(NumberBody const* aOther, unsigned long aCount);

    unsigned long getNumberOfElements() const { return fNumberOfElements; }
    fxpDataTypeProp const& getDataType() const { return fDataType; }
    unsigned long getIndex() const { return fIndex; }
    /// Chooses the current element. The index is checked when the element is used.
    void setIndex(unsigned long aIndex) const { fIndex = aIndex; }

protected:
    struct Element;
    struct CastFrom;

    enum Part { kReal, kImag };
    int partCount() const { return fIsComplex ? 2 : 1; }

    /// Returns the address and type of one part of an element. For the imaginary part of a real body it returns a zero
    /// of an unscaled fixed-point type.
    Element element(unsigned long aIndex, int aPart) const;
    static Element currentOf(NumberBody const& aBody, int aPart = kReal);
    /// Returns the address at which a part of the current element is written.
    void* currentData(int aPart = kReal);
    /// A type with a word length below 1 ("wordless") can only hold 0. For such a type this stores 0 and returns true,
    /// and the calling operation has nothing more to do.
    bool clearIfWordless();
    /// Stores real-world zero, which is the imaginary part of a real number, in one part. Raises an event if a bias
    /// moves zero out of the type's range.
    void storeZero(void* aOut) const;

    /// Throws `std::out_of_range` unless the storage holds at least `aCount` elements.
    void checkCount(unsigned long aCount) const;
    char* address(unsigned long aIndex, int aPart) const
    {
        return static_cast<char*>(fStorage.get()) + (aIndex * unsigned(partCount()) + unsigned(aPart)) * fPartSize;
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

    /// Changes the type in place. The new type must have the same storage size as the old one.
    void setDataType(fxpDataTypeProp const& aType);
    /// Gives a view a storage and a shape of its own.
    void detach();
    /// Sets all elements to real-world zero, without events. The storage must be cleared beforehand.
    void fillWithRealWorldZero();
    void storeRealWorldValue(VarnexClientInterface& aClient, void* aOut, double aValue) const;
    void castElement(CastFrom const& aCast, unsigned long aIndex, NumberBody const& aOther, unsigned long aOtherIndex);
    bool isEqualAt(unsigned long aIndex, NumberBody const& aOther, unsigned long aOtherIndex) const;
    /// Throws if an operation on `aCount` elements would leave the storage. Returns the index step: 0 for a body of one
    /// element, which is paired with every index, and otherwise 1.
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
