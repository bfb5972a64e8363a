#pragma once

#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstddef>
#include <cstdint>

/// Writes the answers 1, 0 and -1 of logic and comparisons as the nearest values of any type.
class TruthWriter {
public:
    explicit TruthWriter(fxpDataTypeProp const& aType) : fType(aType) {}

    void write(char* aOut, int aAnswer);
    /// Writes neighbouring elements of a plain type, and returns their count.
    std::size_t write(char* aOut, std::int8_t const* aAnswers, std::size_t aCount);

private:
    /// Quantises an answer when it is first asked for.
    char const* containerOf(int aAnswer);

    fxpDataTypeProp const& fType;
    bool fIsKnown[3] = {};
    char fContainers[3][sizeof(fxpScalarOversized)];
};
