/*
 * Takes file paths apart and joins them again, and checks that a file can be read. Splitting turns
 * backslashes into '/', and joining adds missing separators, so "img\a.tif" comes back as
 * "./img/a.tif".
 */
#include "Pictor/Codecs/CodecPaths.h"

#include "Pictor/Session/StringBuffer.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <unistd.h>

namespace Pictor {

PathParts splitFilePathW(std::u16string_view path) {
    std::u16string text(path);
    std::replace(text.begin(), text.end(), u'\\', u'/');
    PathParts parts;
    // Without a '/' rfind gives npos, and adding 1 wraps to 0: the directory stays empty and all
    // the text is the name.
    const std::size_t nameStart = text.rfind(u'/') + 1;
    parts.directory = text.substr(0, nameStart);
    parts.name = text.substr(nameStart);
    // Only the last dot splits: "a.tar.gz" gives "a.tar" and "gz", and ".cfg" an empty name.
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
        // "maps/" becomes "./maps/", or "C:/maps/" behind the drive "C:".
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

bool isReadableFileSpec(const FileSpecifier& file) {
    return file.kind() == FileSpecifier::file &&
           access(platform::toNative(file.path().wide().c_str()).c_str(), R_OK) == 0;
}

} // namespace Pictor
