// Folders and files whose creation is undone unless it is committed, so that an operation that writes several
// leaves all of them behind or none. Undoing never throws.
//
//     TentativeDirectoryCreation folder(path);
//     OwnerArr<TentativeFileCreation> files;
//     TentativeStreamCreation streams(path + u"\\", files);
//     streams.createOne(u"contents.dat")->Write(data, size);
//     streams.commitAllContents();
//     for (auto& file : files) file->commitCreation();
//     folder.commit();
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/CFile.h"

class TentativeDirectoryCreation {
public:
    TentativeDirectoryCreation() = default;
    // Creates one level. A folder that exists already is never removed, nor is one that is not empty.
    explicit TentativeDirectoryCreation(const AString& path);
    // Copying hands the folder over: the source is left without a path. Assignment first undoes the target.
    TentativeDirectoryCreation(const TentativeDirectoryCreation& other) { *this = other; }
    TentativeDirectoryCreation& operator=(const TentativeDirectoryCreation& other);
    ~TentativeDirectoryCreation() { undo(); }

    void commit() { m_keep = true; }
    // Whether the folder exists. `error` receives why it could not be created; 0 when a file is in its place.
    bool done(DWORD* error = nullptr) const;
    bool isNewDirectory() const { return m_isNew; }
    const AString& getPath() const { return m_path; }

private:
    void undo();

    bool m_keep = false;
    bool m_isNew = false;
    bool m_isDone = false;
    mutable AString m_path;
    DWORD m_error = ERROR_SUCCESS;
};

// A file that is at the path already stays there, whole, until the creation is committed. The new content is
// written beside it as "name.ext.new….tmp", and takes its place when it is on disk. Until then nobody else
// can open the old file with a sharing mode, and another creation of the path is refused.
class TentativeFileCreation {
public:
    explicit TentativeFileCreation(const CString& path);
    ~TentativeFileCreation();
    TentativeFileCreation(const TentativeFileCreation&) = delete;
    TentativeFileCreation& operator=(const TentativeFileCreation&) = delete;

    // If the constructor has failed, the last error says why.
    bool ok() const { return m_ok; }
    CFile* getFile() { return &m_file; }

    // Closes the file; a new one can then be read. Both throw CFileException* when that fails; the creation
    // can then only be undone.
    void commitContents();
    void commitCreation();

private:
    friend class TentativeStreamCreation;
    bool openDraft(DWORD disposition);
    void chooseDraftPath();
    bool startAgain();

    bool m_mustUndo = false;
    bool m_areContentsCommitted = false;
    bool m_ok = false;
    CString m_path;
    CString m_draftPath; // m_path itself where there was no file
    CFile m_formerFile;  // held open meanwhile; where there was none, the new file
    CFile m_file;
};

// Creates the files of a model's streams in one folder. The objects in `owner` decide whether they stay.
class TentativeStreamCreation {
public:
    // `folder` ends in its separator.
    TentativeStreamCreation(const AString& folder, OwnerArr<TentativeFileCreation>& owner)
        : m_owner(owner), m_folder(folder) {}
    TentativeStreamCreation(const TentativeStreamCreation&) = default;
    TentativeStreamCreation(TentativeStreamCreation&& other) noexcept
        : m_owner(other.m_owner), m_open(std::move(other.m_open)), m_folder(other.m_folder) {}

    CFile* createOne(const AString& name); // throws CArchiveException*
    CFile* getLastFile() const;            // null after `commitAllContents`
    void commitAllContents();

private:
    OwnerArr<TentativeFileCreation>& m_owner;
    Arr<TentativeFileCreation*> m_open;
    AString m_folder;
};
