/*
 * Gives a session its memory, files, transfers, text conversion and allocators through POSIX calls
 * and the platform layer. A file id stands for a place in m_files, which addFile fills and
 * closeFile clears; calls on open files find the descriptor through descriptorOf. Transfers finish
 * in the calling thread: run takes a free ticket, moves the bytes and notes the outcome, and the
 * ticket stays taken until releaseTicket. WinHeap counts its blocks against a budget and keeps one
 * freed block for reuse. Files and tickets have separate mutexes, and run does not hold both at
 * once.
 */
#include "Pictor/Session/WindowsRunTime.h"

#include "Pictor/Session/StringBuffer.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Memory.h"
#include "Platform/System/System.h"

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <limits>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace Pictor {

namespace {

constexpr std::size_t largestBlockCount = 512;
constexpr std::size_t largestSpareBytes = 8 << 20;
// The system lets one thread at a time write to a file, and all pictures lie in one: others get their turn
// after each piece. Pieces end at multiples of their size, since the system may have to read a page before it
// writes a part of it.
constexpr std::size_t pieceBytes = 256 << 10;

// Stateless, and there as long as the process: a block may outlive its session.
template <class T> T* instance() {
    static NeverDestroyed<T> instance;
    return &*instance;
}

std::string nativePath(const FileSpecifier& file) {
    // A descriptor is no path. The empty answer makes the open calls fail, so their callers get
    // noFile.
    if (file.kind() != FileSpecifier::file || file.path().isEmpty()) return {};
    return platform::toNative(file.path().wide().c_str());
}

} // namespace

WinHeap::WinHeap(unsigned unitKB, unsigned unitCount, unsigned physicalKB) : m_unitKB(unitKB) {
    // A unit count of 0 asks for 30 percent of physical memory: 16,000,000 KB give 4,800,000 KB,
    // or 300,000 units of 16 KB. unitKB must not be 0.
    const std::int64_t wanted = std::int64_t(unitKB) * unitCount;
    const std::int64_t budgetKB = wanted ? wanted : std::int64_t(physicalKB) * 3 / 10;
    m_budget = std::min<std::int64_t>(budgetKB, std::numeric_limits<std::int32_t>::max()) / unitKB;
}

WinHeap::~WinHeap() {
    // Takes back blocks that are still out as well, so their users must be done by now.
    for (const auto& [block, units] : m_blocks) VirtualFree(block);
    if (m_spare.memory) VirtualFree(m_spare.memory);
}

// While little is in use, a request may go over the budget by half of it.
bool WinHeap::budgetAllows(std::int64_t units) {
    if (m_inUse + units <= m_budget) return true;
    // Without this, an empty heap would refuse such a request however often it came. The raised
    // budget stays after the block is freed.
    if (m_inUse == 0 && 2 * m_budget < units) m_budget = units + 2;
    // With a budget of 90 and 30 in use, up to 105 more units pass, which is 45 over. With 31 in
    // use nothing may go over.
    return m_inUse <= m_budget / 3 && m_inUse + units - m_budget <= m_budget / 2;
}

void* WinHeap::allocate(std::uint32_t units, bool withinBudget) {
    const std::lock_guard lock(m_mutex);
    // Both limits hold for unchecked requests too. The second keeps the units in use within 32
    // bits.
    if (m_blocks.size() == largestBlockCount || m_inUse + units > std::numeric_limits<std::int32_t>::max())
        return nullptr;
    if (withinBudget && !budgetAllows(units)) return nullptr;
    void* const block = takeMemory(units);
    if (!block) return nullptr;
    // Entered only now, so that memory which could not be had is not counted.
    m_blocks.emplace(block, units);
    m_inUse += units;
    return block;
}

// Clearing memory costs less than having the system map and clear fresh pages.
void* WinHeap::takeMemory(std::uint32_t units) {
    // A spare of another size stays where it is for a later request.
    if (!m_spare.memory || m_spare.units != units) return VirtualAlloc(units * unitBytes());
    // The spare is emptied as it is handed out, or the next request of that size would get the
    // same memory.
    return std::memset(std::exchange(m_spare, {}).memory, 0, units * unitBytes());
}

void WinHeap::free(void*& block) {
    const std::lock_guard lock(m_mutex);
    const auto found = m_blocks.find(block);
    // Null, a block already freed and a pointer from elsewhere end here without effect.
    if (found == m_blocks.end()) return;
    const Block freed = {block, found->second};
    const bool isKept = freed.units * unitBytes() <= largestSpareBytes;
    // A kept block takes the place of the former spare, which goes back to the system; a larger
    // block goes back itself. With units of 16 KB, 512 units are still kept and 513 are not.
    if (void* const unwanted = isKept ? std::exchange(m_spare, freed).memory : block) VirtualFree(unwanted);
    m_inUse -= freed.units;
    m_blocks.erase(found);
    block = nullptr;
}

int WinHeap::remainingUnits() const {
    const std::lock_guard lock(m_mutex);
    // Requests that went over the budget would make the difference negative.
    return int(std::max<std::int64_t>(0, m_budget - m_inUse));
}

int WinHeap::budgetUnits() const {
    const std::lock_guard lock(m_mutex);
    return int(m_budget);
}

WindowsRunTime::~WindowsRunTime() {
    for (const int descriptor : m_files)
        if (descriptor >= 0) close(descriptor);
}

double WindowsRunTime::hypot(double x, double y) const { return std::hypot(x, y); }

bool WindowsRunTime::physicalMemory(unsigned& totalKB, unsigned& availableKB) const {
    // A page size of 4096 bytes is 4 KB, so 4,000,000 pages give 16,000,000 KB.
    totalKB = unsigned(sysconf(_SC_PHYS_PAGES) * (sysconf(_SC_PAGESIZE) / 1024));
    MEMORYSTATUSEX memory{};
    GlobalMemoryStatusEx(&memory); // counts what the system's caches would give back
    availableKB = unsigned(memory.ullAvailPhys / 1024);
    return true;
}

TileHeap* WindowsRunTime::createTileHeap(unsigned unitKB, unsigned unitCount) {
    unsigned totalKB = 0, availableKB = 0;
    physicalMemory(totalKB, availableKB);
    // The total matters only when unitCount is 0. Nothing here keeps the heap, so the caller has
    // to delete it.
    return new WinHeap(unitKB, unitCount, totalKB);
}

std::int64_t largestFileOn(std::u16string_view fileSystemName, std::int64_t freeBytes) {
    // NTFS and exFAT do not start with f and keep the whole free space.
    if (fileSystemName.empty() || foldCase(fileSystemName[0]) != u'f') return freeBytes;
    // The fourth letter tells the kinds apart: FAT32 has a 3 there, while FAT and FAT16 get the
    // lower limit.
    const bool isFat32 = fileSystemName.size() > 3 && fileSystemName[3] == u'3';
    return std::min<std::int64_t>(freeBytes, isFat32 ? 4294967294 : 2147483646);
}

std::int64_t WindowsRunTime::freeDiskSpace(const StringBuffer& path) const {
    const std::u16string file = path.wide();
    const std::size_t folderEnd = file.find_last_of(u"\\/");
    // The separator is kept, so a file directly on a drive gives the root of that drive. A bare
    // name gives the current folder.
    const std::u16string folder = folderEnd == file.npos ? u"." : file.substr(0, folderEnd + 1);
    UInt64 available = 0;
    if (!GetDiskFreeSpaceExW(folder.c_str(), &available, nullptr, nullptr)) return 0;
    return largestFileOn(platform::fileSystemName(folder.c_str()).GetString(), std::int64_t(available));
}

FileId WindowsRunTime::addFile(int descriptor) {
    if (descriptor < 0) return noFile;
    const std::lock_guard lock(m_filesMutex);
    // Ids are places plus one, so 0 is never given out. Closed places are filled first, which
    // keeps the list no longer than the most files ever open together.
    if (m_freeIds.empty()) {
        m_files.push_back(descriptor);
        return FileId(m_files.size());
    }
    const FileId file = m_freeIds.back();
    m_freeIds.pop_back();
    m_files[file - 1] = descriptor;
    return file;
}

int WindowsRunTime::descriptorOf(FileId file) const {
    const std::lock_guard lock(m_filesMutex);
    // An id of 0 wraps to a huge number and fails the check, as an id never given does. The lock
    // ends with the lookup, so a file must not be closed while a transfer on it runs: its
    // descriptor could then belong to another file.
    return file - 1 < m_files.size() ? m_files[file - 1] : -1;
}

FileId WindowsRunTime::openFileForRead(const FileSpecifier& file) {
    return addFile(open(nativePath(file).c_str(), O_RDONLY | O_CLOEXEC));
}

FileId WindowsRunTime::createFile(const FileSpecifier& file) {
    // O_EXCL refuses a file that exists, so nothing gets overwritten.
    return addFile(open(nativePath(file).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
}

FileId WindowsRunTime::createTemporaryFile(const FileSpecifier& file) {
    // Others may write to the folder: a file or link planted under this name must not be opened.
    const std::string path = nativePath(file);
    if (path.empty()) return noFile;
    // Removes a link itself, not what it leads to. Should the name appear again before the open,
    // O_EXCL makes that fail and the answer is noFile.
    unlink(path.c_str());
    const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    // Nobody can open the file by name any more, and its space comes back when the descriptor is
    // closed, even if the process is killed.
    if (descriptor >= 0) unlink(path.c_str());
    return addFile(descriptor);
}

std::int64_t WindowsRunTime::setFileSize(FileId file, std::int64_t size) {
    struct stat information = {};
    const int descriptor = descriptorOf(file);
    // A refusal shows in the size answered.
    if (ftruncate(descriptor, size) != 0) errno = 0;
    // Callers must compare the answer with the size they asked for; 0 also stands for an id that
    // is not open.
    return fstat(descriptor, &information) == 0 ? information.st_size : 0;
}

void WindowsRunTime::discardBytes(FileId file, std::int64_t offset, std::int64_t bytes) {
    // The range then reads as zeros and gives back its disk space, while the file keeps its size.
    // The result can be ignored, as a refusal leaves the bytes in place.
    fallocate(descriptorOf(file), FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, offset, bytes);
}

void WindowsRunTime::closeFile(FileId file) {
    const std::lock_guard lock(m_filesMutex);
    // A second close must stop here, or the id would enter m_freeIds twice and later go to two
    // files.
    if (file - 1 >= m_files.size() || m_files[file - 1] < 0) return;
    close(std::exchange(m_files[file - 1], -1));
    m_freeIds.push_back(file);
}

template <class Buffer, class Transfer>
FileIOTicket* WindowsRunTime::run(Buffer* buffer, std::size_t bytes, std::int64_t offset, FileId file,
                                  Transfer transfer) {
    std::unique_lock lock(m_ticketsMutex);
    auto ticket = m_tickets.end();
    // With all tickets taken, this waits until another thread releases one, so no thread may hold
    // them all and ask for more.
    m_ticketReleased.wait(lock, [&] {
        ticket = std::find_if(m_tickets.begin(), m_tickets.end(), [](auto& any) { return !any.m_buffer; });
        return ticket != m_tickets.end();
    });
    // This marks the ticket as taken, which needs a buffer that is not null. Others now pass it
    // over, so the transfer can run without the lock.
    ticket->m_buffer = buffer;
    lock.unlock();

    // Remains the answer if the file is not open.
    ticket->m_status = FileIOTicket::failed;
    ticket->m_error = FileIOTicket::idle;
    const int descriptor = descriptorOf(file);
    if (descriptor < 0) return &*ticket;
    while (bytes) {
        // From offset 5000, 600,000 bytes go in pieces of 257,144, 262,144 and 80,712 bytes: the
        // first is shortened to end at a multiple of 262,144.
        const std::size_t piece = std::min(bytes, pieceBytes - std::size_t(offset) % pieceBytes);
        const ssize_t moved = transfer(descriptor, buffer, piece, off_t(offset));
        // A signal came before any byte moved, so the same piece is tried again.
        if (moved < 0 && errno == EINTR) continue;
        // A short transfer is no failure, as the loop goes on from where it stopped. What moved
        // before a failure stays moved, and the ticket does not tell how much that was.
        if (moved <= 0) {
            const bool isFull = errno == ENOSPC || errno == EDQUOT || errno == EFBIG;
            ticket->m_error = moved == 0 ? FileIOTicket::endOfFile
                                         : (isFull ? FileIOTicket::diskFull : FileIOTicket::otherFailure);
            return &*ticket;
        }
        buffer += moved;
        offset += moved;
        bytes -= std::size_t(moved);
    }
    // A request for 0 bytes of an open file also ends here as complete.
    ticket->m_status = FileIOTicket::complete;
    ticket->m_error = FileIOTicket::none;
    return &*ticket;
}

FileIOTicket* WindowsRunTime::readAsync(void* buffer, std::size_t bytes, std::int64_t offset, FileId file) {
    return run(static_cast<char*>(buffer), bytes, offset, file, pread);
}

FileIOTicket* WindowsRunTime::writeAsync(const void* buffer, std::size_t bytes, std::int64_t offset,
                                         FileId file) {
    return run(static_cast<const char*>(buffer), bytes, offset, file, pwrite);
}

void WindowsRunTime::releaseTicket(FileIOTicket* ticket) {
    const std::lock_guard lock(m_ticketsMutex);
    auto& released = static_cast<WinFileIOTicket&>(*ticket);
    released.m_status = FileIOTicket::failed;
    released.m_error = FileIOTicket::idle;
    // The ticket is free from here on. The caller must not look at it again, since a waiting call
    // may take it at once.
    released.m_buffer = nullptr;
    m_ticketReleased.notify_one();
}

void WindowsRunTime::convertString(const StringBuffer& source, StringBuffer& target,
                                   unsigned targetEncoding) const {
    if (source.isEmpty()) return target.copyFrom(source);
    const bool isWide = source.encoding() == utf16Text || source.encoding() == utf16TextSecond;
    switch (targetEncoding) {
    case utf16Text:
        if (isWide) return target.copyFrom(source);
        return target.copyFrom(StringBuffer(source.wide()));
    case utf8Text:
    case asciiText:
    case multibyteText: {
        // Narrow text is copied unchanged, whichever narrow encoding is wanted.
        if (!isWide) return target.copyFrom(source);
        const std::string text = source.utf8();
        // The closing zero counts, so Plan takes 5 bytes. The bytes are UTF-8 in all three cases,
        // and a wish for asciiText is answered with multibyteText.
        return target.assign(int(text.size()) + 1, text.c_str(),
                             targetEncoding == utf8Text ? utf8Text : multibyteText);
    }
    }
}

void WindowsRunTime::toNativeWide(const StringBuffer& source, StringBuffer& target) const {
    if (source.encoding() == utf16Text) return target.copyFrom(source);
    convertString(source, target, utf16Text);
}

unsigned WindowsRunTime::multibyteByteLength(const unsigned char* text) const {
    return unsigned(std::strlen(reinterpret_cast<const char*>(text))) + 1;
}

void WindowsRunTime::assertFailed(const char* expression, const char* file, unsigned line) const {
    // Prints the expression with its place and aborts the process, so it does not return.
    __assert_fail(expression, file, line, "Pictor");
}

bool WindowsRunTime::loggingEnabled() const {
    const char* const value = std::getenv("PICTORLOGGING");
    return value && std::strcmp(value, "1") == 0;
}

// This allocator and the two below belong to the process and serve all sessions, so callers must
// not delete them.
MemoryAllocatorInterface* WindowsRunTime::memoryAllocator() { return instance<DefaultMemoryAllocator>(); }
MemoryAllocatorInterface* WindowsRunTime::largeMemoryAllocator() {
    return instance<DefaultLargeMemoryAllocator>();
}
FixedBlockHeapCreatorInterface* WindowsRunTime::fixedBlockHeapCreator() {
    return instance<DefaultFixedBlockHeapCreator>();
}

} // namespace Pictor
