// A file of the user that cannot be read at all. It is never overwritten: it keeps its content under another
// name, and a new file can take its place.
//
//     platform::DamagedFile damaged(path); // before any lock: its destructor reports
//     const IniFileLock lock(path);
//     if (isUnreadable(path) && !damaged.setAside()) return false;
#pragma once

#include "Platform/Base/Text.h"

#include <string>

namespace platform {

class DamagedFile {
public:
    using Report = void (*)(const CString& path, const CString& keptAs);
    static constinit Report report; // may be null

    explicit DamagedFile(std::string nativePath) : m_path(std::move(nativePath)) {}
    ~DamagedFile();
    DamagedFile(const DamagedFile&) = delete;
    DamagedFile& operator=(const DamagedFile&) = delete;

    // Renames the file to "name.damaged", or "name.damaged2" and so on. False, with errno set, when that
    // fails.
    bool setAside();
    const std::string& keptAs() const { return m_keptAs; } // empty if it was not set aside

private:
    const std::string m_path;
    std::string m_keptAs;
};

} // namespace platform
