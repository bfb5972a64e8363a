#pragma once

#include <ktplatform/hostArray.h>

#include <sstream>
#include <string>

/// The shape, the class and the data block of a numeric array: "2x1 complex 1 -1 0 3", or "null".
inline std::string arrayText(ktvarnex::cxArrayPtr const& aArray)
{
    if (aArray == nullptr) return "null";
    std::ostringstream text;
    text << aArray->dimensions[0] << 'x' << cxGetN(*aArray) << (aArray->isComplex ? " complex" : "");
    if (aArray->classId != cxDOUBLE_CLASS) text << " class" << aArray->classId;
    for (const double value : aArray->doubles) text << ' ' << value;
    for (const int value : aArray->integers) text << ' ' << value;
    return text.str();
}
