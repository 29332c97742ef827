// Scopes that set what floating-point exceptions do on the calling thread: nothing (FPExceptionMasker), or
// throw FloatingPointException at the instruction (FPExceptionUnmasker). The previous state is restored at
// the end of the scope.
//
// Only instructions of code that is linked with this library throw. An exception raised inside the C library,
// as by sqrt(-1), log(0) or acos(1.0000001), ends the process, also inside `try`. So may a conversion to
// `int` of a value that does not fit. Check the value, or mask exceptions there.
#pragma once

#include "Bedrock/Diagnostics/Exceptions/StructuredException.h"
#include "Bedrock/Diagnostics/Exceptions/VectoredExceptionHandler.h"

class AString;

class FloatControl {
public:
    FloatControl(const FloatControl&) = delete;
    FloatControl& operator=(const FloatControl&) = delete;

    static void dump(); // the thread's control word by name, to the standard dump
    static AString describe(unsigned word);

protected:
    enum class Mode { Mask, Unmask, Reset };
    explicit FloatControl(Mode mode);
    ~FloatControl();

private:
    unsigned m_saved;
};

class FPExceptionMasker : FloatControl {
public:
    FPExceptionMasker() : FloatControl(Mode::Mask) {}
};

class FPResetter : FloatControl {
public:
    FPResetter() : FloatControl(Mode::Reset) {}
};

// Invalid operations, divisions by zero and overflows throw; the others stay as they were.
class FPExceptionUnmasker : FloatControl {
public:
    FPExceptionUnmasker() : FloatControl(Mode::Unmask) {}

private:
    static LONG clearStatus(EXCEPTION_POINTERS* fault);

    VectoredExceptionHandler m_handler{clearStatus, true};
    StructuredExceptionTranslator m_translator;
};
