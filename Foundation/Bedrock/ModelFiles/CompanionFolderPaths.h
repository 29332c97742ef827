// A model file has a data folder beside it for its backups and the files of its flat form: Model.ozn has
// Model_backup. With the debug mode "EnableCentralModelExtension" it is Model_data for a central model, which
// then has an extension of its own, and Model_localdata for any other.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class CompanionFolderPaths {
public:
    // Takes the path of a model, or of a numbered file in its data folder. With `migrate`, an existing
    // _backup folder is renamed to what the debug mode calls it, which may throw CFileException*.
    CompanionFolderPaths(const AString& path, bool migrate);

    const AString& dataDirectory() const {
        return m_dataDirectory;
    } // ends in a separator for a numbered file
    const AString& currentFilePath() const { return m_currentFilePath; }
    const AString& fname() const { return m_fname; } // of the model, without folder and extension

    static const AString& getBackupDirPostfix();
    static const AString& getDataDirPostfix(bool central);
    // Extensions have their dot. They are empty until the application sets them, at its start.
    static void setExtensionPair(const AString& model, const AString& central);
    static AString getExtension(bool central);
    static AString centralExtension() { return u".ozc"; }

    // These look at the name only. The model's path is empty for a folder that is no data folder.
    static bool isDataDirectoryPath(const TCHAR* path);
    static AString filenameFromDataDirectoryPath(const TCHAR* path);

private:
    AString m_dataDirectory;
    AString m_currentFilePath;
    AString m_fname;
};
