/*
 * Keeps one pointer per thread in a TLS slot of the platform. Both classes go through the same
 * helpers: allocateSlot raises a memory exception when no slot is left, while a failing store or
 * read only gives a warning. Freeing a slot does not delete what the threads stored in it.
 */
#include "Bedrock/Core/Life/ThreadLocalPointer.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"
#include "Platform/Threads/Threads.h"

#include <utility>

constinit const ControlledLocalPointer* ControlledLocalPointer::s_taskBlock = nullptr;

namespace {

DWORD allocateSlot() {
    const DWORD slot = TlsAlloc();
    if (slot == TLS_OUT_OF_INDEXES) MemFile::raiseMemoryException(__LINE__, "ThreadLocalPointer");
    return slot;
}

void store(DWORD slot, void* pointer) {
    if (TlsSetValue(slot, pointer)) return;
    if (const DWORD error = GetLastError())
        dbgWarn(AString().format("Failed to set thread-local pointer, error code: %d", error));
}

// TlsGetValue returns null both for a stored null and for a failure; the last error, which is zero
// after a success, tells them apart.
void* read(DWORD slot) {
    void* const pointer = TlsGetValue(slot);
    if (pointer) return pointer;
    if (const DWORD error = GetLastError())
        dbgWarn(AString().format("Failed to get thread-local pointer, error code: %d", error));
    return nullptr;
}

} // namespace

ThreadLocalPointer::ThreadLocalPointer() : m_slot(allocateSlot()) {}
ThreadLocalPointer::~ThreadLocalPointer() { TlsFree(m_slot); }

ThreadLocalPointer& ThreadLocalPointer::operator=(void* pointer) {
    store(m_slot, pointer);
    return *this;
}

void* ThreadLocalPointer::ptr() const { return read(m_slot); }

void ControlledLocalPointer::engage() {
    if (m_isEngaged) return;
    m_slot = allocateSlot();
    // Set last, so that an allocation that throws leaves the pointer disengaged.
    m_isEngaged = true;
}

void ControlledLocalPointer::disengage() {
    if (!m_isEngaged) return;
    m_isEngaged = false;
    TlsFree(std::exchange(m_slot, s_noSlot));
}

ControlledLocalPointer& ControlledLocalPointer::operator=(void* pointer) {
    if (!m_isEngaged) {
        dbgWarn("setValue on disengaged ControlledLocalPointer");
        return *this;
    }
    // Storing null is exempt, and so is the task block's own pointer, which has to come first. The
    // value is stored in spite of the warning.
    if (pointer && s_taskBlock && s_taskBlock != this && !*s_taskBlock)
        dbgWarn("setValue on engaged ControlledLocalPointer before existence of TaskBlock");
    store(m_slot, pointer);
    return *this;
}

void* ControlledLocalPointer::ptr() const {
    if (m_isEngaged) return read(m_slot);
    dbgWarn("getValue on disengaged ControlledLocalPointer");
    return nullptr;
}
