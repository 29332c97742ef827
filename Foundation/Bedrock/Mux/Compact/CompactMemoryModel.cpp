/*
 * Grows one file, hands out offsets in it and keeps a few mapped windows for reuse. Growth ends in
 * tryResizeMapping, which allocates the disk space, raises m_mappingSize and makes the present
 * windows stale; resizeMapping asks it for one size, while grow tries several. For a window,
 * fitWindow chooses the offset and mapWindow maps it; recycleView and takeIdleView then pass it
 * from one user to the next. Where locks nest, the order is m_allocationLock, m_lock, m_idleLock,
 * and new code must keep to it.
 */
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Values/GUIDradix32.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Mux/Compact/CompactMemoryView.h"
#include "Bedrock/Storage/Files/GenerateNameForNewTempFile.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileMapping.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/System.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <unistd.h>

namespace {

constexpr UINT MiB = 1 << 20;
constexpr UInt64 GiB = 1 << 30;
constexpr UINT InitialMappingSize = 2 * MiB;
constexpr UINT LargestPlausibleElement = 256 * MiB;
constexpr const TCHAR* ResizeFailed = u"Exception in resizeMapping. CreateFileMapping failed.";

// Gives 0 where the result does not fit.
UInt64 roundUp(UInt64 size, UInt64 step) { return (size + step - 1) / step * step; }

// The current folder may be gone, or be one where users may not write.
AString temporaryFolder() {
    // Creating a file takes both write and search permission on its folder, hence the two flags.
    const AString& folder = bootstrapInfo().configurationFolder();
    return access(platform::toNative(folder).c_str(), W_OK | X_OK) == 0 ? folder : FileUtil::tempDirectory();
}

AString newTemporaryPath() {
    const FileUtil::GenerateNameForNewTempFile name(
        temporaryFolder(), u"ostintemp_" + ConversionBetweenGUIDandRadix32::createARadix32String());
    const TCHAR* const path = name;
    if (!path) dbgAssertionFailed();
    return path;
}

void noteFailure(const AString& message, DWORD lastError) {
    if (lastError != ERROR_SUCCESS)
        FYI::fyiComment(
            formatText(" GetLastError returned %u - %s\n", lastError, FileUtil::formatSysError(lastError)));
    FYI::fyiComment(message);
}

} // namespace

CompactMemoryModel::CompactMemoryModel(BYTE accumulatorIndex)
    : m_accumulatorIndex(accumulatorIndex), m_readOnly(false), m_path(newTemporaryPath()) {
    openFile();
}

CompactMemoryModel::CompactMemoryModel(const AString& path, BYTE accumulatorIndex)
    : m_accumulatorIndex(accumulatorIndex), m_readOnly(true), m_path(path) {
    openFile();
}

CompactMemoryModel::~CompactMemoryModel() { close(); }

void CompactMemoryModel::openFile() {
    m_reservedException = makeOwner<CompactMemoryManagerException>();
    constexpr DWORD ShareAll = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
    const HANDLE file = m_readOnly
                            ? CreateFileW(m_path, GENERIC_READ, ShareAll, OPEN_EXISTING)
                            : CreateFileW(m_path, GENERIC_READ | GENERIC_WRITE, /*sharing=*/0, CREATE_NEW,
                                          FILE_ATTRIBUTE_TEMPORARY | FILE_FLAG_DELETE_ON_CLOSE);
    if (file == INVALID_HANDLE_VALUE) {
        // Read at once, because later calls may overwrite the thread's last error.
        const DWORD error = GetLastError();
        throwManagerException(u"Exception in CompactMemoryModel. CreateFile failed to create the TMP file.",
                              error);
    }
    try {
        if (!m_readOnly) m_path = platform::pathWhileOpen(file);
        m_file = makeOwner<CFile>(file);
        // A read-only model passes 0 to adopt the file's length, so opening an empty file fails
        // here with ERROR_HANDLE_EOF.
        resizeMapping(m_readOnly ? 0 : InitialMappingSize);
    } catch (...) {
        CloseHandle(file);
        throw;
    }
}

void CompactMemoryModel::close() {
    // The exclusive lock waits until no thread is inside mapWindow or tryResizeMapping, which use
    // the handle under the shared lock. Later calls of theirs find m_file null and pass on an
    // invalid handle. The destructor may run this a second time; Abort is then skipped.
    const std::lock_guard lock(m_lock);
    m_closed = true;
    advanceEpoch();
    invalidateViews();
    if (m_file) m_file->Abort(); // nothing of it is needed any more, so a failure does not matter
    m_file.destroy();
}

// The caller holds m_allocationLock. Sets the last error on failure, and then changes nothing.
bool CompactMemoryModel::tryResizeMapping(UInt64 size) {
    const std::shared_lock lock(m_lock);
    const HANDLE file = m_file ? m_file->m_hFile : INVALID_HANDLE_VALUE;
    if (size == 0) {
        Int64 length = 0;
        if (!GetFileSizeEx(file, &length)) return false;
        size = UInt64(length);
    }
    if (size == 0) {
        SetLastError(ERROR_HANDLE_EOF);
        return false;
    }
    if (!platform::allocateFile(file, size)) return false;
    // A size below the present one leaves m_mappingSize as it is, so offsets already handed out
    // stay within it.
    m_mappingSize = std::max<UInt64>(m_mappingSize, size);
    invalidateViews();
    return true;
}

void CompactMemoryModel::resizeMapping(UInt64 size) {
    const std::lock_guard lock(m_allocationLock);
    if (tryResizeMapping(size)) return;
    const DWORD error = GetLastError();
    throwManagerException(ResizeFailed, error);
}

void CompactMemoryModel::grow(UInt64 need, UINT elementSize) {
    // With 2 MiB mapped and 5 MiB needed, the target doubles to 8 MiB. With 1 GiB mapped and 1.25
    // GiB needed, doubling has stopped and the target becomes 2 GiB.
    UInt64 target = m_mappingSize;
    if (need <= target) return;
    while (target < need && target < GiB) target *= 2;
    if (target < need) target += roundUp(need - target, GiB);

    // Tries the target, then half a GiB less, then the bare need. For a target of 2 GiB and a need
    // of 1.25 GiB that is 2, 1.5 and 1.25 GiB.
    for (const UInt64 candidate : {target, target - std::min(target, GiB / 2), need}) {
        const UInt64 size = roundUp(candidate, viewAlignment());
        // Drops a reduced candidate that no longer covers the need, and also the 0 that roundUp
        // gives on overflow.
        if (size < need) continue;
        if (tryResizeMapping(size)) return;
        const DWORD error = GetLastError();
        noteFailure(ResizeFailed, error);
    }
    // Each refusal has been noted in the loop, so ERROR_SUCCESS is passed on and the exception
    // carries no system error.
    if (elementSize <= LargestPlausibleElement)
        throwManagerException(
            formatText("Exception in guaranteeMappingSize. ElementSize is %u. NeedMappingSize is %I64d",
                       elementSize, need),
            ERROR_SUCCESS);
    Archive::throwException(
        Archive::CorruptData,
        formatText(
            "elementSize %u is too big. needMappingSize %I64d is too big. Treat the element as corrupt.",
            elementSize, need),
        m_path);
}

void CompactMemoryModel::guaranteeMappingSize(UInt64 need, UINT elementSize) {
    // grow expects this lock to be held and does not take it itself, since reserveFileSpace calls
    // it with the lock already taken and a std::mutex cannot be locked twice by one thread.
    const std::lock_guard lock(m_allocationLock);
    grow(need, elementSize);
}

UInt64 CompactMemoryModel::reserveFileSpace(UINT extent) {
    if (m_readOnly || extent % CompactBlockLayout::Alignment != 0) {
        dbgAssertionFailed();
        Archive::raiseSoftwareProblemException(m_path);
    }
    const std::lock_guard lock(m_allocationLock);
    const UInt64 offset = m_nextOffset;
    // May throw, so it comes before the offset and the counters change: a failed reservation
    // leaves no gap and is not counted. The lock spans both steps, so two threads cannot get the
    // same offset.
    grow(offset + extent, extent);
    m_nextOffset = offset + extent;
    ++m_blocksAllocated;
    m_bytesAllocated += extent;
    return offset;
}

void CompactMemoryModel::countFreedBlock(UInt64 bytes) {
    ++m_blocksFreed;
    m_bytesFreed += bytes;
}

UINT CompactMemoryModel::viewAlignment() {
    // Computed once. A granularity of 64 KiB gives 2 MiB, the least common multiple of the two;
    // one of 2 MiB or more is kept as it is.
    static const UINT alignment = [] {
        SYSTEM_INFO system{};
        GetSystemInfo(&system);
        const UINT granularity = system.dwAllocationGranularity;
        const UINT multiple =
            granularity < InitialMappingSize ? std::lcm(granularity, InitialMappingSize) : granularity;
        if (!std::has_single_bit(multiple)) dbgAssertionFailed();
        return multiple;
    }();
    return alignment;
}

UInt64 CompactMemoryModel::fitWindow(UInt64 offset, UInt64 windowSize) {
    // A foreign file may have any length. Its last window then reaches beyond the end, where `holds` lets
    // nobody look.
    const UInt64 end = roundUp(m_mappingSize, viewAlignment());
    if (windowSize > end)
        throwManagerException(formatText("Exception in reopenView. getMappingSize()(%I64d) < windowSize(%u).",
                                         getMappingSize(), windowSize),
                              ERROR_SUCCESS);
    // In a file of 8 MiB, a window of 4 MiB wanted at 6 MiB starts at 4 MiB and still covers the
    // wanted offset. If offset and size are multiples of viewAlignment, so is the result.
    return std::min(offset, end - windowSize);
}

BYTE* CompactMemoryModel::mapWindow(UInt64 offset, UInt64 size, BYTE* place) {
    // Keeps close from destroying m_file during the call, while other threads may map at the same
    // time. Copy access gives a read-only model private pages, so a repair can write to memory
    // without reaching the file.
    const std::shared_lock lock(m_lock);
    return static_cast<BYTE*>(MapViewOfFileEx(m_file ? m_file->m_hFile : INVALID_HANDLE_VALUE,
                                              m_readOnly ? FileMapAccess::Copy : FileMapAccess::Write, offset,
                                              size, place));
}

// In these three, a window that is given up is unmapped after the lock is released.
void CompactMemoryModel::recycleView(std::shared_ptr<CompactMemoryView>& view) {
    std::shared_ptr<CompactMemoryView> givenUp = std::move(view);
    if (!givenUp || !givenUp->belongsTo(*this) || !CompactMemoryView::hasOneHolder(givenUp)) return;
    const std::lock_guard lock(m_idleLock);
    // Checked under m_idleLock because invalidateViews raises the generation under the same lock.
    // Otherwise a stale window could slip in just after the store was emptied.
    if (!givenUp->isCurrent()) return;
    // Each swap puts the carried window into the slot and picks up the older one, up to the first
    // empty slot: A, B, empty becomes C, A, B when C is recycled. If all slots are full, the
    // oldest window is left in givenUp and is let go.
    for (std::shared_ptr<CompactMemoryView>& idle : m_idleViews) { // makes room in front
        idle.swap(givenUp);
        if (!givenUp) return;
    }
}

bool CompactMemoryModel::takeIdleView(std::shared_ptr<CompactMemoryView>& view) {
    std::shared_ptr<CompactMemoryView> givenUp;
    const std::lock_guard lock(m_idleLock);
    for (std::shared_ptr<CompactMemoryView>& idle : m_idleViews) {
        if (!idle) continue;
        // Empties the slot, so a window has one taker. If no slot holds a window, `view` keeps
        // what it had.
        givenUp = std::exchange(view, std::move(idle));
        break;
    }
    return view != nullptr;
}

void CompactMemoryModel::invalidateViews() {
    // Declared before the lock so that it is destroyed after it; unmapping the idle windows then
    // holds up nobody waiting for m_idleLock.
    decltype(m_idleViews) givenUp;
    const std::lock_guard lock(m_idleLock);
    ++m_viewGeneration;
    givenUp.swap(m_idleViews);
}

void CompactMemoryModel::keepWindowsSmall() {
    // Cleared before the generation rises, so whoever sees its window become stale also sees that
    // large ones are no longer wanted.
    m_mayEnlargeWindows = false;
    invalidateViews();
}

void CompactMemoryModel::throwManagerException(const AString& message, DWORD lastError) {
    ignoreFailure([&] { // the notes need memory, which may be what has run out
        noteFailure(message, lastError);
        const AString folder = m_readOnly ? FileUtil::directoryFromFile(m_path) : temporaryFolder();
        if (UInt64 available = 0; GetDiskFreeSpaceExW(folder, &available, nullptr, nullptr))
            FYI::fyiComment(formatText("The available free disk space for directory %s is %I64d bytes.",
                                       folder, available));
    });
    // Several threads may fail at once, and each needs an exception of its own. The first takes
    // the reserved object; later ones find the owner empty and allocate another.
    const std::lock_guard lock(m_reserveLock);
    if (!m_reservedException) m_reservedException = makeOwner<CompactMemoryManagerException>();
    m_reservedException->m_text = m_path;
    m_reservedException->m_error = lastError;
    throw m_reservedException.relinquish();
}
