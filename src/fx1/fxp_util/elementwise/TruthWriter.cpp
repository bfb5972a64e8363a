/*
 * Turns the answers -1, 0 and 1 into containers of the output's type, quantising each at most once
 * and copying the stored bytes from then on.
 */
#include "fx1/fxp_util/elementwise/TruthWriter.h"

#include "fx1/fxp_util/elementwise/lengthInContainer.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "type_basic/container.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

#include <cstring>

char const* TruthWriter::containerOf(int aAnswer)
{
    // Answers -1, 0 and 1 use the slots 0, 1 and 2, so no other answer may be passed.
    if (!fIsKnown[aAnswer + 1]) fxpThinSetSign(fContainers[aAnswer + 1], &fType, aAnswer);
    fIsKnown[aAnswer + 1] = true;
    return fContainers[aAnswer + 1];
}

void TruthWriter::write(char* aOut, int aAnswer) { std::memcpy(aOut, containerOf(aAnswer), usedContainerSize(fType)); }

std::size_t TruthWriter::write(char* aOut, std::int8_t const* aAnswers, std::size_t aCount)
{
    // The lowest bit of -1 is set as well, so both nonzero answers become 1.
    if (isBoolean(fType))
        return computeAll(aCount, [=](std::size_t aIndex) { aOut[aIndex] = char(aAnswers[aIndex] & 1); });
    if (aCount == 1) { // saves quantising the other answers
        write(aOut, *aAnswers);
        return 1;
    }

    // Only the size of the container matters here, also for floating types.
    return withPlainInteger(fType, [&]<class Bits>(Plain<Bits> aPlain) {
        // Fetched before the loop, which then only has to select among three constants.
        const Bits negative = readUnaligned<Bits>(containerOf(-1)), zero = readUnaligned<Bits>(containerOf(0)),
                   positive = readUnaligned<Bits>(containerOf(1));
        return computeAll(aCount, [=](std::size_t aIndex) {
            aPlain.write(aOut, aIndex, aAnswers[aIndex] == 0 ? zero : aAnswers[aIndex] > 0 ? positive : negative);
        });
    });
}
