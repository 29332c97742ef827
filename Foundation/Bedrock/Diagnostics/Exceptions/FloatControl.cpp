/*
 * Saves the calling thread's floating-point control word, changes its exception masks for a scope
 * and puts the word back at the end. Reads and writes go through two helpers that also clear the
 * status flags, which the fault handler uses to make a thread ready for its next exception. The
 * rest turns a control word into readable names.
 */
#include "Bedrock/Diagnostics/Exceptions/FloatControl.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Faults/FloatingPoint.h"

#include <tbb/task_arena.h>

namespace {

unsigned getCurrent() {
    _clearfp();
    // A mask of zero changes nothing and just returns the word.
    return _control87(0, 0);
}

// The whole word: how the thread treats denormal numbers must outlive a warning.
void setCurrent(unsigned word) {
    // The reset must come first: it loads default settings, which the full mask on the next line
    // then overwrites.
    _fpreset();
    _control87(word, ~0u);
}

} // namespace

FloatControl::FloatControl(Mode mode) : m_saved(getCurrent()) {
    unsigned word = m_saved;
    // A set bit masks its exception, so setting the whole field silences all of them.
    if (mode == Mode::Mask) word |= _MCW_EM;
    if (mode == Mode::Unmask) {
        word &= ~(_EM_INVALID | _EM_ZERODIVIDE | _EM_OVERFLOW);
        // The scheduler runs all loops that a thread begins with the control word of its first use.
        tbb::this_task_arena::isolate([] {});
    }
    // Skipped if nothing changes, as for a masker within a masker.
    if (word != m_saved) setCurrent(word);
}

FloatControl::~FloatControl() { setCurrent(m_saved); }

// An entry is named when the bits under its mask equal its value, so settings with the value zero,
// such as _RC_NEAR, are named too. _RC_CHOP has the bits of both _RC_UP and _RC_DOWN; only the
// comparison under the whole of _MCW_RC keeps the three apart.
AString FloatControl::describe(unsigned word) {
    static constexpr struct {
        const TCHAR* name;
        unsigned mask, value;
    } flags[] = {
        {u" _EM_AMBIGUOUS |", 0x80000000, 0x80000000},
        {u" _DN_SAVE |", _MCW_DN, _DN_SAVE},
        {u" _DN_FLUSH |", _DN_FLUSH, _DN_FLUSH},
        {u" _EM_INVALID |", _EM_INVALID, _EM_INVALID},
        {u" _EM_DENORMAL |", _EM_DENORMAL, _EM_DENORMAL},
        {u" _EM_ZERODIVIDE |", _EM_ZERODIVIDE, _EM_ZERODIVIDE},
        {u" _EM_OVERFLOW |", _EM_OVERFLOW, _EM_OVERFLOW},
        {u" _EM_UNDERFLOW |", _EM_UNDERFLOW, _EM_UNDERFLOW},
        {u" _EM_INEXACT |", _EM_INEXACT, _EM_INEXACT},
        {u" _IC_AFFINE |", _MCW_IC, _IC_AFFINE},
        {u" _IC_PROJECTIVE |", _MCW_IC, 0},
        {u" _RC_CHOP |", _MCW_RC, _RC_CHOP},
        {u" _RC_UP |", _MCW_RC, _RC_UP},
        {u" _RC_DOWN |", _MCW_RC, _RC_DOWN},
        {u" _RC_NEAR |", _MCW_RC, _RC_NEAR},
        {u" _PC_24", _PC_24, _PC_24},
        {u" _PC_53", _PC_53, _PC_53},
        {u" _PC_64", _MCW_PC, _PC_64},
    };
    AString text;
    for (const auto& flag : flags)
        if ((word & flag.mask) == flag.value) text += flag.name;
    return text;
}

void FloatControl::dump() {
    dbgPrintf("Information about the current Float Control Point Word : %s \n", describe(getCurrent()));
}

// Does not handle the fault: it clears the status and lets the search go on, so that the
// translator can throw.
LONG FPExceptionUnmasker::clearStatus(EXCEPTION_POINTERS* fault) {
    const DWORD code = fault->ExceptionRecord->ExceptionCode;
    // Underflow is tested by itself because the code for a stack check lies between it and
    // overflow.
    const bool isFloatingPoint = (code >= EXCEPTION_FLT_DENORMAL_OPERAND && code <= EXCEPTION_FLT_OVERFLOW) ||
                                 code == EXCEPTION_FLT_UNDERFLOW;
    // Reading clears the flags, and writing the same word back after the reset keeps the
    // exceptions unmasked.
    if (isFloatingPoint) setCurrent(getCurrent());
    return EXCEPTION_CONTINUE_SEARCH;
}
