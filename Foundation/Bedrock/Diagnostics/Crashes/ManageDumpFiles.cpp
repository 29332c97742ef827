#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

void ManageDumpFiles::establishPrecursors() { ManageProduct::singleton(); }

Err ManageDumpFiles::createMiniDump(AString& path, DWORD type, EXCEPTION_POINTERS* exception) {
    AString name = FileUtil::Split(AutoName::getMiniDumpJournalName()).name;
    if (name.isEmpty()) name = u"journal";
    const AString folder = AutoName::dumpDirectory();
    HANDLE file = INVALID_HANDLE_VALUE;
    for (int attempt = 0; attempt < 6 && file == INVALID_HANDLE_VALUE; ++attempt) {
        path = AutoName::newFile(folder, name, u"dmp");
        file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW);
    }
    if (file == INVALID_HANDLE_VALUE) return Err::Failure;
    if (DebugModes::MaxiDump.isSet()) type |= MiniDumpWithFullMemory;
    const bool written = MiniDumpWriteDump(file, type, exception);
    if (CloseHandle(file) && written) return Err::Success;
    DeleteFileW(path); // on a full disk the journal needs the room
    return Err::Failure;
}

Err ManageDumpFiles::capturePrimaryMiniDumpUnlessExistsAlready(EXCEPTION_POINTERS* exception) {
    const std::lock_guard lock(m_mutex);
    if (!m_primaryPath.isEmpty()) return Err::Success;
    AString path;
    const Err result = createMiniDump(path, MiniDumpNormal, exception);
    if (!failed(result)) m_primaryPath = path;
    return result;
}

void ManageDumpFiles::captureMiniDumpOfHandledFailure(EXCEPTION_POINTERS* exception) {
    AString path;
    if (!m_hasDumpedHandledFailure.exchange(true)) createMiniDump(path, MiniDumpNormal, exception);
}

Err ManageDumpFiles::releasePrimaryMiniDump(EXCEPTION_POINTERS* exception) {
    std::unique_lock lock(m_mutex);
    const Err result = capturePrimaryMiniDumpUnlessExistsAlready(exception);
    const AString path = m_primaryPath;
    lock.unlock();
    return !failed(result) && isInteractive() ? sendMiniDump(path, false) : result;
}

Err ManageDumpFiles::cancelPrimaryMiniDump() {
    const std::lock_guard lock(m_mutex);
    if (!m_primaryPath.isEmpty()) DeleteFileW(m_primaryPath);
    m_primaryPath = AString();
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
