/*
 * Moves a file to the first free name, and reports the move when the object ends.
 */
#include "Platform/Files/DamagedFile.h"

#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Paths.h"

#include <cerrno>

namespace platform {

constinit DamagedFile::Report DamagedFile::report = nullptr;

DamagedFile::~DamagedFile() {
    if (m_keptAs.empty() || !report) return;
    // An exception must not leave a destructor.
    ignoreFailure([&] { report(fromNative(m_path), fromNative(m_keptAs)); });
}

bool DamagedFile::setAside() {
    std::string name = m_path + ".damaged";
    // Without replacing, a taken name fails with EEXIST, and the next number is tried.
    for (int number = 2; !renameFile(m_path, name, /*mayReplace=*/false); ++number) {
        if (errno != EEXIST) return false;
        name = m_path + ".damaged" + std::to_string(number);
    }
    m_keptAs = name;
    return true;
}

} // namespace platform
