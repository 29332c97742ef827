// Lets a host say where the companion files of an image are, when they do not lie beside it. Install one with
// PICTORSession::setReadArgument, or pass one to a FileReadDescriptor. Codecs call it from any thread.
#pragma once

namespace Pictor {

class FileSpecifier;
class ImageFormatCodec;
class StringBuffer;

class ReadArgument {
public:
    virtual ~ReadArgument() = default;
    // Finds the companion of `image` that has this extension, given with its dot. Returns true after setting
    // `found`.
    virtual bool locateSideCar(const ImageFormatCodec* codec, const FileSpecifier& image,
                               const StringBuffer& extension, FileSpecifier& found) = 0;
    // Finds the file to use where the file `referring` names `candidate`. That name comes from the file's
    // content and cannot be trusted. Returns true after setting `found`.
    virtual bool findRelatedFile(const ImageFormatCodec* codec, const FileSpecifier& referring,
                                 const FileSpecifier& candidate, FileSpecifier& found) = 0;
};

using FileLookupContext = ReadArgument;

} // namespace Pictor
