// Hears of every fault in the process while it lives, before those who handle faults or after them.
#pragma once

#include "Platform/Faults/Faults.h"

class VectoredExceptionHandler {
public:
    VectoredExceptionHandler(FaultFilter handler, bool first)
        : m_handle(AddVectoredExceptionHandler(first, handler)) {}
    ~VectoredExceptionHandler() { RemoveVectoredExceptionHandler(m_handle); }
    VectoredExceptionHandler(const VectoredExceptionHandler&) = delete;
    VectoredExceptionHandler& operator=(const VectoredExceptionHandler&) = delete;

private:
    void* m_handle;
};
