// A temporary folder that is made on first use and removed, with the files in it, with this object. One that
// has sub-folders stays.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

class FileUtil::AutoCleanTempFolder {
public:
    AutoCleanTempFolder() = default;
    virtual ~AutoCleanTempFolder();
    AutoCleanTempFolder(const AutoCleanTempFolder&) = delete;
    AutoCleanTempFolder& operator=(const AutoCleanTempFolder&) = delete;

    // While no folder can be made it returns `tempDirectory()`, which is never cleaned.
    AString getPath();

    // For a derived class that cleans up by itself; the destructor here does not see an override.
    virtual const TCHAR* getFileFilter() const { return nullptr; }
    virtual bool shouldRemoveFolder() const { return true; }

private:
    AString m_path;
};
