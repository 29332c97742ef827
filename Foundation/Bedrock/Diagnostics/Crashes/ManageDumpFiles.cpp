#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Faults/CrashStep.h"
#include "Platform/Faults/DumpDescriptors.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>

namespace {

constexpr int LongestPath = 4096;
constexpr DWORD MillisecondsForLock = 3000; // a thread that crashed while it held one never gives it back

// What dumps are named after. All of this lies in static memory, since the heap may be what a crash is about.
class DumpNames {
public:
    // Adopts the names of the present journal and its folder.
    void update() {
        AString name = FileUtil::Split(AutoName::getMiniDumpJournalName()).name;
        if (name.isEmpty()) name = u"journal";
        const AString folder = AutoName::dumpDirectory();
        CSingleLock lock(&m_lock);
        lock.Lock(MillisecondsForLock);
        if (name == m_name && folder == m_folder) return;
        wcscpy_s(m_name, LongestPath, name.left(LongestPath - 1));
        wcscpy_s(m_folder, LongestPath, folder.left(LongestPath - 1));
        m_last = -1;
    }

    // Makes the file of the next number. `path` receives the name that was tried last.
    HANDLE createFile(AString& path) {
        CSingleLock lock(&m_lock);
        lock.Lock(MillisecondsForLock);
        if (m_last < 0) skipExisting();
        for (int attempt = 0; attempt < 6; ++attempt) {
            path = AutoName::newFile(m_folder, m_name, u"dmp", ++m_last);
            const HANDLE file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW);
            if (file != INVALID_HANDLE_VALUE) return file;
            skipExisting(); // another session has taken it
        }
        return INVALID_HANDLE_VALUE;
    }

private:
    void skipExisting() {
        unsigned highest = 0;
        platform::tryStep(
            [&] { AutoName::numSinglyNumberedFiles(m_folder, m_name, u"dmp", nullptr, &highest); });
        m_last = std::max(m_last, highest < INT32_MAX ? int(highest) : 0);
    }

    CCriticalSection m_lock;
    TCHAR m_folder[LongestPath] = u"";
    TCHAR m_name[LongestPath] = u"";
    int m_last = -1; // number; not known yet
};
constinit DumpNames g_names;

constinit CCriticalSection g_primaryLock; // one fault may hit several threads at once
constinit TCHAR g_primaryPath[LongestPath] = u"";

struct PrimaryLock : CSingleLock {
    PrimaryLock() : CSingleLock(&g_primaryLock) { Lock(MillisecondsForLock); }
};

} // namespace

void ManageDumpFiles::establishPrecursors() { ManageProduct::singleton(); }

void ManageDumpFiles::prepareForCrash() {
    platform::tryStep([] { g_names.update(); }); // there may be no folder for journals
    platform::DumpDescriptors::keep();
}

Err ManageDumpFiles::createMiniDump(AString& path, DWORD type, EXCEPTION_POINTERS* exception) {
    // In a damaged process the names stay as they were prepared, unless a journal is played from another
    // folder.
    platform::tryStep([] {
        if (!platform::isHandlingFatalFault() || FYI::filePlaying()) g_names.update();
    });
    const platform::DumpDescriptors descriptors;
    const HANDLE file = g_names.createFile(path);
    if (file == INVALID_HANDLE_VALUE) return Err::Failure;
    if (DebugModes::MaxiDump.isSet()) type |= MiniDumpWithFullMemory;
    const bool written = MiniDumpWriteDump(file, type, exception);
    if (CloseHandle(file) && written) return Err::Success;
    DeleteFileW(path); // on a full disk the journal needs the room
    return Err::Failure;
}

Err ManageDumpFiles::capturePrimaryMiniDumpUnlessExistsAlready(EXCEPTION_POINTERS* exception) {
    const PrimaryLock lock;
    if (*g_primaryPath) return Err::Success;
    AString path;
    const Err result = createMiniDump(path, MiniDumpNormal, exception);
    if (!failed(result)) wcscpy_s(g_primaryPath, LongestPath, path);
    return result;
}

void ManageDumpFiles::captureMiniDumpOfHandledFailure(EXCEPTION_POINTERS* exception) {
    AString path;
    if (!m_hasDumpedHandledFailure.exchange(true)) createMiniDump(path, MiniDumpNormal, exception);
}

Err ManageDumpFiles::releasePrimaryMiniDump(EXCEPTION_POINTERS* exception) {
    PrimaryLock lock;
    const Err result = capturePrimaryMiniDumpUnlessExistsAlready(exception);
    const AString path = g_primaryPath;
    lock.Unlock();
    return !failed(result) && isInteractive() ? sendMiniDump(path, false) : result;
}

Err ManageDumpFiles::cancelPrimaryMiniDump() {
    const PrimaryLock lock;
    if (*g_primaryPath) DeleteFileW(g_primaryPath);
    *g_primaryPath = 0;
    return Err::Success;
}

Err ManageDumpFiles::createAndReleaseMiniDump(EXCEPTION_POINTERS* exception) {
    AString path;
    const Err result = createMiniDump(path, MiniDumpNormal, exception);
    return !failed(result) && isInteractive() ? sendMiniDump(path, true) : result;
}

bool ManageDumpFiles::isInteractive() {
    return !getMainThreadInfo().isNonInteractive() && getManageUI().isUIPresent();
}

Err ManageDumpFiles::sendMiniDump(const AString& path, bool wait) {
    const bool sent =
        product().sendMiniDump(path, {AutoName::getMiniDumpJournalName()}, wait, /*productName=*/nullptr);
    SetErrorMode(SEM_NOGPFAULTERRORBOX);
    return sent ? Err::Success : Err::Failure;
}

vmk::Set<ExceptionInfo>& exceptionRecords() { return ThreadLocal<vmk::Set<ExceptionInfo>>::ofThisThread(); }
