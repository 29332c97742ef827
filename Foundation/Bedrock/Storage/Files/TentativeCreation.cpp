#include "Bedrock/Storage/Files/TentativeCreation.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/GenerateNameForNewTempFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <filesystem>

namespace {

constexpr UINT createFlags = CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive;

void copyAccessRights(const TCHAR* from, const TCHAR* to) {
    std::error_code error;
    const std::filesystem::perms rights =
        std::filesystem::status(platform::toNative(from), error).permissions();
    if (!error)
        std::filesystem::permissions(platform::toNative(to), rights & std::filesystem::perms::all, error);
}

// A symbolic link stays as it is: the file that it leads to gets the new content.
CString fileNamedBy(const TCHAR* path) {
    std::error_code error;
    const std::filesystem::path native = platform::toNative(path);
    if (!std::filesystem::is_symlink(native, error)) return GetFullPathNameW(path);
    const std::filesystem::path target = std::filesystem::canonical(native, error);
    return error ? GetFullPathNameW(path) : platform::fromNative(target);
}

} // namespace

TentativeDirectoryCreation::TentativeDirectoryCreation(const AString& path) : m_path(path) {
    if (CreateDirectoryW(path)) {
        m_isNew = m_isDone = true;
        return;
    }
    const DWORD error = GetLastError();
    const DWORD attributes = GetFileAttributesW(path);
    if (attributes == INVALID_FILE_ATTRIBUTES)
        m_error = error;
    else if (attributes & FILE_ATTRIBUTE_DIRECTORY)
        m_keep = m_isDone = true;
}

TentativeDirectoryCreation& TentativeDirectoryCreation::operator=(const TentativeDirectoryCreation& other) {
    if (this == &other) return *this;
    undo();
    m_keep = other.m_keep;
    m_isNew = other.m_isNew;
    m_isDone = other.m_isDone;
    m_path = std::exchange(other.m_path, AString());
    return *this;
}

bool TentativeDirectoryCreation::done(DWORD* error) const {
    if (error) *error = m_error;
    return m_isDone;
}

void TentativeDirectoryCreation::undo() {
    if (m_isDone && !m_keep && !m_path.isEmpty()) RemoveDirectoryW(m_path);
}

TentativeFileCreation::TentativeFileCreation(const CString& path) : m_path(fileNamedBy(path)) {
    if (path.GetLength() >= MAX_PATH) {
        dbgWarn(AString().format("TentativeFileCreation path length %d > %d = MAX_PATH for path [%s]",
                                 path.GetLength(), MAX_PATH, path));
        return;
    }
    if (GetFileAttributesW(m_path) != INVALID_FILE_ATTRIBUTES && !moveExistingFileAside()) return;
    m_ok = m_mustUndo = m_file.Open(m_path, createFlags | CFile::modeNew);
    if (m_formerFile.IsEmpty()) return;
    if (m_ok)
        copyAccessRights(m_formerFile, m_path);
    else
        MoveFileW(m_formerFile, m_path);
}

bool TentativeFileCreation::moveExistingFileAside() {
    if (!FileUtil::fileIsWritable(m_path)) return false;
    constexpr int longestPrefix = 60; // so that the name fits 255 bytes in any script
    const FileUtil::Split parts(m_path);
    const FileUtil::GenerateNameForNewTempFile aside(
        parts.drive + parts.folder, (parts.name + parts.extension).left(longestPrefix) + u".old");
    if (!aside || !MoveFileW(m_path, aside)) return false;
    m_formerFile = static_cast<const TCHAR*>(aside);
    return true;
}

bool TentativeFileCreation::startAgain() {
    m_file.Abort();
    m_areContentsCommitted = false;
    m_ok = m_file.Open(m_path, createFlags);
    return m_ok;
}

TentativeFileCreation::~TentativeFileCreation() {
    if (!m_mustUndo) return;
    m_file.Abort();
    if (m_formerFile.IsEmpty())
        DeleteFileW(m_path);
    else if (!MoveFileExW(m_formerFile, m_path, MOVEFILE_REPLACE_EXISTING))
        dbgWarn(AString().format("The former content of %s is kept in %s", m_path, m_formerFile));
}

// A layer above the file, such as a CompressFile, may have closed it already.
void TentativeFileCreation::flushToDisk() {
    if (m_file.m_hFile != INVALID_HANDLE_VALUE)
        m_file.Flush();
    else
        CFile(m_path, CFile::modeWrite).Flush();
}

void TentativeFileCreation::commitContents() {
    if (!m_ok || m_areContentsCommitted) return;
    m_ok = false;
    if (!m_formerFile.IsEmpty()) flushToDisk(); // the former file goes only after that
    m_file.Close();
    m_ok = m_areContentsCommitted = true;
}

void TentativeFileCreation::commitCreation() {
    if (!m_ok || !m_mustUndo) return;
    commitContents();
    m_mustUndo = false;
    if (!m_formerFile.IsEmpty()) DeleteFileW(m_formerFile);
}

CFile* TentativeStreamCreation::createOne(const AString& name) {
    const CString path = (m_folder + name).astr();
    // A second object for one path would take the first one's file for the user's.
    const CString fullPath = fileNamedBy(path);
    int index = m_owner.find([&](const Owner<TentativeFileCreation>& file) {
        return file && file->m_mustUndo && file->m_path.CompareNoCase(fullPath) == 0;
    });
    if (index >= 0) {
        if (!m_owner[index]->startAgain()) AfxThrowArchiveException(CArchiveException::genericException);
    } else {
        Owner<TentativeFileCreation> file = makeOwner<TentativeFileCreation>(path);
        if (!file->ok()) AfxThrowArchiveException(CArchiveException::genericException);
        index = m_owner.size();
        m_owner.appendOne(std::move(file));
    }
    m_open.appendOne(m_owner[index].get());
    return getLastFile();
}

CFile* TentativeStreamCreation::getLastFile() const {
    return m_open.empty() ? nullptr : m_open.last()->getFile();
}

void TentativeStreamCreation::commitAllContents() {
    for (TentativeFileCreation* const file : m_open) file->commitContents();
    m_open.clear();
}
