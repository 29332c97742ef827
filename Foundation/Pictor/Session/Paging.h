// Where the tiles of an image are kept while nobody uses them. A volume is the page table of one image; a
// page is one tile of it. The paging manager keeps pages in temporary files, the systems of SourcePaging.h
// read them from the image's own file.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor {

class FileSpecifier;

using PageVolume = std::int64_t;
using PageId = std::int64_t;

// Reads and writes throw SystemException* when not all bytes moved.
class PagingSystemInterface {
public:
    virtual ~PagingSystemInterface() = default;
    // Whether pages of this volume can be written.
    virtual bool isValidPage(PageVolume) const = 0;
    virtual PageVolume invalidPage() const = 0;
    virtual bool isInvalidVolume(PageVolume) const = 0;
    virtual PageVolume createVolume(unsigned rows, unsigned tilesPerRow, unsigned tileBytes) = 0;
    // Takes the page of a tile; every page taken is given back with `releasePage`. The last one ends the
    // volume.
    virtual PageId pageId(PageVolume, int row, unsigned column) = 0;
    virtual void releasePage(PageVolume, PageId) = 0;
    // A page never written leaves the buffer as it is.
    virtual void readPage(PageVolume, PageId, void* buffer) = 0;
    virtual void readPages(PageVolume, int count, const PageId* pages, void* buffer) = 0;
    virtual void writePage(PageVolume, PageId, const void* buffer) = 0;
    virtual void writePages(PageVolume, const PageId* pages, int count, const void* buffer) = 0;
};

// Asked for another temporary file when those in use are full.
class PagingFileProviderInterface {
public:
    virtual ~PagingFileProviderInterface() = default;
    virtual bool providePagingFile(std::uint64_t bytesNeeded, FileSpecifier& file, std::int64_t& size) = 0;
};

class TemporaryFilePagingSystemInterface : public PagingSystemInterface {
public:
    // A size of 0 means three quarters of the free space.
    virtual bool addPagingFile(const FileSpecifier&, std::int64_t size, int& index) = 0;
    virtual bool reserve(int index, std::int64_t size) = 0;
    virtual PagingFileProviderInterface* setPagingFileProvider(PagingFileProviderInterface*) = 0;
};

} // namespace Pictor
