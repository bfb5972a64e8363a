#include "ktvarnex.h"

#include <iostream>

/// The smallest program of another project: an installed header, an exported function, an answer to check.
int main()
{
    const fxpDataTypeProp type = makeFixedPoint(true, 16, -8);
    const std::int16_t stored = -384;
    const double value = fxpScGetRealWorldValue(nullptr, &stored, &type);
    std::cout << "a stored " << stored << " means " << value << '\n';
    return value == -1.5 ? 0 : 1;
}
