/*
 * Keeps many integer arrays of differing lengths on disk and lets each grow by one integer at a
 * time. The base class stores an entry with block and length for each array, while the integers
 * lie in one file per size class. A handle carries a copy of its entry and a pointer to the owner,
 * so the owner must outlive it. Appending through a handle writes the integers first and the entry
 * after them, so the stored entry refers to data already written.
 */
#include "Bedrock/Storage/LargeFiles/FileBasedIntArrArr.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <bit>

// Hands out equal-sized blocks of one file and chains the freed ones into a list. The last block
// freed is the first reused: after free(5) and free(2), allocate returns 2, then 5.
class BlockArrayFile {
public:
    explicit BlockArrayFile(int sizeClass)
        : m_blockSize(Int64(sizeof(int)) << sizeClass),
          m_file(generateTempRandomAccessFile(AString().format("OstinArrBlockSize%d_", m_blockSize))) {}

    int allocate() {
        if (m_firstFree == NoBlock) {
            // The file grows before the count does, so a failure here leaves the count unchanged.
            m_file->SetLength(UInt64((m_blockCount + Int64(1)) * m_blockSize));
            return m_blockCount++;
        }
        int next = NoBlock;
        read(m_firstFree, 0, &next, 1, "Unable to read from integer array file");
        return std::exchange(m_firstFree, next);
    }

    void free(int block) {
        if (block < 0) return dbgAssertionFailed();
        // The link is written before the head changes. If the write throws, the list is still
        // intact.
        write(block, 0, &m_firstFree, 1);
        m_firstFree = block;
    }

    // `first` and `count` are in integers.
    void read(int block, int first, int* values, int count, const char* failure) {
        seekTo(block, first);
        const UINT bytes = UINT(count) * sizeof(int);
        if (m_file->Read(values, bytes) == bytes) return;
        dbgWarn(failure);
        AfxThrowFileException(CFileException::genericException);
    }

    void write(int block, int first, const int* values, int count) {
        // 2^28 integers are 2^30 bytes, which fits a UINT. The byte count of a very long array
        // would overflow it in a single write.
        constexpr int mostAtOnce = 1 << 28;
        seekTo(block, first);
        for (Int64 done = 0; done < count; done += mostAtOnce)
            m_file->Write(values + done, UINT(std::min<Int64>(mostAtOnce, count - done)) * sizeof(int));
    }

private:
    static constexpr int NoBlock = -1;

    void seekTo(int block, int first) {
        m_file->Seek(block * m_blockSize + first * Int64(sizeof(int)), CFile::begin);
    }

    int m_firstFree = NoBlock;
    int m_blockCount = 0;
    Int64 m_blockSize;
    Owner<CFile> m_file;
};

FileBasedIntArrArr::FileBasedIntArrArr() = default;
FileBasedIntArrArr::~FileBasedIntArrArr() = default;

int FileBasedIntArrArr::blockIndexForSize(int length) {
    // Subtracting 1 keeps exact powers of two in their own class: 8 gives bit_width(7) = 3, 9
    // gives bit_width(8) = 4. Lengths 1 to 7 are treated as 8.
    if (length > 0) return int(std::bit_width(unsigned(std::max(length, 8) - 1)));
    dbgWarn("Improper block size!");
    return 0;
}

BlockArrayFile& FileBasedIntArrArr::getBlockArrayForSize(int length) {
    const int sizeClass = blockIndexForSize(length);
    m_blockFiles.expand(sizeClass + 1);
    if (!m_blockFiles[sizeClass]) m_blockFiles[sizeClass] = makeOwner<BlockArrayFile>(sizeClass);
    return *m_blockFiles[sizeClass];
}

FileIntArrHandle FileBasedIntArrArr::getAt(int index) { return {*this, index, FileBasedArr::getAt(index)}; }

int FileBasedIntArrArr::appendOne(const Arr<int>& values) {
    ArrayEntry entry = {.length = values.size()};
    // An empty array owns no block. Its blockIndex of 0 means nothing, and the length of 0 tells
    // so.
    if (!values.empty()) {
        BlockArrayFile& blocks = getBlockArrayForSize(entry.length);
        entry.blockIndex = blocks.allocate();
        blocks.write(entry.blockIndex, 0, values.data(), entry.length);
    }
    FileBasedArr::appendOne(entry);
    return size() - 1;
}

int FileIntArrHandle::getAt(int index) const {
    int value = 0;
    if (index < 0 || index >= size())
        dbgAssertionFailed();
    else
        m_owner->getBlockArrayForSize(size()).read(m_entry.blockIndex, index, &value, 1,
                                                   "Unable to read integer in file-based array");
    return value;
}

// Growing from 8 to 9 integers changes from class 3 to 4, so the contents are copied to a new
// block in pieces of up to 128. Growing from 9 to 10 stays in place and writes one integer. An
// empty array has nothing to copy or free and just gets its first block.
void FileIntArrHandle::appendOne(int value) {
    if (size() == INT32_MAX) return dbgAssertionFailed();
    const ArrayEntry old = m_entry;
    ArrayEntry grown = {old.blockIndex, old.length + 1};
    BlockArrayFile* const from = old.length > 0 ? &m_owner->getBlockArrayForSize(old.length) : nullptr;
    BlockArrayFile& to = m_owner->getBlockArrayForSize(grown.length);
    const bool moves = from != &to;
    if (moves) {
        grown.blockIndex = to.allocate();
        int piece[128];
        for (int first = 0; first < old.length; first += int(std::size(piece))) {
            const int count = std::min(int(std::size(piece)), old.length - first);
            from->read(old.blockIndex, first, piece, count,
                       "End-of-file reached in copying file-based array");
            to.write(grown.blockIndex, first, piece, count);
        }
    }
    to.write(grown.blockIndex, old.length, &value, 1);
    // The entry goes first: freeing overwrites the old block.
    m_owner->setAt(m_index, grown);
    m_entry = grown;
    if (moves && from) from->free(old.blockIndex);
}
