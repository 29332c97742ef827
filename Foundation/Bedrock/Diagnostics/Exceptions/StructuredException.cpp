/*
 * Turns the code of a fault into a C++ exception that carries the code and its name.
 */
#include "Bedrock/Diagnostics/Exceptions/StructuredException.h"

void StructuredExceptionTranslator::throwTyped(void*, EXCEPTION_POINTERS* fault) {
    const DWORD arrived = fault->ExceptionRecord->ExceptionCode;
    switch (arrived) {
// Each entry of the included list becomes a case. For floating-point codes the first throw is
// taken, so the second serves the others.
#define FAULT(name, code, isFloatingPoint)                                                                   \
    case name:                                                                                               \
        if constexpr (isFloatingPoint) throw FloatingPointException(#name, int(arrived));                    \
        throw StructuredException(#name, int(arrived));
#include "Platform/Faults/FaultCodes.def"
#undef FAULT
    }
    throw StructuredException("EXCEPTION_UNKNOWN", int(arrived));
}
