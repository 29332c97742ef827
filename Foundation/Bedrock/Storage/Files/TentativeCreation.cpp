#include "Bedrock/Storage/Files/TentativeCreation.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/GenerateNameForNewTempFile.h"
#include "Platform/Files/AccessRights.h"
#include "Platform/Files/FileLock.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <cerrno>
#include <filesystem>
#include <unistd.h>

namespace {

// A symbolic link stays as it is: the file that it leads to gets the new content.
CString fileNamedBy(const TCHAR* path) {
    std::error_code error;
    const std::filesystem::path native = platform::toNative(path);
    if (!std::filesystem::is_symlink(native, error)) return GetFullPathNameW(path);
    const std::filesystem::path target = std::filesystem::canonical(native, error);
    return error ? GetFullPathNameW(path) : platform::fromNative(target);
}

[[noreturn]] void throwErrno(const TCHAR* path) {
    CFileException::ThrowOsError(LONG(platform::errorFromErrno(errno)), path);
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
        SetLastError(ERROR_FILENAME_EXCED_RANGE);
        return;
    }
    CFileException error;
    const bool isThere = m_formerFile.Open(m_path, CFile::modeWrite | CFile::shareExclusive, &error);
    if (!isThere && error.m_cause != CFileException::fileNotFound) return;
    if (isThere)
        chooseDraftPath();
    else
        m_draftPath = m_path;
    m_ok = m_mustUndo = !m_draftPath.IsEmpty() && openDraft(CREATE_NEW);
    if (!m_ok)
        m_formerFile.Abort();
    else if (isThere) // which may have moved away at the end
        platform::takeAccessRights(platform::toNative(m_draftPath), platform::toNative(m_path));
}

// None for a device, which a file cannot replace.
void TentativeFileCreation::chooseDraftPath() {
    std::error_code unknown;
    if (!std::filesystem::is_regular_file(platform::toNative(m_path), unknown))
        return SetLastError(ERROR_ACCESS_DENIED);
    constexpr int longestPrefix = 60; // so that the name fits 255 bytes in any script
    const FileUtil::Split parts(m_path);
    const AString folder = parts.drive + parts.folder, name = parts.name + parts.extension;
    const AString prefix = name.left(longestPrefix) + u".new";
    // A process that was killed has left its draft. Nobody else is writing one, since the file is held.
    Arr<AString> abandoned;
    const bool isPatternUnique = name.getLength() <= longestPrefix && name.findOneOf(u"*?") < 0;
    if (isPatternUnique) FileUtil::listFiles(folder, prefix + u"*.tmp", abandoned);
    for (const AString& draft : abandoned) {
        const AString draftName = FileUtil::Split(draft).name;
        DWORD number; // without one it is a file of the user's, or the draft of another model
        const AString rest = draftName.mid(prefix.getLength());
        if (draftName.left(prefix.getLength()) == prefix && rest.toULong(&number, /*base=*/16))
            DeleteFileW(draft);
    }

    const FileUtil::GenerateNameForNewTempFile draft(folder, prefix);
    if (draft) m_draftPath = static_cast<const TCHAR*>(draft);
}

// Not through CFile::Open, for which the name of the draft may be too long.
bool TentativeFileCreation::openDraft(DWORD disposition) {
    m_file.m_hFile = CreateFileW(m_draftPath, GENERIC_WRITE, /*sharing=*/0, disposition);
    m_file.SetFilePath(m_path);
    const bool isOpen = m_file.m_hFile != INVALID_HANDLE_VALUE;
    // A new file must not be taken over by another creation once it is closed.
    if (isOpen && m_draftPath == m_path) m_formerFile.m_hFile = platform::duplicateFile(m_file.m_hFile);
    return isOpen;
}

bool TentativeFileCreation::startAgain() {
    m_file.Abort();
    if (m_draftPath == m_path) m_formerFile.Abort();
    m_areContentsCommitted = false;
    m_ok = openDraft(CREATE_ALWAYS);
    return m_ok;
}

TentativeFileCreation::~TentativeFileCreation() {
    m_file.Abort();
    if (m_mustUndo) unlink(platform::toNative(m_draftPath).c_str()); // still held
    m_formerFile.Abort();
}

void TentativeFileCreation::commitContents() {
    if (!m_ok || m_areContentsCommitted) return;
    m_ok = false;
    m_file.Close(); // a layer above it, such as a CompressFile, may have done so already
    if (m_draftPath == m_path)
        platform::lockFile(platform::descriptorOf(m_formerFile.m_hFile), LOCK_SH | LOCK_NB);
    if (!platform::flushToDisk(platform::toNative(m_draftPath))) throwErrno(m_path);
    m_ok = m_areContentsCommitted = true;
}

void TentativeFileCreation::commitCreation() {
    if (!m_ok || !m_mustUndo) return;
    commitContents();
    const std::string path = platform::toNative(m_path);
    const std::string draft = platform::toNative(m_draftPath);
    m_ok = m_draftPath == m_path ||
           (platform::takeAccessRights(draft, path) && rename(draft.c_str(), path.c_str()) == 0);
    if (!m_ok) throwErrno(m_path);
    m_mustUndo = false;
    m_formerFile.Abort();
    platform::flushFolderOf(path); // there is nothing left to undo if this fails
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
