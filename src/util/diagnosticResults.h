#pragma once

#include <ktplatform/diagnostic.h>

/// For operations that can't return the diagnostic of a step. Both functions take ownership of it and accept null.

inline void throwIfAny(tssvDiagnosticImpl* aDiagnostic)
{
    if (aDiagnostic != nullptr) tssvThrowIExceptionFromDiagnostic(aDiagnostic, nullptr);
}

inline void discard(tssvDiagnosticImpl* aDiagnostic)
{
    if (aDiagnostic != nullptr) tssvDiscardDiagnostic(aDiagnostic);
}
