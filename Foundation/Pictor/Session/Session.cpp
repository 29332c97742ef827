/*
 * Keeps the session of the process behind one global pointer and carries out its settings, memory,
 * cleanups and list of images. The host creates it with `initializeSession`, other code reaches it
 * through `instance`, and `destroySession` ends it. Allocators and the progress callback fall back
 * to built-in ones when null is set. Blocks carry their allocator in a header in front of them,
 * while images and cleanups are entered in slot tables under the tables' own locks.
 */
#include "Pictor/Session/Session.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Files/SourcePaging.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/PagingManager.h"
#include "Pictor/Session/WindowsRunTime.h"

#include <new>
#include <utility>

namespace Pictor {

namespace {

PICTORSession* g_session = nullptr;

constexpr int apiMajorVersion = 7;

class NoOpProgressCallback : public ProgressCallbackInterface {
    bool progress(int, int) override { return true; }
};

// Stands before each block that the session gives out.
struct alignas(std::max_align_t) BlockHeader {
    // The struct's size is a multiple of its alignment, so stepping over the header keeps the
    // alignment that the allocator gave.
    MemoryAllocatorInterface* allocator;
};

} // namespace

PICTORSession* initializeSession(const FileSpecifier& pagingFile, std::int64_t /*initialPagingSize*/) {
    // While a session lives, a further call ignores its paging file.
    if (!g_session) g_session = new PICTORSession(pagingFile);
    return g_session;
}

void destroySession() {
    // The pointer is cleared only after the destructor has run, so a cleanup that calls `instance`
    // still finds the session.
    delete g_session;
    g_session = nullptr;
}

PICTORSession* PICTORSession::live() { return g_session; }

PICTORSession& PICTORSession::instance() {
    if (g_session) return *g_session;
    throw new PICTORSettingsException("Session probably not initialized correctly if at all.",
                                      SettingsFailure::NoSession);
}

// Members are built in the order of their declaration: the run time comes first because the
// allocators are taken from it, and the idle callback precedes the pointer to it.
PICTORSession::PICTORSession(const FileSpecifier& pagingFile)
    : m_runTime(std::make_unique<WindowsRunTime>()), m_memoryAllocator(m_runTime->memoryAllocator()),
      m_largeMemoryAllocator(m_runTime->largeMemoryAllocator()),
      m_fixedBlockHeapCreator(m_runTime->fixedBlockHeapCreator()),
      m_noProgress(std::make_unique<NoOpProgressCallback>()), m_progress(m_noProgress.get()),
      m_pagingManager(std::make_unique<TemporaryPagingAndJobManager>(*m_runTime)) {
    addPagingFile(pagingFile, 0);
}

PICTORSession::~PICTORSession() {
    // Images may outlive the session, so they are told while its members still exist.
    m_images.forEach([](ImageImp& image) { image.leaveSession(); });
    // Runs from the highest occupied slot down, so later cleanups go before earlier ones. Each
    // leaves the table before it runs and the count is taken afresh, so one added meanwhile is run
    // too. With an empty table the position is -1 and `liveAt` gives null, which ends the loop.
    while (GlobalCleanupInterface* const last = m_cleanups.liveAt(m_cleanups.liveCount() - 1)) {
        m_cleanups.remove(last);
        last->cleanup();
        delete last;
    }
}

// --- settings

bool PICTORSession::addPagingFile(const FileSpecifier& file, std::int64_t size) {
    return m_pagingManager->addPagingFile(file, size);
}

std::int64_t PICTORSession::setTileMemory(int kilobytes) { return m_pagingManager->setTileMemory(kilobytes); }
int PICTORSession::tileMemoryKilobytes() const { return m_pagingManager->tileMemoryKilobytes(); }

bool PICTORSession::isCodecApiSupported(const FormatCodecApiVersionInterface& version) const {
    return version.majorVersion() == apiMajorVersion;
}

bool PICTORSession::registerCodec(ImageFormatCodec* codec) {
    int major = 0, minor = 0;
    codec->getApiVersion(major, minor);
    // Only the major number decides; the minor one is read and ignored.
    if (major != apiMajorVersion) return false;
    m_codecs.push_back(codec);
    return true;
}

ImageFormatCodec* PICTORSession::codec(int index) const {
    return index >= 0 && index < codecCount() ? m_codecs[std::size_t(index)] : nullptr;
}

std::unique_ptr<ReadArgument> PICTORSession::setReadArgument(std::unique_ptr<ReadArgument> argument) {
    return std::exchange(m_readArgument, std::move(argument));
}

PagingFileProviderInterface* PICTORSession::setPagingFileProvider(PagingFileProviderInterface* provider) {
    return m_pagingManager->setPagingFileProvider(provider);
}

ProgressCallbackInterface* PICTORSession::setProgressCallback(ProgressCallbackInterface* callback) {
    // The idle callback stands in for null, so callers report progress without a test. The
    // returned object may therefore be the idle one, which belongs to the session.
    return std::exchange(m_progress, callback ? callback : m_noProgress.get());
}

bool PICTORSession::hasProgressCallback() const { return m_progress != m_noProgress.get(); }

void PICTORSession::setPagingMode(PagingMode mode) {
    if (imageCount() > 0)
        throw new PICTORSettingsException("Must be called before loading any images",
                                          SettingsFailure::ImagesExist);
    m_pagingMode = mode;
}

void PICTORSession::version(int& a, int& b, int& c, int& d, int& e, int& f, int& g) const {
    a = apiMajorVersion, b = 0, c = 3, d = 0, e = 114, f = 0, g = 1;
}

// --- memory

MemoryAllocatorInterface* PICTORSession::setMemoryAllocator(MemoryAllocatorInterface* allocator) {
    return m_memoryAllocator.exchange(allocator ? allocator : m_runTime->memoryAllocator());
}

MemoryAllocatorInterface* PICTORSession::setLargeMemoryAllocator(MemoryAllocatorInterface* allocator) {
    return m_largeMemoryAllocator.exchange(allocator ? allocator : m_runTime->largeMemoryAllocator());
}

FixedBlockHeapCreatorInterface*
PICTORSession::setFixedBlockHeapCreator(FixedBlockHeapCreatorInterface* creator) {
    return m_fixedBlockHeapCreator.exchange(creator ? creator : m_runTime->fixedBlockHeapCreator());
}

void* PICTORSession::allocate(std::size_t bytes) {
    MemoryAllocatorInterface* const allocator = m_memoryAllocator;
    // The sum wraps for sizes near the maximum: with a header of 8 bytes, SIZE_MAX - 3 would
    // become 4. Such a request yields null instead of a tiny block.
    void* const block =
        bytes + sizeof(BlockHeader) > bytes ? allocator->allocate(bytes + sizeof(BlockHeader)) : nullptr;
    // The addition applies to the new header's address, so the caller gets the first byte behind
    // it.
    return block ? new (block) BlockHeader{allocator} + 1 : nullptr;
}

void PICTORSession::free(void*& block) noexcept {
    if (!block) return;
    // The header names the allocator that made the block, whatever is set now. No session is
    // needed, but that allocator must still exist.
    auto* const header = static_cast<BlockHeader*>(block) - 1;
    void* whole = header;
    header->allocator->free(whole);
    block = nullptr;
}

FixedBlockAllocatorInterface* PICTORSession::fixedBlockAllocator(unsigned blockSize,
                                                                 FixedBlockAllocatorInterface*& cache) {
    const std::lock_guard lock(m_creationLock);
    // The size counts only while the cache is empty, so a caller needs a separate cache for each
    // block size.
    if (!cache) cache = m_fixedBlockHeapCreator.load()->create(blockSize, 50, 0);
    return cache;
}

void* HeapOperators::operator new(std::size_t bytes) {
    if (void* const block = PICTORSession::instance().allocate(bytes)) return block;
    throw std::bad_alloc();
}

void HeapOperators::operator delete(void* block) noexcept { PICTORSession::free(block); }

// --- services

TemporaryFilePagingSystemInterface& PICTORSession::pagingSystem() const { return *m_pagingManager; }
JobManager& PICTORSession::jobManager() const { return *m_pagingManager; }

void PICTORSession::addCleanup(std::unique_ptr<GlobalCleanupInterface> cleanup) {
    const std::lock_guard lock(m_cleanups);
    // The table holds bare pointers; from here on the session's destructor deletes the object.
    m_cleanups.add(cleanup.release());
}

// --- images

void PICTORSession::addImage(ImageImp& image) {
    const std::lock_guard lock(m_images);
    // The identifier is the slot index, which stays valid while other images come and go;
    // `removeImage` relies on it.
    image.setIdentifier(unsigned(m_images.add(&image)));
}

void PICTORSession::removeImage(ImageImp& image) {
    const std::lock_guard lock(m_images);
    // An image of an earlier session is not in the list.
    const int index = int(image.identifier());
    // The slot may by now hold another image, or not exist, in which case `at` gives null;
    // comparing the pointers keeps a stale identifier from removing a stranger.
    if (m_images.at(index) == &image) m_images.removeAt(index);
}

int PICTORSession::imageCount() {
    const std::lock_guard lock(m_images);
    return m_images.liveCount();
}

ImageImp* PICTORSession::imageAt(int position) {
    const std::lock_guard lock(m_images);
    // Positions count live images, not slots: with slots A, empty, B, position 1 is B, whose
    // identifier is 2.
    return m_images.liveAt(position);
}

} // namespace Pictor
