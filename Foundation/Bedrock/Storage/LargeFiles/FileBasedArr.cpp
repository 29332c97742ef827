/*
 * Stores fixed-size elements as padded records in a temporary file that vanishes when it is
 * closed. The generic class works on raw bytes, and the template in the header supplies the
 * element size. Reads and writes share the one file position, so the methods seek just before they
 * transfer data. The element count lives in memory and is changed last, after the file operations
 * have succeeded.
 */
#include "Bedrock/Storage/LargeFiles/FileBasedArr.h"

#include "Bedrock/Core/Values/GUIDradix32.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/GenerateNameForNewTempFile.h"
#include "Platform/Files/Files.h"

#include <algorithm>

namespace {

// CREATE_NEW refuses a path that already exists, and the sharing mode of 0 keeps others from
// opening the file meanwhile.
class SelfCleanupFile final : public CFile {
public:
    explicit SelfCleanupFile(const TCHAR* path)
        : CFile(CreateFileW(path, GENERIC_READ | GENERIC_WRITE, /*sharing=*/0, CREATE_NEW,
                            FILE_ATTRIBUTE_TEMPORARY | FILE_FLAG_RANDOM_ACCESS | FILE_FLAG_DELETE_ON_CLOSE)) {
        if (m_hFile == INVALID_HANDLE_VALUE)
            AfxThrowFileException(CFileException::genericException, LONG(GetLastError()), path);
        // The destructor must close the handle, since closing is what deletes the file.
        m_bCloseOnDelete = true;
        m_strFileName = path;
    }
};

} // namespace

Owner<CFile> generateTempRandomAccessFile(const AString& prefix) {
    const FileUtil::GenerateNameForNewTempFile path(
        FileUtil::tempDirectory(), prefix + AString(ConversionBetweenGUIDandRadix32::createARadix32String()));
    if (!path) AfxThrowFileException(CFileException::genericException, LONG(GetLastError()));
    return makeOwner<SelfCleanupFile>(path);
}

// An element of 12 bytes gets a record of (12 + 7) / 8 * 8 = 16 bytes.
FileBasedGenericArr::FileBasedGenericArr(UInt64 elementSize)
    : m_elementSize(UINT(limit_cast<int>(elementSize, "FileBasedArr", __LINE__))),
      m_record((m_elementSize + 7) / 8 * 8), m_file(generateTempRandomAccessFile(u"OstinArr")) {}

void FileBasedGenericArr::seekTo(int index) const {
    m_file->Seek(Int64(index) * Int64(m_record.size()), CFile::begin);
}

void FileBasedGenericArr::getAt(int index, void* element) const {
    if (index >= 0 && index < m_count) {
        seekTo(index);
        // A short read counts as a failure too, so the caller gets an exception rather than a
        // partly filled element.
        if (m_file->Read(element, m_elementSize) == m_elementSize) return;
    }
    dbgWarn("Unable to read file-based array!");
    AfxThrowFileException(CFileException::genericException);
}

void FileBasedGenericArr::setAt(int index, const void* element) {
    if (index < 0 || index >= m_count) return dbgAssertionFailed();
    seekTo(index);
    // Writes the element without its padding, which keeps its old bytes.
    m_file->Write(element, m_elementSize);
}

void FileBasedGenericArr::appendOne(const void* element) {
    if (m_count == INT32_MAX) return dbgAssertionFailed();
    std::copy_n(static_cast<const char*>(element), m_elementSize, m_record.begin());
    seekTo(m_count); // not to the end: a failed write may have left half a record there
    m_file->Write(m_record.data(), UINT(m_record.size()));
    ++m_count;
}

void FileBasedGenericArr::resize(int count, const void* fill) {
    if (count < 0) return dbgAssertionFailed();
    m_file->SetLength(UInt64(count) * m_record.size());
    if (count > m_count && !m_record.empty()) {
        std::copy_n(static_cast<const char*>(fill), m_elementSize, m_record.begin());
        constexpr std::size_t bytesPerWrite = 65536;
        const std::size_t total = std::size_t(count - m_count) * m_record.size();
        std::vector<char> run;
        // The run consists of whole records: 4096 of them at 16 bytes each, or 3 if no more are to
        // be added. Cutting the last write to the remainder therefore still ends at a record
        // boundary.
        while (run.size() < std::min(total, bytesPerWrite))
            run.insert(run.end(), m_record.begin(), m_record.end());
        seekTo(m_count);
        for (std::size_t done = 0; done < total; done += run.size())
            m_file->Write(run.data(), UINT(std::min(run.size(), total - done)));
    }
    m_count = count;
}
