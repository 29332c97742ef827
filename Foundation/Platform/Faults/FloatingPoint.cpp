/*
 * Translates between the words of `_control87` and MXCSR, the control register of the SSE unit.
 * The register is read afresh on each call, so only the bits it has no place for are stored here.
 * wordOf and controlOf undo each other for the rest. A change also goes to the older unit, so that
 * both trap and round alike. All of this state belongs to the calling thread.
 */
#include "Platform/Faults/FloatingPoint.h"

#include <iterator>
#include <xmmintrin.h>

namespace {

constexpr UINT Default = 0x1F80; // all exceptions masked, to nearest
constexpr UINT DenormalsAreZero = 0x0040, FlushToZero = 0x8000;

// Exception flags in the order of the processor's bits; its masks stand 7 bits higher.
constexpr UINT Exceptions[] = {_EM_INVALID,  _EM_DENORMAL,  _EM_ZERODIVIDE,
                               _EM_OVERFLOW, _EM_UNDERFLOW, _EM_INEXACT};

// Looks at the lowest six bits only: raised flags as they are, masks once shifted down by 7. A
// value of 0x04, the third bit, gives _EM_ZERODIVIDE.
UINT exceptionsOf(UINT bits) {
    UINT word = 0;
    for (UINT i = 0; i < std::size(Exceptions); ++i) word |= bits >> i & 1 ? Exceptions[i] : 0;
    return word;
}

constinit thread_local UINT t_remembered = 0;

UINT wordOf(UINT control) {
    const UINT denormals = control & FlushToZero
                               ? control & DenormalsAreZero ? _DN_FLUSH : _DN_SAVE_OPERANDS_FLUSH_RESULTS
                           : control & DenormalsAreZero ? _DN_FLUSH_OPERANDS_SAVE_RESULTS
                                                        : _DN_SAVE;
    return exceptionsOf(control >> 7) | (control >> 13 & 3) << 8 | denormals | t_remembered;
}

UINT controlOf(UINT word) {
    UINT control = (word & _MCW_RC) >> 8 << 13;
    for (UINT i = 0; i < std::size(Exceptions); ++i) control |= word & Exceptions[i] ? 0x80 << i : 0;
    const UINT denormals = word & _MCW_DN;
    if (denormals == _DN_FLUSH || denormals == _DN_SAVE_OPERANDS_FLUSH_RESULTS) control |= FlushToZero;
    if (denormals == _DN_FLUSH || denormals == _DN_FLUSH_OPERANDS_SAVE_RESULTS) control |= DenormalsAreZero;
    return control;
}

// The older unit, which computes `long double`, has a word of its own; the C library answers by that one.
void setOlderUnit(UINT control) {
    constexpr UINT fullPrecision = 0x300;
    // Both units use the same rounding codes, at bit 13 there and at bit 10 here. Default gives
    // 0x33F.
    const auto word = std::uint16_t(fullPrecision | (control >> 7 & 0x3F) | (control >> 13 & 3) << 10);
    asm volatile("fldcw %0" ::"m"(word));
}

} // namespace

UINT _control87(UINT word, UINT mask) {
    const UINT control = _mm_getcsr();
    const UINT old = wordOf(control);
    if (!mask) return old;
    const UINT wanted = (old & ~mask) | (word & mask);
    t_remembered = wanted & (_MCW_PC | _MCW_IC);
    // controlOf leaves out the raised flags, so they are carried over; otherwise changing a mask
    // would lose what _clearfp has yet to report.
    _mm_setcsr(controlOf(wanted) | (control & _MM_EXCEPT_MASK));
    setOlderUnit(controlOf(wanted));
    return wanted;
}

UINT _clearfp() {
    const UINT control = _mm_getcsr();
    _mm_setcsr(control & ~_MM_EXCEPT_MASK);
    asm volatile("fnclex");
    return exceptionsOf(control);
}

void _fpreset() {
    t_remembered = 0;
    _mm_setcsr(Default);
    asm volatile("fninit");
}
