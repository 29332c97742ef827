// An array that keeps its elements in a temporary file, for data too large for memory. The file has no name
// once it is open, so not even a crash leaves it behind. A failure of the file throws CFileException* and
// leaves the size as it was. Not thread-safe, not even for reading.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/CFile.h"

#include <vector>

// Returns an open file in the temporary folder that only this user can read. Throws CFileException*.
Owner<CFile> generateTempRandomAccessFile(const AString& prefix);

// Element i lies at i times the element size rounded up to a multiple of 8.
class FileBasedGenericArr {
public:
    explicit FileBasedGenericArr(UInt64 elementSize);
    virtual ~FileBasedGenericArr() = default;

    int size() const { return m_count; }
    void getAt(int index, void* element) const;
    void setAt(int index, const void* element);
    void appendOne(const void* element);
    void resize(int count, const void* fill);

private:
    void seekTo(int index) const;

    UINT m_elementSize;
    std::vector<char> m_record;
    int m_count = 0;
    Owner<CFile> m_file;
};

template <class T> class FileBasedArr {
    static_assert(std::is_trivially_copyable_v<T>, "elements are stored as their bytes");

public:
    virtual ~FileBasedArr() = default;

    int size() const { return m_records.size(); }
    T getAt(int index) const {
        T element;
        m_records.getAt(index, &element);
        return element;
    }
    void setAt(int index, const T& element) { m_records.setAt(index, &element); }
    void appendOne(const T& element) { m_records.appendOne(&element); }
    void resize(int count, const T& fill = T()) { m_records.resize(count, &fill); }

private:
    FileBasedGenericArr m_records{sizeof(T)};
};
