/*
 * Keeps what a caller sets on a frame, and supplies the steps around a format's own writing: check
 * frame and rows, open the target, then count the frame and write its side-cars. `setProperty`
 * sorts properties into two lists, one for the format itself and one for the side-cars. A frame
 * copies the final file's name when it is created, so the file must be set before `createFrame` if
 * the blank side-cars are to be listed.
 */
#include "Pictor/Codecs/Framework/WriteFileBase.h"

#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Georeference/SideCars.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

// Rows may be longer than needed but not shorter. The bits are rounded up to whole bytes: 10
// pixels of 1 bit need (10 + 7) / 8 = 2. The product is taken in 64 bits so that a wide frame
// cannot overflow it.
bool describes(const WriteFrameBase& frame, const RowIteratorInterface& rows) {
    // The kind counts too: a caller may never have set the pixel size.
    const int bits = std::max(frame.pixelSizeBits(), pixelSizeToBits(pixelSizeOf(frame.modelKind())));
    return rows.height() == frame.height() && rows.width() == frame.width() &&
           rows.rowBytes() >= (std::int64_t(frame.width()) * bits + 7) / 8;
}

} // namespace

void WriteFrameBase::setSize(int height, int width) {
    m_height = height;
    m_width = width;
}

void WriteFrameBase::setPaletteSize(int count) {
    // A negative count gives no palette and 300 gives 256 entries. Entries that remain keep their
    // colors, and new ones are black.
    m_palette.resize(std::size_t(3 * std::clamp(count, 0, 256)));
}

// Copies as many bytes as `setPaletteSize` made room for, so that call has to come first; without
// it nothing is copied.
void WriteFrameBase::setPalette(const unsigned char* colors) {
    std::copy_n(colors, m_palette.size(), m_palette.begin());
}

// Exactly two entries: a longer palette that begins with these colors does not count.
bool WriteFrameBase::isWhiteAndBlack() const {
    return m_palette == std::vector<std::uint8_t>{255, 255, 255, 0, 0, 0};
}

std::unique_ptr<FormatCodecPropertySetIterator> WriteFrameBase::properties() const {
    auto list = std::make_unique<FormatCodecPropertySetIterator>();
    addProperties(*list);
    // With a stream and no final file there is no name to derive side-cars from, so no blanks are
    // listed.
    if (writesSideCars() && m_image.kind() == FileSpecifier::file) {
        CorrelationPropertySetIterator blank(/*forWriting=*/true, nullptr, m_image, nullptr);
        for (; !blank.isDone(); blank.next()) list->add(blank.current());
    }
    return list;
}

std::unique_ptr<FormatCodecPropertyInterface> WriteFrameBase::property(const StringBuffer& name) const {
    // The list lives only until the end of this statement, so the property found in it has to be
    // copied.
    return copyOf(properties()->findByName(name));
}

std::unique_ptr<FormatCodecPropertyInterface> WriteFrameBase::property(int id) const {
    return id == PropertyId::CodecSpecific ? nullptr : copyOf(properties()->findById(id));
}

bool WriteFrameBase::setProperty(const FormatCodecPropertyInterface& property) {
    // The format is asked first. A placement that it can store itself therefore does not go to the
    // side-cars as well.
    if (accepts(property)) {
        m_properties.add(&property);
        return true;
    }
    if (!writesSideCars() || !validCorrelation(&property)) return false;
    m_placements.add(&property);
    return true;
}

void WriteFrameBase::resetProperties() {
    m_properties = {};
    m_placements = {};
}

std::unique_ptr<WriteImageFileFrameInterface> WriteFileBase::createFrame() {
    std::unique_ptr<WriteFrameBase> frame = makeFrame();
    if (frame) frame->m_image = finalFile();
    return frame;
}

bool WriteFileBase::setFileSpecifier(const FileSpecifier& file) {
    // A refused call leaves the earlier file in place.
    if (m_stream || file.kind() != FileSpecifier::file) return false;
    m_file = file;
    return true;
}

const FileSpecifier& WriteFileBase::finalFile() const {
    // A caller's stream has no file of its own, so then only the final file can give a name.
    // Otherwise the file being written stands in when no final one was set.
    return m_stream || m_finalFile.kind() == FileSpecifier::file ? m_finalFile : m_file;
}

void WriteFileBase::check(const WriteImageFileFrameInterface* frame, const WriteFrameBase* own,
                          const RowIteratorInterface* rows, const char* format) const {
    // The order decides which failure is reported, and the null checks must precede the first use
    // of `own` and `rows`. `own` is null for a frame of another class.
    if (!frame || !rows) throwCodecFailure(CodecFailure::InvalidArgument);
    if (!own) throw new FormatCodecException("Invalid Frame Attributes", CodecFailure::InvalidArgument);
    if (!own->isComplete()) throwCodecFailure(CodecFailure::PropertiesNotSet);
    if (rows->height() < 1 || rows->width() < 1) throwCodecFailure(CodecFailure::InvalidRowDimensions);
    if (!describes(*own, *rows)) throwCodecFailure(CodecFailure::RowsMismatch);
    if (!own->isConsistent()) throwCodecFailure(CodecFailure::ParametersMismatch);
    // Only `frameWritten` raises the count, so a frame that failed earlier does not use up the
    // single place.
    if (m_framesWritten > 0 && !takesSeveralFrames()) {
        const std::string text = std::string(format) + " does not support multiple frames";
        throw new FormatCodecException(text.c_str(), CodecFailure::MultipleFrames);
    }
}

bool WriteFileBase::fits(const WriteFrameBase& frame, const RowIteratorInterface* rows) const {
    try {
        // The format's name can be empty because the text of the exception is dropped.
        check(&frame, &frame, rows, "");
        return true;
    } catch (FormatCodecException* exception) {
        // Exceptions are thrown as pointers, so the catcher has to take ownership.
        const OwnedPictorException owned(exception);
        return false;
    }
}

std::unique_ptr<WriteTarget> WriteFileBase::openTarget() const {
    if (!m_stream && m_file.kind() != FileSpecifier::file) throwCodecFailure(CodecFailure::InvalidArgument);
    return m_stream ? std::make_unique<WriteTarget>(m_stream) : std::make_unique<WriteTarget>(m_file);
}

int WriteFileBase::frameWritten(const WriteFrameBase& frame) {
    ++m_framesWritten;
    // Falls back on the depth of the model kind when the caller gave no bits per pixel.
    const int bits =
        frame.bitsPerPixel() > 0 ? frame.bitsPerPixel() : pixelSizeToBits(pixelSizeOf(frame.modelKind()));
    // Uses the final name, which may differ from that of the file just written.
    writeSideCars(frame.m_placements, finalFile(), {frame.width(), frame.height()}, std::uint32_t(bits));
    return m_framesWritten;
}

} // namespace Pictor
