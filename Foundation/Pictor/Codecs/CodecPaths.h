// The parts of a file's path, for codecs that tell a format by its extension or look for a companion file
// beside an image.
#pragma once

#include <string>
#include <string_view>

namespace Pictor {

class FileSpecifier;

// A drive with its colon, a directory with its last '/', and an extension without its dot.
struct PathParts {
    std::u16string drive, directory, name, extension;
};

PathParts splitFilePathW(std::u16string_view path);
// Puts in the separators that the parts lack. A directory without drive that does not start at the root is
// taken from ".".
std::u16string makeFilePathW(const PathParts& parts);

bool isReadableFileSpec(const FileSpecifier& file);

} // namespace Pictor
