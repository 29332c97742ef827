// During its lifetime, calls `handler` for every fault in the process, before the other vectored handlers if
// `first` is set and after them otherwise.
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
