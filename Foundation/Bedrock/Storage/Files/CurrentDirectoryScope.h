// Changes the current folder and changes it back at the end of the scope. There is one current folder in a
// process: scopes belong to one thread at a time and end in the reverse order of their start.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

class FileUtil::CurrentDirectoryScope {
public:
    CurrentDirectoryScope() : CurrentDirectoryScope(currentDirectory()) {}
    explicit CurrentDirectoryScope(const AString& folder);
    virtual ~CurrentDirectoryScope();
    CurrentDirectoryScope(const CurrentDirectoryScope&) = delete;
    CurrentDirectoryScope& operator=(const CurrentDirectoryScope&) = delete;

private:
    friend class FileUtil;
    static CurrentDirectoryScope* s_current; // the innermost

    AString m_saved;
    CurrentDirectoryScope* m_outer;
};
