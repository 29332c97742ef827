/*
 * Hands out readers for an image and finds the files that belong to it. A stream is prepared once,
 * during construction, and later calls of `open` return that same reader; a file gets a new one
 * each time. In a lookup, an answer from the read argument counts only if it names a readable
 * regular file, and otherwise the search goes on beside the image.
 */
#include "Pictor/Codecs/Streams/ReadSource.h"

#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"

namespace Pictor {

namespace {

BoundedReader readerOf(DataStreamInterface& stream) {
    if (!stream.setMode(StreamMode::Reading) || !stream.rewind()) return {};
    if (auto* const seekable = dynamic_cast<SeekableDataStreamInterface*>(&stream))
        return BoundedReader(*seekable);
    const auto copy = std::make_shared<MemoryStream>();
    for (;;) {
        char piece[16384];
        int delivered = 0;
        stream.read(sizeof piece, piece, delivered);
        // Both 0 and -1 end the data, as does a stream that leaves `delivered` untouched.
        if (delivered < 1) return BoundedReader(copy);
        copy->write(delivered, piece);
    }
}

} // namespace

ReadSource::ReadSource(const ImageFormatCodec& codec, DataStreamInterface& stream)
    : m_codec(&codec), m_stream(&stream), m_streamReader(readerOf(stream)) {}

BoundedReader ReadSource::open() const { return m_stream ? m_streamReader : BoundedReader(m_file); }

std::optional<FileSpecifier> ReadSource::findCompanion(std::u16string_view extension) const {
    // "tfw" and ".tfw" both reach the host as ".tfw".
    const std::u16string dotted = (extension.starts_with(u'.') ? u"" : u".") + std::u16string(extension);
    FileSpecifier found;
    if (m_argument && m_argument->locateSideCar(m_codec, m_file, StringBuffer(dotted), found) &&
        isReadableFileSpec(found))
        return found;
    return findCompanionFile(m_file, extension);
}

std::optional<FileSpecifier> ReadSource::findRelated(std::u16string_view name) const {
    FileSpecifier found;
    // The host gets the name unchanged, even with folders in it; only the search below refuses
    // separators.
    if (m_argument && m_argument->findRelatedFile(m_codec, m_file, StringBuffer(name), found) &&
        isReadableFileSpec(found))
        return found;
    return findSiblingFile(m_file, name);
}

} // namespace Pictor
