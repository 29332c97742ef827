// Where the tiles of an image are kept while nobody uses them: a page holds the pixels of one tile. The
// paging manager keeps pages in temporary files; the systems of SourcePaging.h read them from the image's own
// file.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor {

class FileSpecifier;

// What the pages of an image have in common. For the paging manager it is their size, for a page source the
// source.
using PageVolume = std::int64_t;
using PageId = std::int64_t;

// Reads and writes throw SystemException* when not all bytes moved.
class PagingSystemInterface {
public:
    virtual ~PagingSystemInterface() = default;
    // Whether pages of this volume can be written.
    virtual bool isValidPage(PageVolume) const = 0;
    // A page for the tile; every page taken is given back with `releasePage`.
    virtual PageId pageId(PageVolume, int row, unsigned column) = 0;
    virtual void releasePage(PageVolume, PageId) = 0;
    // A page never written leaves its part of the buffer as it is.
    virtual void readPages(PageVolume, int count, const PageId* pages, void* buffer) = 0;
    virtual void writePages(PageVolume, const PageId* pages, int count, const void* buffer) = 0;

    void readPage(PageVolume volume, PageId page, void* buffer) { readPages(volume, 1, &page, buffer); }
    void writePage(PageVolume volume, PageId page, const void* buffer) {
        writePages(volume, &page, 1, buffer);
    }
};

// Asked for another temporary file when those in use are full.
class PagingFileProviderInterface {
public:
    virtual ~PagingFileProviderInterface() = default;
    virtual bool providePagingFile(std::uint64_t bytesNeeded, FileSpecifier& file, std::int64_t& size) = 0;
};

class TemporaryFilePagingSystemInterface : public PagingSystemInterface {
public:
    virtual PageVolume createVolume(std::size_t tileBytes) = 0;
    // A size of 0 means three quarters of the free space.
    virtual bool addPagingFile(const FileSpecifier&, std::int64_t size) = 0;
    virtual PagingFileProviderInterface* setPagingFileProvider(PagingFileProviderInterface*) = 0;
};

} // namespace Pictor
