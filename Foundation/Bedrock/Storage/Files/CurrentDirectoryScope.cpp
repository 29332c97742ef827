/*
 * Links nested scopes into a stack through m_outer, so that each destructor puts back both the
 * folder and the scope in force before it.
 */
#include "Bedrock/Storage/Files/CurrentDirectoryScope.h"

constinit FileUtil::CurrentDirectoryScope* FileUtil::CurrentDirectoryScope::s_current = nullptr;

FileUtil::CurrentDirectoryScope::CurrentDirectoryScope(const AString& folder)
    : m_saved(currentDirectory()), m_outer(s_current) {
    currentDirectory(folder);
    s_current = this;
}

FileUtil::CurrentDirectoryScope::~CurrentDirectoryScope() {
    currentDirectory(m_saved);
    s_current = m_outer;
}

bool FileUtil::isCurrentDirectoryScope() { return CurrentDirectoryScope::s_current != nullptr; }
