/*
 * Takes paths apart and joins them as text, and checks on disk whether a path names a file that
 * may be read. The two finders derive a candidate from the path of a given file, replacing either
 * its extension or its whole last part, and return it only when that check passes. Splitting turns
 * each backslash into '/', while the companion and sibling paths accept both separators and keep
 * those they find.
 */
#include "Pictor/Codecs/Streams/CodecPaths.h"

#include "Platform/Files/Paths.h"

#include <algorithm>
#include <sys/stat.h>
#include <unistd.h>

namespace Pictor {

namespace {

// Without a separator find_last_of gives npos, and npos + 1 wraps to 0: the whole path is the
// name.
std::size_t nameStartOf(std::u16string_view path) { return path.find_last_of(u"/\\") + 1; }

std::optional<FileSpecifier> ifReadable(const FileSpecifier& file) {
    return isReadableFileSpec(file) ? std::optional(file) : std::nullopt;
}

} // namespace

PathParts splitFilePathW(std::u16string_view path) {
    std::u16string text(path);
    std::replace(text.begin(), text.end(), u'\\', u'/');
    PathParts parts;
    const std::size_t nameStart = text.rfind(u'/') + 1;
    parts.directory = text.substr(0, nameStart);
    parts.name = text.substr(nameStart);
    // Only a dot in the last part counts, so "dir.d/name" has no extension. The last one decides:
    // "plan.v2.tif" gives "plan.v2" and "tif".
    if (const std::size_t dot = parts.name.rfind(u'.'); dot != std::u16string::npos) {
        parts.extension = parts.name.substr(dot + 1);
        parts.name.resize(dot);
    }
    // Only one letter in front is a drive: folder names may hold colons.
    if (parts.directory.size() > 1 && parts.directory[1] == u':' && parts.directory[0] != u'/') {
        parts.drive = parts.directory.substr(0, 2);
        parts.directory.erase(0, 2);
    }
    return parts;
}

std::u16string makeFilePathW(const PathParts& parts) {
    const auto startsWith = [](const std::u16string& text, std::u16string_view set) {
        return !text.empty() && set.find(text.front()) != set.npos;
    };
    std::u16string path = parts.drive;
    if (!parts.directory.empty()) {
        // "dir" becomes "C:/dir" after a drive and "./dir" without one.
        if (!startsWith(parts.directory, u"./")) path += parts.drive.empty() ? u"./" : u"/";
        path += parts.directory;
    }
    if (!parts.name.empty()) {
        if (!path.empty() && path.back() != u'/' && !startsWith(parts.name, u"/")) path += u'/';
        path += parts.name;
    }
    if (!parts.extension.empty()) {
        if (!startsWith(parts.extension, u".") && !path.ends_with(u'.')) path += u'.';
        path += parts.extension;
    }
    return path;
}

std::string nativePathOf(const FileSpecifier& file) { return platform::toNative(file.path().wide().c_str()); }

bool isReadableFileSpec(const FileSpecifier& file) {
    if (file.kind() != FileSpecifier::file) return false;
    const std::string path = nativePathOf(file);
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && access(path.c_str(), R_OK) == 0;
}

FileSpecifier companionPath(const FileSpecifier& file, std::u16string_view extension) {
    std::u16string path = file.path().wide();
    // A dot in a folder name must stay: in "/a.b/name" the dot is at 2 and the name starts at 5,
    // so nothing is cut off.
    if (const std::size_t dot = path.rfind(u'.'); dot != path.npos && dot >= nameStartOf(path))
        path.resize(dot);
    if (!extension.starts_with(u'.')) path += u'.';
    return StringBuffer(path.append(extension));
}

FileSpecifier siblingPath(const FileSpecifier& file, std::u16string_view name) {
    std::u16string path = file.path().wide();
    path.resize(nameStartOf(path));
    return StringBuffer(path.append(name));
}

std::optional<FileSpecifier> findCompanionFile(const FileSpecifier& file, std::u16string_view extension) {
    if (file.kind() != FileSpecifier::file) return {};
    return ifReadable(companionPath(file, extension));
}

std::optional<FileSpecifier> findSiblingFile(const FileSpecifier& file, std::u16string_view name) {
    // The length is given because a view made from the literal alone would end before the NUL. The
    // name ".." passes this test, but it is a directory and so fails the check for a regular file.
    constexpr std::u16string_view forbidden(u"/\\:\0", 4);
    if (file.kind() != FileSpecifier::file || name.find_first_of(forbidden) != name.npos) return {};
    return ifReadable(siblingPath(file, name));
}

} // namespace Pictor
