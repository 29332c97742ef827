// What a codec was asked to read: a file or a caller's stream, and the way to the files that belong to it.
// Cheap to copy; read files and frames keep one.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Streams/ReadArgument.h"
#include "Pictor/Session/StringBuffer.h"

namespace Pictor {

class ReadSource {
public:
    // The codec and the argument, which may be null, must outlive the source and its copies.
    ReadSource(const ImageFormatCodec& codec, const FileSpecifier& file, ReadArgument* argument)
        : m_codec(&codec), m_file(file), m_argument(argument) {}
    // So must the stream. One that cannot seek is read into memory here.
    ReadSource(const ImageFormatCodec& codec, DataStreamInterface& stream);

    const ImageFormatCodec& codec() const { return *m_codec; }
    // Unset for a stream.
    const FileSpecifier& file() const { return m_file; }
    // Null for a file.
    DataStreamInterface* stream() const { return m_stream; }
    ReadArgument* argument() const { return m_argument; }

    // The reader is not open when the source cannot be read. A file is opened anew by each call.
    BoundedReader open() const;

    // Both ask the read argument first, then look in the folder of the file, in any letter case. They return
    // a readable regular file or nothing.

    // The file of the same name with another extension, given with or without its dot.
    std::optional<FileSpecifier> findCompanion(std::u16string_view extension) const;
    // A file that the header names. A name that could lead out of the folder is not found.
    std::optional<FileSpecifier> findRelated(std::u16string_view name) const;

private:
    const ImageFormatCodec* m_codec;
    FileSpecifier m_file;
    ReadArgument* m_argument = nullptr;
    DataStreamInterface* m_stream = nullptr;
    BoundedReader m_streamReader;
};

} // namespace Pictor
