// The thread's floating-point unit: which exceptions trap, how results are rounded, what happens to denormal
// numbers. The words are those of `_control87`, whatever the processor keeps.
#pragma once

#include "Platform/Base/Types.h"

enum : UINT {
    _EM_INEXACT = 0x01,
    _EM_UNDERFLOW = 0x02,
    _EM_OVERFLOW = 0x04,
    _EM_ZERODIVIDE = 0x08,
    _EM_INVALID = 0x10,
    _EM_DENORMAL = 0x00080000,
    _MCW_EM = 0x0008001F, // exceptions that do not trap

    _RC_NEAR = 0,
    _RC_DOWN = 0x100,
    _RC_UP = 0x200,
    _RC_CHOP = 0x300,
    _MCW_RC = 0x300,

    _DN_SAVE = 0,
    _DN_FLUSH = 0x01000000,
    _DN_FLUSH_OPERANDS_SAVE_RESULTS = 0x02000000,
    _DN_SAVE_OPERANDS_FLUSH_RESULTS = 0x03000000,
    _MCW_DN = 0x03000000,

    // Remembered only.
    _PC_64 = 0,
    _PC_53 = 0x00010000,
    _PC_24 = 0x00020000,
    _MCW_PC = 0x00030000,
    _IC_AFFINE = 0x00040000,
    _MCW_IC = 0x00040000,
};

// Sets the bits of `word` under `mask` and returns the whole control word.
UINT _control87(UINT word, UINT mask);
UINT _clearfp(); // clears and returns the raised exceptions, as bits of _MCW_EM
void _fpreset();
