/*
 * Repeats calls on a list of files and checks that their answers match. The constructor records
 * how far each file's position lies from that of the first, and queries, seeks and length changes
 * correct for these distances. Reads deliver the first file's bytes and compare the others with
 * them through a scratch buffer. Closing, aborting or detaching empties the list, after which some
 * methods do nothing and others throw.
 */
#include "Bedrock/Archive/Streams/FileMultiplex.h"

#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <cstring>
#include <utility>

FileMultiplex::FileMultiplex(CFile** files, int count, bool align) {
    if (count <= 0) return;
    if (!files) {
        dbgWarn(formatText("pFiles = %p but nFiles = %d", static_cast<const void*>(files), count));
        return;
    }
    // The span points into the caller's array, which must stay alive and unchanged as long as the
    // files are in use.
    m_files = {files, std::size_t(count)};
    m_strFileName = files[0]->GetFilePath();
    const UInt64 first = files[0]->GetPosition();
    for (CFile* const file : m_files) {
        // The unsigned difference wraps and the cast makes it negative: with the first file at 100
        // and this one at 40 it is -60, and aligning seeks 60 bytes forward.
        const auto offset = Int64(file->GetPosition() - first);
        if (align && offset != 0) file->Seek(-offset, current);
        m_offsets.push_back(align ? 0 : offset);
    }
}

FileMultiplex::~FileMultiplex() { m_writeWatch.end(*this, "FileMultiplex"); }

void FileMultiplex::refuse(int cause) const { AfxThrowFileException(cause, -1, m_strFileName); }

// Asks the files in order, and stops at the first whose result disagrees.
template <class Query> UInt64 FileMultiplex::agreedValue(Query query) const {
    // Needs at least one file. A result agrees if it equals the first one once its distance is
    // taken off: 40 with a distance of -60 matches 100.
    const UInt64 value = query(*m_files[0], 0);
    for (std::size_t i = 1; i < m_files.size(); ++i)
        if (query(*m_files[i], m_offsets[i]) - m_offsets[i] != value)
            refuse(CFileException::genericException);
    return value;
}

UInt64 FileMultiplex::GetPosition() const {
    return m_files.empty() ? 0 : agreedValue([](CFile& file, Int64) { return file.GetPosition(); });
}

UInt64 FileMultiplex::GetLength() const {
    if (m_files.empty()) refuse(CFileException::genericException);
    return agreedValue([](CFile& file, Int64) { return file.GetLength(); });
}

UInt64 FileMultiplex::Seek(Int64 offset, UINT from) {
    if (m_files.empty()) refuse(CFileException::invalidFile);
    if (from > end) refuse(CFileException::badSeek);
    // Only a target counted from the beginning needs the distance added; the current positions and
    // the ends are expected to differ by it already.
    agreedValue([&](CFile& file, Int64 distance) {
        return file.Seek(from == begin ? offset + distance : offset, from);
    });
    return m_files[0]->GetPosition();
}

void FileMultiplex::SetLength(UInt64 length) {
    if (m_files.empty() && length != 0) refuse(CFileException::genericException);
    for (std::size_t i = 0; i < m_files.size(); ++i) {
        m_files[i]->SetLength(length + m_offsets[i]);
        // Some kinds of file move to the new end, and others stay.
        const UInt64 position = m_files[i]->GetPosition();
        const UInt64 expected = m_files[0]->GetPosition() + m_offsets[i];
        if (position == expected) continue;
        dbgWarn(formatText("SetLength syncing %d-th file position %d to position %d", i, position, expected));
        m_files[i]->Seek(Int64(expected), begin);
    }
}

bool FileMultiplex::copyAgrees(int copy, const BYTE* expected, UINT asked, UINT got) {
    // Asks for as much as the first file was asked for, not for what it delivered, so that a
    // longer copy is noticed.
    const UINT gotOther = m_files[copy]->Read(m_scratch.data(), asked);
    if (gotOther != got) {
        dbgWarn(formatText("nGot = %d != nGotOther[%d] = %d", got, copy, gotOther));
        return false;
    }
    if (std::memcmp(expected, m_scratch.data(), got) == 0) return true;
    dbgWarn(formatText("different bytes [%d]", copy));
    return false;
}

UINT FileMultiplex::Read(void* buffer, UINT count) {
    if (m_files.empty() || count == 0) return 0;
    if (m_files.size() == 1) return m_files[0]->Read(buffer, count);
    // Sized once, by the first read that compares, to a multiple of 8192 and at most 65536 bytes:
    // a count of 10000 gives 16384. Larger reads go in pieces.
    if (m_scratch.empty()) m_scratch.resize((std::min(count, 65536u) + 8191) / 8192 * 8192);

    UINT done = 0;
    for (bool canGoOn = true; canGoOn && done < count;) {
        BYTE* const piece = static_cast<BYTE*>(buffer) + done;
        const UINT asked = std::min(count - done, UINT(m_scratch.size()));
        const UINT got = m_files[0]->Read(piece, asked);
        canGoOn = got > 0;
        // Goes on after a mismatch, so that every copy is read. When the first file has ended, the
        // copies are still asked, which shows whether they end there too.
        for (int copy = 1; copy < std::ssize(m_files); ++copy)
            if (!copyAgrees(copy, piece, asked, got)) canGoOn = false;
        done += got;
    }
    return done;
}

void FileMultiplex::Write(const void* data, UINT count) {
    m_wasWritten = true;
    m_writeWatch.write(*this, [&] {
        for (CFile* const file : m_files) file->Write(data, count);
    });
}

void FileMultiplex::Flush() {
    m_writeWatch.write(*this, [this] {
        for (CFile* const file : m_files) file->Flush();
    });
}

void FileMultiplex::releaseFiles(void (CFile::*end)()) {
    // Emptied before any file is ended, so that an Abort after a failed Close ends none of them
    // twice.
    const std::span<CFile*> files = std::exchange(m_files, {});
    for (std::size_t i = 0; i < files.size(); ++i) {
        try {
            (files[i]->*end)();
        } catch (...) {
            for (CFile* const later : files.subspan(i + 1)) ignoreFailure([&] { (later->*end)(); });
            throw;
        }
    }
}

void FileMultiplex::Abort() { releaseFiles(&CFile::Abort); }

void FileMultiplex::Close() {
    if (m_files.empty()) return;
    m_writeWatch.close(*this, [this] { releaseFiles(&CFile::Close); }, [this] { Abort(); });
}

void FileMultiplex::LockRange(UInt64 position, UInt64 count) {
    if (m_files.empty()) refuse(CFileException::genericException);
    for (CFile* const file : m_files) file->LockRange(position, count);
}

void FileMultiplex::UnlockRange(UInt64 position, UInt64 count) {
    if (m_files.empty()) refuse(CFileException::genericException);
    for (CFile* const file : m_files) file->UnlockRange(position, count);
}

BOOL FileMultiplex::GetStatus(CFileStatus& status) const {
    dbgWarn("I am not sure what to return or how/if to check consistency!");
    return std::ranges::any_of(m_files, [&](const CFile* file) { return file->GetStatus(status); });
}

void FileMultiplex::detachFiles() {
    if (m_wasWritten) return dbgAssertionFailed();
    m_files = {};
}
