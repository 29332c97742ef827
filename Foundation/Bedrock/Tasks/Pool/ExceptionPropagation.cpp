/*
 * Runs work under a fault handler and, with the policy Record, turns its exceptions into cache
 * entries for the waiting thread to rethrow. structuredTry installs the handler, executeInTryBlock
 * chooses by policy, and executeAndHandleStdExceptions catches, logs and stores. The policies are
 * plain fields, so they must be set before workers start. Reading or clearing the cache has to
 * wait until the work has ended, since the records are written without a lock.
 */
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"
#include "Platform/Base/IgnoreFailure.h"

AString (*ExceptionCache::s_fileNameOf)(const AArchive&) = nullptr;

void ExceptionCache::addRecord(PropagationHint hint, OwnedException exception, const AString& text) {
    keep({hint, std::move(exception), {}, text.left(31)});
}

void ExceptionCache::addStructuredRecord(const EXCEPTION_POINTERS* fault) {
    const bool isKnown = fault && fault->ExceptionRecord;
    keep({PropagationHint::Fault, {}, isKnown ? *fault->ExceptionRecord : EXCEPTION_RECORD(), "structured"});
}

void ExceptionCache::keep(CachedException record) {
    // The atomic increment gives concurrent callers different slots. The fifth record gets index 4
    // and is dropped, yet the count becomes 5, so the failure still shows in the result.
    const int index = m_count++;
    if (index < s_capacity) m_records[index] = std::move(record);
}

void ExceptionCache::clear() {
    m_count = 0;
    m_records = {};
}

void ExceptionCache::propagateExceptions(const AArchive* archive) {
    if (m_count <= 0) return;
    // Whoever catches the exception now owns it. The count stays, so a second call finds the slot
    // without an object and throws one of the general exceptions below.
    if (CException* const exception = m_records[0].exception.release()) throw exception;
    if (!archive) throw DbgCrashException();
    Archive::throwException(Archive::CorruptData,
                            "ExceptionCache::propagateExceptions: cached fatal exceptions",
                            s_fileNameOf(*archive));
}

ExceptionPropagation& ExceptionPropagation::propagationPolicy(ExceptionPropagationPolicy policy) {
    m_recordsExceptions = policy == ExceptionPropagationPolicy::Record;
    return *this;
}

ExceptionPropagation& ExceptionPropagation::taskCleanup(TaskCleanupPolicy policy) {
    m_leavesCrash = policy == TaskCleanupPolicy::LeaveCrash;
    return *this;
}

void ExceptionPropagation::clearExceptions() {
    m_recordsExceptions = m_leavesCrash = false;
    m_cache.clear();
}

Err ExceptionPropagation::structuredTry(const Work& work, const Work& onCrash, Err ifUnfinished) {
    const platform::FaultScope scope(
        [](void* context, EXCEPTION_POINTERS* fault) {
            const ActiveLog::CrashReport report;
            // An empty function tests false, so callers may pass {} for onCrash.
            if (const Work& told = *static_cast<const Work*>(context)) told();
            const DWORD code = fault && fault->ExceptionRecord ? fault->ExceptionRecord->ExceptionCode : 0;
            FYI::fyiWithThread(AString().format("captureTryCrash 0x%08x", code));
            if (platform::isHandlingFatalFault())
                dumpFiles().capturePrimaryMiniDumpUnlessExistsAlready(fault);
            else
                dumpFiles().captureMiniDumpOfHandledFailure(fault);
        },
        const_cast<Work*>(&onCrash));
    return executeInTryBlock(work, ifUnfinished);
}

Err ExceptionPropagation::executeInTryBlock(const Work& work, Err ifUnfinished) {
    const SystemHooks::InTryBlockSwapper tryBlock;
    // Without Record, an exception passes straight through to the caller and ifUnfinished plays no
    // part.
    if (m_recordsExceptions) return executeAndHandleStdExceptions(work, ifUnfinished);
    work();
    return Err::Success;
}

Err ExceptionPropagation::executeAndHandleStdExceptions(const Work& work, Err ifUnfinished) {
    // This value stands if the work throws. With Success, a thrown CException adds one record and
    // the count alone makes the result Err::Exception. With another error code, logError adds a
    // second record.
    Err result = ifUnfinished;
    try {
        work();
        result = Err::Success;
    } catch (Archive::Exception* exception) {
        // This handler must come before the one for CException*, which would match archive
        // exceptions too.
        const bool isCancelled = exception->m_cause == Archive::LoadCancelled;
        logEventAndSave(PropagationHint::Object, OwnedException(exception),
                        isCancelled ? "user cancelled" : "archive exception");
    } catch (CException* exception) {
        m_cache.addRecord(PropagationHint::Object, OwnedException(exception), "CException");
    } catch (const std::exception& exception) {
        // The exception object ends with this handler, so its text is kept instead and
        // propagateExceptions has no object to rethrow.
        const auto note = [&] { logEventAndSave(PropagationHint::NoObject, {}, exception.what()); };
        // When memory has run out, there may be none for the text.
        if (!ignoreFailure(note)) m_cache.addRecord(PropagationHint::NoObject, {}, "CException");
    } catch (...) {
        m_cache.addRecord(PropagationHint::NoObject, {}, "CException");
    }
    logError(result);
    // The count covers the whole cache, so records of earlier work also give Err::Exception until
    // clearExceptions is called.
    return result == Err::Exception || m_cache.numFatalExceptions() > 0 ? Err::Exception : Err::Success;
}

void ExceptionPropagation::logError(Err err) {
    // Err::Exception needs no entry here, because the handler that caught the exception has
    // already added one.
    if (err != Err::Success && err != Err::Exception)
        logEventAndSave(PropagationHint::Error, {}, AString().format("Err=%d", int(err)));
}

void ExceptionPropagation::logEventAndSave(PropagationHint hint, OwnedException exception,
                                           const AString& text) {
    // The prefix and task name use up part of the 31 characters that the record keeps, while the
    // log comment is given the entire line.
    const AString line = AString().format("E: %s %s", tasking().currentCostAccumulator().getTaskName(), text);
    FYI::fyiComment(line, true);
    m_cache.addRecord(hint, std::move(exception), line);
}

unsigned ExceptionPropagation::consumeStructuredException(RestrictedCleanup& cleanup) {
    m_cache.addStructuredRecord(cleanup.exception);
    // With LeaveCrash the fault is still recorded and counted, but the cleanup is not told that it
    // was consumed.
    if (!m_leavesCrash) cleanup.consumed = true;
    ManageCostAccumulation::singleton().accountUnhandledException();
    return 1;
}
