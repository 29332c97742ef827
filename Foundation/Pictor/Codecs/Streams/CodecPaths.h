// The parts of a file's path, for codecs that tell a format by its extension or look for a companion file
// beside an image.
#pragma once

#include "Pictor/Session/StringBuffer.h"

#include <optional>
#include <string>
#include <string_view>

namespace Pictor {

// A drive with its colon, a directory with its last '/', and an extension without its dot.
struct PathParts {
    std::u16string drive, directory, name, extension;
};

PathParts splitFilePathW(std::u16string_view path);
// Puts in the separators that the parts lack. A directory without drive that does not start at the root is
// taken from ".".
std::u16string makeFilePathW(const PathParts& parts);

// The path for a library that opens files itself. An existing file is found in any letter case.
std::string nativePathOf(const FileSpecifier& file);
// Whether it names a regular file that may be read.
bool isReadableFileSpec(const FileSpecifier& file);

// The path of `file` with another extension, given with or without its dot; and with another name.
FileSpecifier companionPath(const FileSpecifier& file, std::u16string_view extension);
FileSpecifier siblingPath(const FileSpecifier& file, std::u16string_view name);

// The same, if they name a readable regular file, in any letter case. Codecs call them through ReadSource.
std::optional<FileSpecifier> findCompanionFile(const FileSpecifier& file, std::u16string_view extension);
// Finds nothing for a name that could lead out of the folder: one with '/', '\', ':' or a NUL.
std::optional<FileSpecifier> findSiblingFile(const FileSpecifier& file, std::u16string_view name);

} // namespace Pictor
