// An array of growable integer arrays in temporary files; see FileBasedArr.h for failures and threads.
//
// An array of n integers lies in a block of size class k, the smallest k >= 3 with 2^k >= n. Each class has a
// file of blocks of 4 * 2^k bytes. A free block holds the index of the next free one, or -1, in its first 4
// bytes. A further file holds an `ArrayEntry` for each array.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Storage/LargeFiles/FileBasedArr.h"

class BlockArrayFile;
class FileBasedIntArrArr;

struct ArrayEntry {
    int blockIndex = 0;
    int length = 0;
};

// A view of one of the arrays. After it has appended, other handles to the same array are out of date.
class FileIntArrHandle {
public:
    int size() const { return m_entry.length; }
    int getAt(int index) const;
    void appendOne(int value);

private:
    friend class FileBasedIntArrArr;
    FileIntArrHandle(FileBasedIntArrArr& owner, int index, ArrayEntry entry)
        : m_owner(&owner), m_entry(entry), m_index(index) {}

    FileBasedIntArrArr* m_owner;
    ArrayEntry m_entry;
    int m_index;
};

class FileBasedIntArrArr : private FileBasedArr<ArrayEntry> {
public:
    FileBasedIntArrArr();
    ~FileBasedIntArrArr() override;

    using FileBasedArr::size;
    FileIntArrHandle getAt(int index);
    // Returns the index of the new array.
    int appendOne(const Arr<int>& values = {});

private:
    friend class FileIntArrHandle;
    static int blockIndexForSize(int length); // its size class
    BlockArrayFile& getBlockArrayForSize(int length);

    OwnerArr<BlockArrayFile> m_blockFiles; // by size class
};
