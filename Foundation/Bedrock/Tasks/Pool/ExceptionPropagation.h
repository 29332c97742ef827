// Runs work on behalf of another thread. An exception that leaves the work counts as a crash on the spot:
// `onCrash` is called, a dump is written, and the exception continues. With the policy Record, exceptions are
// caught and recorded instead, and the waiting thread rethrows the first one:
//
//     ExceptionPropagation exceptions;
//     exceptions.propagationPolicy(ExceptionPropagationPolicy::Record);
//     ... on a worker: exceptions.structuredTry(work, {}, Err::Success);
//     ... when it has ended: exceptions.xcache().propagateExceptions(nullptr);
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Faults/Faults.h"

#include <array>
#include <atomic>
#include <functional>
#include <memory>

class AArchive;
class CException;
class RestrictedCleanup;

enum class PropagationHint : std::int32_t { None = 0, Error = 1, NoObject = 2, Fault = 3, Object = 4 };
enum class ExceptionPropagationPolicy : std::int32_t { PassOn = 0, Record = 1 };
enum class TaskCleanupPolicy : std::int32_t { ConsumeCrash = 0, LeaveCrash = 1 };

// One recorded exception or fault.
struct CachedException {
    PropagationHint hint = PropagationHint::None;
    OwnedException exception;
    EXCEPTION_RECORD record; // of a fault
    AString text;            // its first 31 characters
};

// What went wrong in some work. Any thread may add to it while the work lasts; it is read afterwards.
class ExceptionCache {
public:
    static constexpr int s_capacity = 4;

    int numFatalExceptions() const { return m_count; } // also those that found no room
    const CachedException& record(int index) const { return m_records[index]; }
    std::atomic<UInt64>& interruptions() { return m_interruptions; }

    void addRecord(PropagationHint hint, OwnedException exception, const AString& text);
    void addStructuredRecord(const EXCEPTION_POINTERS* fault);
    void clear();

    // Throws the first recorded exception, as a CException* whatever its class: `catch (Archive::Exception*)`
    // misses it. When that left no object: an archive exception that names the archive's file, or without an
    // archive DbgCrashException.
    void propagateExceptions(const AArchive* archive);

    static AString (*s_fileNameOf)(const AArchive& archive); // filled by Wiring.cpp

private:
    void keep(CachedException record);

    std::atomic<int> m_count = 0;
    std::array<CachedException, s_capacity> m_records;
    std::atomic<UInt64> m_interruptions = 0;
};

class ExceptionPropagation {
public:
    using Work = std::function<void()>;

    ExceptionPropagation& propagationPolicy(ExceptionPropagationPolicy policy);
    ExceptionPropagation& taskCleanup(TaskCleanupPolicy policy);
    void clearExceptions(); // also puts both policies back

    // Returns Success, or Err::Exception if exceptions are recorded. `ifUnfinished` is the result assumed for
    // work that was left by an exception.
    Err structuredTry(const Work& work, const Work& onCrash, Err ifUnfinished);
    // Takes over the crash that `cleanup` announces.
    unsigned consumeStructuredException(RestrictedCleanup& cleanup);

    ExceptionCache& xcache() { return m_cache; }

private:
    Err executeInTryBlock(const Work& work, Err ifUnfinished);
    Err executeAndHandleStdExceptions(const Work& work, Err ifUnfinished);
    void logError(Err err);
    void logEventAndSave(PropagationHint hint, OwnedException exception, const AString& text);

    ExceptionCache m_cache;
    bool m_recordsExceptions = false;
    bool m_leavesCrash = false;
};
