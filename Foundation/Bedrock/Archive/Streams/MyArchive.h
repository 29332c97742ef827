// The buffered byte stream under every archive: a reader or a writer over one CFile, which it never opens,
// closes or owns. Scalars are stored as their little-endian bytes, without tag or alignment.
//
//     MyArchive archive(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
//     archive << count << length;
//     archive.Close();
//
// Exceptions of the file pass through. An archive belongs to one thread at a time.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Platform/Base/Text.h"

#include <bit>
#include <cstring>
#include <type_traits>
#include <vector>

class CFile;
class DataPipeline; // the application's

// The types whose stored width is the same on every system. `long` and `size_t` are left out on purpose.
template <class T>
concept ArchiveScalar = std::is_same_v<T, bool> || std::is_same_v<T, char> ||
                        std::is_same_v<T, signed char> || std::is_same_v<T, BYTE> ||
                        std::is_same_v<T, short> || std::is_same_v<T, WORD> || std::is_same_v<T, TCHAR> ||
                        std::is_same_v<T, int> || std::is_same_v<T, unsigned> || std::is_same_v<T, Int64> ||
                        std::is_same_v<T, UInt64> || std::is_same_v<T, float> || std::is_same_v<T, double>;

class MyArchive {
public:
    BEDROCK_CLASS_ALLOCATION
    enum Mode : unsigned { store = 0, load = 1, bNoFlushOnDelete = 2, bNoByteSwap = 4 };
    static constexpr int DefaultBufferSize = 4096;
    static constexpr int MinimumBufferSize = 128;

    // `buffer`, if given, is the caller's and has `bufferSize` bytes; below the minimum size it is not used.
    // With `deferBuffer` a loading archive reads no byte ahead until `TurnOnBuffer`. With size 0 and the
    // debug mode UnbufferedMyArchiveOnLoad it never does.
    MyArchive(CFile* file, unsigned mode, int bufferSize = DefaultBufferSize, bool deferBuffer = false,
              void* buffer = nullptr);
    // Flushes a storing archive unless its mode has bNoFlushOnDelete or a write has failed. A failure here
    // can only be a warning: call `Close` to know that the bytes arrived.
    ~MyArchive();
    MyArchive(const MyArchive&) = delete;
    MyArchive& operator=(const MyArchive&) = delete;

    // Both let go of the file, `Close` after writing what is pending. Only the destructor may follow.
    void Close();
    void Abort();
    // Storing: hands the pending bytes to the file, without flushing that. Loading: drops the unread bytes,
    // with a warning unless `expectedOnLoad`.
    void Flush(bool expectedOnLoad = false);
    // Reads until the buffer holds this many bytes more. Throws CArchiveException* (endOfFile) if it cannot.
    void FillBuffer(unsigned additionalBytesNeeded);
    void TurnOnBuffer();
    // Returns whether `count` more bytes can be read. Ask before taking memory for a count that came from the
    // file. Where the file's length does not say (it may be compressed), the bytes are read ahead and kept.
    bool canDeliver(UInt64 count) { return count <= bytesLeft() || fileCanDeliver(count - bytesLeft()); }
    // Whether `canDeliver` would read ahead.
    bool mustReadAhead(UInt64 count) const;

    template <ArchiveScalar T> MyArchive& operator<<(T value) {
        if (bytesLeft() < sizeof value) [[unlikely]]
            Flush();
        BYTE* const place = m_current;
        std::memcpy(place, &value, sizeof value);
        m_current = place + sizeof value;
        return *this;
    }

    // Throws CArchiveException* (endOfFile) when the data ends.
    template <ArchiveScalar T> MyArchive& operator>>(T& value) {
        const BYTE* const bytes = take(sizeof value);
        if constexpr (std::is_same_v<T, bool>)
            value = *bytes != 0;
        else
            std::memcpy(&value, bytes, sizeof value);
        return *this;
    }

    // Returns the number of bytes delivered: fewer than `count` at the end of the data, which is no error.
    unsigned Read(void* target, unsigned count) {
        if (count == 0 || count > bytesLeft()) return readBeyondBuffer(static_cast<BYTE*>(target), count);
        const BYTE* const bytes = m_current;
        m_current += count;
        std::memcpy(target, bytes, count);
        return count;
    }

    void Write(const void* source, unsigned count) {
        if (count == 0 || count > bytesLeft())
            return writeBeyondBuffer(static_cast<const BYTE*>(source), count);
        BYTE* const place = m_current;
        m_current += count;
        std::memcpy(place, source, count);
    }

    // Reads one line of at most |max| UTF-16 units and adds a terminator, so `target` needs room for one
    // more. If `max` is negative as an int, the line end is kept. A CR always takes the next unit with it.
    // Returns `target`, or null at the end of the data.
    TCHAR* ReadString(TCHAR* target, unsigned max);
    // Reads one line of any length, without its end. Returns false at the end of the data.
    BOOL ReadString(CString& line);
    // Writes the units only: no length, no terminator.
    void WriteString(const TCHAR* text);

    // Where in the file the next stored byte will land. Only meaningful when storing.
    UInt64 getAdjustedFilePosition() const;
    CFile* GetFile() const { return m_file; }
    bool IsLoading() const { return m_mode & load; }
    bool IsStoring() const { return !IsLoading(); }
    bool IsBufferEmpty() const { return m_current == m_end; }
    bool IsByteSwapping() const { return !(m_mode & bNoByteSwap); } // no bytes are swapped either way
    CString getFileName() const { return m_fileName; }
    DataPipeline* getDataPipeline() const { return m_dataPipeline; }
    void setDataPipeline(DataPipeline* pipeline) { m_dataPipeline = pipeline; } // not owned

private:
    static_assert(std::endian::native == std::endian::little);

    std::size_t bytesLeft() const { return std::size_t(m_end - m_current); }
    // Consumes the bytes of one scalar and returns where they are.
    const BYTE* take(unsigned count) {
        if (bytesLeft() < count) [[unlikely]]
            return takeBeyondBuffer(count);
        const BYTE* const bytes = m_current;
        m_current += count;
        return bytes;
    }
    const BYTE* takeBeyondBuffer(unsigned count);
    unsigned readBeyondBuffer(BYTE* target, unsigned count);
    void writeBeyondBuffer(const BYTE* source, unsigned count);
    unsigned readBuffered(BYTE* target, unsigned count);
    unsigned writeBuffered(const BYTE* source, unsigned count);
    bool fileCanDeliver(UInt64 count);
    unsigned takeReadAhead(BYTE* target, unsigned atMost);
    unsigned readFile(BYTE* target, unsigned atLeast, unsigned atMost);
    void writeFile(const BYTE* source, unsigned count);
    void refill(unsigned kept, unsigned missing);
    void fetchWindow(UINT command);
    void allocateBuffer(unsigned size);
    int readLine(TCHAR* target, unsigned limit, bool keepLineEnd);

    // Loading, the unread bytes are [m_current, m_end). Storing, the pending ones are [m_start, m_current).
    BYTE* m_current = nullptr;
    BYTE* m_end = nullptr;
    BYTE* m_start = nullptr;
    unsigned m_bufferSize = 0; // 0: every read goes to the file
    unsigned m_deferredSize = 0;
    unsigned m_mode;
    bool m_isDirect = false; // the buffer is a window into the file's own memory
    bool m_isBlocking = false;
    bool m_ownsBuffer = false;
    bool m_hasWriteFailed = false;
    BYTE m_unbufferedScalar[8] = {};
    std::vector<BYTE> m_readAhead; // what follows the buffer, from m_readAheadUsed on
    std::size_t m_readAheadUsed = 0;
    CFile* m_file;
    CString m_fileName;
    DataPipeline* m_dataPipeline = nullptr;
};
