// The root object of the imaging library, one per process. The host starts it before anything else of the
// library is used and ends it after its last image; everything reaches it through `PICTORSession::instance`.
// Images and their contexts may also be destroyed after the session, but row providers may not.
#pragma once

#include "Pictor/Session/FileTest.h"
#include "Pictor/Session/SlotTable.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace Pictor {

class DelayLoadPageSystem;
class DirectReadPagingSystem;
class FileSpecifier;
class FixedBlockAllocatorInterface;
class FixedBlockHeapCreatorInterface;
class FormatCodecApiVersionInterface;
class Image;
class ImageFormatCodec;
class ImageImp;
class JobManager;
class MemoryAllocatorInterface;
class PagingFileProviderInterface;
class ReadArgument;
class RunTimeInterface;
class TemporaryFilePagingSystemInterface;
class TemporaryPagingAndJobManager;

class ProgressCallbackInterface {
public:
    virtual ~ProgressCallbackInterface() = default;
    // False asks the caller to stop.
    virtual bool progress(int done, int total) = 0;
};

// Something of the library that lives until the session ends.
class GlobalCleanupInterface {
public:
    virtual ~GlobalCleanupInterface() = default;
    virtual void cleanup() = 0;
};

// What an image does with a large file that can deliver regions.
enum class PagingMode : int {
    Default = 0,    // reads tiles when they are needed, and keeps them in the paging file
    KeepInFile = 1, // reads tiles from the file each time they are needed
    ReadWhole = 2,  // reads all pixels when the image is made
};

// Whether an image keeps its `sourceDescriptor`: never, always, or for files that deliver reduced sizes.
enum class SourceRetention { release = 0, keep = 1, keepForReducedReads = 2 };

class PICTORSession {
public:
    // Throws PICTORSettingsException* without a session.
    static PICTORSession& instance();
    // Null without a session: for destructors, which must not throw.
    static PICTORSession* live();

    // --- settings, made by the host before images are used from several threads. A setter that returns an
    // object returns the previous one.

    // Adds a temporary file for tiles, of at most `size` bytes; 0 means three quarters of the free space.
    // Returns false when the file cannot be made.
    bool addPagingFile(const FileSpecifier& file, std::int64_t size);
    // Sets the budget for tiles in memory, unless tiles are in use; 0 takes it from the memory of the
    // machine. Returns the budget that holds now, in units of the tile heap.
    std::int64_t setTileMemory(int kilobytes);
    int tileMemoryKilobytes() const;
    bool isCodecApiSupported(const FormatCodecApiVersionInterface& version) const;
    // Appends a codec to those that files are tested with; see also `registerCodecsWith`. The codec must
    // outlive the session's use of it. Returns false for one made for another major version of the interface.
    bool registerCodec(ImageFormatCodec* codec);
    int codecCount() const { return int(m_codecs.size()); }
    // Null outside the list.
    ImageFormatCodec* codec(int index) const;
    // Installs the object through which codecs find companion files; with none they look beside the image.
    std::unique_ptr<ReadArgument> setReadArgument(std::unique_ptr<ReadArgument> argument);
    ReadArgument* readArgument() const { return m_readArgument.get(); }
    // The provider and the callback stay the caller's; null removes them.
    PagingFileProviderInterface* setPagingFileProvider(PagingFileProviderInterface* provider);
    ProgressCallbackInterface* setProgressCallback(ProgressCallbackInterface* callback);
    // Never null: without a callback of the host, one that does nothing.
    ProgressCallbackInterface* progressCallback() const { return m_progress; }
    bool hasProgressCallback() const;
    // Throws PICTORSettingsException* once an image exists.
    void setPagingMode(PagingMode mode);
    PagingMode pagingMode() const { return m_pagingMode; }
    // Disabled, images no longer take the tiles of a tiled file as their own.
    void setDirectReadDisabled(bool disabled) { m_directReadDisabled = disabled; }
    bool directReadEnabled() const { return !m_directReadDisabled; }
    // Holds for images made from now on.
    void setSourceRetention(SourceRetention retention) { m_sourceRetention = retention; }
    SourceRetention sourceRetention() const { return m_sourceRetention; }
    // The seven numbers of the library's version; the first two are the version of the codec interface.
    void version(int& a, int& b, int& c, int& d, int& e, int& f, int& g) const;

    // --- memory. Each returns the allocator before it, which stays its owner's; null brings back the
    // library's own.
    MemoryAllocatorInterface* setMemoryAllocator(MemoryAllocatorInterface*);
    MemoryAllocatorInterface* setLargeMemoryAllocator(MemoryAllocatorInterface*);
    FixedBlockHeapCreatorInterface* setFixedBlockHeapCreator(FixedBlockHeapCreatorInterface*);
    // Null when memory runs out. A block remembers its allocator, so it may be freed after another was set.
    void* allocate(std::size_t bytes);
    static void free(void*& block) noexcept;
    // Fills the cache on the first request.
    FixedBlockAllocatorInterface* fixedBlockAllocator(unsigned blockSize,
                                                      FixedBlockAllocatorInterface*& cache);

    // --- services
    RunTimeInterface& runTime() const { return *m_runTime; }
    TemporaryFilePagingSystemInterface& pagingSystem() const;
    JobManager& jobManager() const;
    DelayLoadPageSystem& delayLoadPageSystem();
    DirectReadPagingSystem& directReadPagingSystem();
    MutexLock& creationLock() { return m_creationLock; }
    void addCleanup(std::unique_ptr<GlobalCleanupInterface>);

    // --- images
    void addImage(ImageImp&);
    void removeImage(ImageImp&);
    int imageCount();
    ImageImp* imageAt(int position);
    // Lock it for a whole walk: another thread may delete an image meanwhile.
    SlotTable<ImageImp>& images() { return m_images; }
    // Takes the image and its copies off their file. An image that was opened separately still needs it.
    void refreshSharedImages(const Image&);

    // --- files
    bool isReadableFile(const FileSpecifier&) const;
    // Tests the codecs that know the extension, then all by content. Sets `codec` to the one whose format the
    // file has; to null with FileOfOtherFormat.
    FileTest findCodec(const FileSpecifier&, ImageFormatCodec*& codec) const;
    int countDescriptorComponents(const FileSpecifier&) const;
    bool getDescriptorComponent(const FileSpecifier&, int index, FileSpecifier& component,
                                unsigned& frame) const;

private:
    friend PICTORSession* initializeSession(const FileSpecifier&, std::int64_t);
    friend void destroySession();
    explicit PICTORSession(const FileSpecifier& pagingFile);
    ~PICTORSession();

    std::unique_ptr<RunTimeInterface> m_runTime;
    Light_Mutex m_creationLock;
    std::atomic<MemoryAllocatorInterface*> m_memoryAllocator;
    std::atomic<MemoryAllocatorInterface*> m_largeMemoryAllocator;
    std::atomic<FixedBlockHeapCreatorInterface*> m_fixedBlockHeapCreator;
    std::unique_ptr<ProgressCallbackInterface> m_noProgress;
    ProgressCallbackInterface* m_progress;
    std::unique_ptr<ReadArgument> m_readArgument;
    std::vector<ImageFormatCodec*> m_codecs;
    std::unique_ptr<TemporaryPagingAndJobManager> m_pagingManager;
    std::unique_ptr<DelayLoadPageSystem> m_delayLoad;
    std::unique_ptr<DirectReadPagingSystem> m_directRead;
    SlotTable<ImageImp> m_images;
    SlotTable<GlobalCleanupInterface> m_cleanups;
    SourceRetention m_sourceRetention = SourceRetention::keep;
    PagingMode m_pagingMode = PagingMode::Default;
    bool m_directReadDisabled = false;
};

// The session is the only object that holds settings.
using PICTORSettingsInterface = PICTORSession;

// Pixels are kept in a file of that path, which is made for them and never outlives the process. When it
// cannot be made, that shows when a page is written. Returns the live session when there is one.
PICTORSession* initializeSession(const FileSpecifier& pagingFile, std::int64_t initialPagingSize);
void destroySession();

// Makes a class take its memory from the session. It may be deleted after the session has ended.
struct HeapOperators {
    static void* operator new(std::size_t bytes);
    static void operator delete(void* block) noexcept;
};

} // namespace Pictor
