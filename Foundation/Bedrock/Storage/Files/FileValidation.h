// The conditions that public operations put on the paths they are given.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

class FileValidation {
public:
    // Examines only the name, not the folder or the extension.
    static bool isValidFileName(const AString& path) {
        return FileUtil::isValidFileName(FileUtil::Split(path).name);
    }
    static bool isNewOrReplaceableFile(const AString& path, bool mayReplace) {
        return mayReplace || !FileUtil::fileExists(path);
    }
    static bool isNotExistingFolder(const AString& path) { return !FileUtil::dirExists(path); }
};
