/*
 * Reads the file header once and builds from it the images, the frames and the texts that the
 * codec works with. A frame is a pair of image index and band, so one image can give several
 * frames, while a color image gives a single composite one. Without a valid header or a supported
 * image there are no frames, and texts are not read either.
 */
#include "Pictor/Codecs/Nitf/NITFDataSet.h"

#include "Pictor/Codecs/Nitf/NITFJ2K.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

std::optional<NITFText> NITFText::read(const NITFFileHeader& fileHeader, const BoundedReader& file,
                                       const NITFSegmentInfo& segment) {
    constexpr std::size_t idOffset = 2, titleOffset = 26, downgradeOffset = 267, formatOffset = 274;
    constexpr std::string_view formats[] = {"MTF", "UT1", "U8S", "JTC", "OTH"};
    if (segment.type != NITFSegmentType::Text) return {};
    const std::string subheader = file.readText(segment.subheaderOffset, segment.subheaderLength);
    // The format field is read first because it lies behind the others: if the subheader reaches
    // that far, it holds the id and title too. An optional downgrade field shifts it.
    NITFFieldReader last(subheader,
                         formatOffset + nitfDowngradeShift(fileHeader.version, subheader, downgradeOffset));
    const std::string_view format = last.bytes(3);
    if (last.hasFailed()) return {};

    NITFText text;
    text.id = NITFFieldReader(subheader, idOffset).text(fileHeader.version == NITFVersion::V21 ? 7 : 10);
    text.title = NITFFieldReader(subheader, titleOffset).text(80);
    for (std::size_t i = 0; i < std::size(formats); ++i)
        if (equalsNoCase(format, formats[i])) text.format = Format(i + 1);
    text.dataOffset = segment.dataOffset;
    text.dataLength = segment.dataLength;
    return text;
}

NITFDataSet::NITFDataSet(BoundedReader file)
    : m_file(std::move(file)), m_fileHeader(NITFFileHeader::read(m_file)) {
    if (!m_fileHeader) return;
    for (int index = 0; index < int(m_fileHeader->segments.size()); ++index) addImage(index);
    if (m_frames.empty()) return;
    for (const NITFSegmentInfo& segment : m_fileHeader->segments)
        if (auto text = NITFText::read(*m_fileHeader, m_file, segment)) m_texts.push_back(std::move(*text));
}

void NITFDataSet::addImage(int segmentIndex) {
    auto image = NITFImageHeader::read(*m_fileHeader, m_file, segmentIndex);
    if (!image || !image->isSupported(*m_fileHeader)) return;
    const int firstBand = image->isThreeBandColor() ? compositeBand : 0;
    // Tried once in advance, so that a codestream that can't be opened yields no frames at all.
    if (image->isJpeg2000Readable() && !NITFJ2K::openSegment(m_file, *image, firstBand)) return;
    if (firstBand == compositeBand) {
        // The size is the index that the image gets when it is appended at the end, so the frames
        // have to be added before it. An index also stays valid when the vector grows.
        m_frames.push_back({m_images.size(), compositeBand});
    } else {
        for (int band = 0; band < image->bandCount(); ++band) m_frames.push_back({m_images.size(), band});
    }
    m_images.push_back(std::move(*image));
}

const NITFImageHeader* NITFDataSet::getFrameImageHeader(int frame) const {
    // A negative number turns into a huge unsigned one, so this one comparison rejects both ends.
    return std::size_t(frame) < m_frames.size() ? &m_images[m_frames[std::size_t(frame)].image] : nullptr;
}

int NITFDataSet::getFrameBand(int frame) const {
    return std::size_t(frame) < m_frames.size() ? m_frames[std::size_t(frame)].band : noBand;
}

int NITFDataSet::findFrameOfSegment(int segmentIndex) const {
    for (int frame = 0; frame < frameCount(); ++frame)
        if (getFrameImageHeader(frame)->segmentIndex == segmentIndex) return frame;
    // Also the answer when no frame belongs to the segment, so 0 does not prove a match.
    return 0;
}

std::optional<std::string> NITFDataSet::readTextData(const NITFText& text) const {
    std::string data = m_file.readText(text.dataOffset, text.dataLength);
    // A text that is cut off is refused whole, while one of length 0 gives an empty string.
    if (data.size() != text.dataLength) return {};
    return data;
}

} // namespace Pictor
