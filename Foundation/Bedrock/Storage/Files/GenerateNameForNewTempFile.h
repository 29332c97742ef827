// The path of a file that does not exist yet. Nothing is created: open it with `CFile::modeNew`.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

class FileUtil::GenerateNameForNewTempFile {
public:
    GenerateNameForNewTempFile(const AString& folder, const AString& prefix);
    virtual ~GenerateNameForNewTempFile();
    GenerateNameForNewTempFile(const GenerateNameForNewTempFile&) = delete;
    GenerateNameForNewTempFile& operator=(const GenerateNameForNewTempFile&) = delete;

    operator const TCHAR*() const {
        return m_path;
    } // null, with the last error set, when there is no such folder

private:
    TCHAR* m_path;
};
