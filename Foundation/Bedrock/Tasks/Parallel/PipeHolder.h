// The channel between co-routines. Its holder owns one pipe at a time, and notifies it when the receiving end
// begins and finishes.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Base/Types.h"

#include <atomic>

class _PipeBase {
public:
    BEDROCK_CLASS_ALLOCATION

    _PipeBase(const _PipeBase&) = delete;
    _PipeBase& operator=(const _PipeBase&) = delete;
    virtual ~_PipeBase() = default;
    virtual void readySource() {}
    virtual void finishSource() {}
    virtual void readyTarget() {}
    virtual void finishTarget() {}

    int getUniqueId() const { return m_uniqueId; }
    void setUniqueId(int id) { m_uniqueId = id; }
    LONG getNextSerialNumber() const { return ++m_serialNumber; } // from 1 on, for any thread

protected:
    _PipeBase() = default;

private:
    int m_uniqueId = 0;
    mutable std::atomic<LONG> m_serialNumber = 0;
};

class PipeHolder {
public:
    PipeHolder() = default;
    PipeHolder(const PipeHolder&) = delete;
    PipeHolder& operator=(const PipeHolder&) = delete;
    virtual ~PipeHolder() = default; // does not finish the pipe

    // False, with a warning, when there is a pipe already, which stays, or when none is given. What is not
    // taken stays with the caller.
    bool assign(Owner<_PipeBase>&& pipe);
    bool assignAndPrime(Owner<_PipeBase>&& pipe); // readies the target
    void flush();                                 // finishes the target
    _PipeBase* pipe() const { return m_pipe.get(); }

    static bool warnUnless(bool ok);

private:
    Owner<_PipeBase> m_pipe;
};
