/*
 * Makes names for temporary files and folders, and manages a temporary folder that is removed
 * together with its owner. Most functions here merely compose a path; the folder itself is created
 * at the first request for its path.
 */
#include "Bedrock/Storage/Files/AutoCleanTempFolder.h"
#include "Bedrock/Storage/Files/GenerateNameForNewTempFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/Values/Com.h"

#include <cstdlib>

AString FileUtil::tempDirectory() { return GetTempPathW(); }
AString FileUtil::tempLongDirectory() { return tempDirectory(); } // this system has no short names

AString FileUtil::getGUIDString() {
    GUID guid = {};
    CoCreateGuid(&guid);
    return StringFromCLSID(guid);
}

AString FileUtil::tempFileName() { return AString(GenerateNameForNewTempFile(tempDirectory(), u"Ostin")); }

AString FileUtil::getUniqueTempFileName() { return tempDirectory() + u"Ostin" + getGUIDString() + u".tmp"; }

AString FileUtil::getUniqueTempFolderName() {
    AString path;
    // The name is free at this moment, but nothing reserves it until the caller creates the
    // folder.
    do path = tempDirectory() + getGUIDString();
    while (dirExists(path));
    return path;
}

AString FileUtil::getUniqueTempFolderLongName() { return getUniqueTempFolderName(); }

FileUtil::GenerateNameForNewTempFile::GenerateNameForNewTempFile(const AString& folder, const AString& prefix)
    : m_path(_wtempnam(folder, prefix)) {}

// The C library allocated the name with malloc, so it must go back through free.
FileUtil::GenerateNameForNewTempFile::~GenerateNameForNewTempFile() { std::free(m_path); }

AString FileUtil::AutoCleanTempFolder::getPath() {
    if (m_path.isEmpty()) {
        const AString path = getUniqueTempFolderName();
        // The shared folder is not stored in the member, because the destructor would then delete
        // the files of other programs in it.
        if (!createDirectoryIfPossible(path)) return tempDirectory();
        m_path = path;
    }
    return m_path;
}

FileUtil::AutoCleanTempFolder::~AutoCleanTempFolder() {
    if (!m_path.isEmpty() && dirDeleteFilesIn(m_path)) RemoveDirectoryW(m_path);
}
