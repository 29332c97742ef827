// Faults of the processor and the system as ordinary exceptions, caught by type. They are thrown while a
// StructuredExceptionTranslator is open on the thread:
//
//     const StructuredExceptionTranslator translator;
//     try { parse(page); } catch (const StructuredException& fault) { report(fault.what()); }
//
// Only faults in code that is linked with this library are thrown. One inside the C or C++ runtime stays a
// crash, since their functions cannot be left by an exception: memcpy from a null pointer, or a stack
// overflow that happens to hit within malloc. So does a fault in a function that is `noexcept`, as
// destructors and most moves are: `room->m_name = AString(u"Hall")` with a null `room`.
#pragma once

#include "Platform/Faults/Faults.h"

#include <stdexcept>

class StructuredException : public std::runtime_error {
public:
    explicit StructuredException(const char* text = "", int code = 0)
        : std::runtime_error(text), m_code(code) {}
    int code() const { return m_code; } // the system's, such as 0xC0000005

private:
    int m_code;
};

class FloatingPointException : public StructuredException {
    using StructuredException::StructuredException;
};

class StructuredExceptionTranslator {
    const platform::FaultTranslator m_translator{throwTyped};

public:
    [[noreturn]] static void throwTyped(void*, EXCEPTION_POINTERS* fault);
};
