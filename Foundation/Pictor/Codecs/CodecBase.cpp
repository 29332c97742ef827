/*
 * Answers the general questions about a codec, its frames and its files from stored data, so that
 * a format has little to add. A codec reads its `CodecFacts` through a reference, so they must
 * outlive it. Frames answer from their description or from what the setters stored. A file to be
 * written gets its frame and rows checked before the target is opened on a stream or a file.
 */
#include "Pictor/Codecs/CodecBase.h"

#include "Pictor/Codecs/CodecProperties.h"
#include "Pictor/Codecs/FormatStreamIo.h"
#include "Pictor/Codecs/LocalizedText.h"
#include "Pictor/Session/Exceptions.h"

#include <cstdio>
#include <cstring>
#include <string>

namespace Pictor {

void CodecBase::getVersion(int& a, int& b, int& c, int& d, int& e) const {
    // The record must begin with ",7,0,": from ",7,0,1,2,3,4,5" come 1 to 5. Where the text does
    // not match, the remaining arguments keep their old values.
    std::sscanf(m_facts.versionRecord, ",7,0,%d,%d,%d,%d,%d", &a, &b, &c, &d, &e);
}

bool CodecBase::canCreateFile(const FileSpecifier& file) const {
    return FormatStreamIo::isWritableFile(file);
}

bool CodecBase::supportsFeature(int feature) const {
    // The range is tested first, because shifting a 32-bit value by 32 or more, or by a negative
    // count, is undefined.
    return feature >= 0 && feature < 32 && (m_facts.features >> feature & 1);
}

bool CodecBase::supportsProperty(int id, const StringBuffer*) const {
    return id > 0 && id < 32 && (m_facts.properties >> id & 1);
}

bool CodecBase::fileExtension(int index, StringBuffer& text) const {
    const bool isKnown = index >= 0 && index < fileExtensionCount();
    // An unknown index falls back to entry 0, so a codec has to state at least one extension text.
    return loadLocalizedText(m_facts.extensionTexts[isKnown ? std::size_t(index) : 0], text);
}

bool CodecBase::formatName(StringBuffer& text) const { return loadLocalizedText(m_facts.nameText, text); }

bool CodecBase::formatDescription(StringBuffer& text) const {
    return loadLocalizedText(m_facts.descriptionText, text);
}

void CodecBase::creditsText(StringBuffer& text) const {
    if (m_facts.creditsText) {
        loadLocalizedText(m_facts.creditsText, text);
    } else {
        // Replaces whatever text the caller passed in, so that no old content is taken for
        // credits.
        text = AsciiStringBuffer();
    }
}

std::unique_ptr<ReadImageFileInterface> CodecBase::reopenRead(const ReadImageFileInterface& other,
                                                              ReadArgument* argument) const {
    const FileSpecifier& file = other.fileSpecifier();
    return file.kind() == FileSpecifier::unset ? nullptr : openRead(file, argument);
}

bool CodecBase::matchesExtension(const char* extension) const {
    // One leading dot is skipped, then at most three characters are compared, with regard to case:
    // ".tiff" matches "tif", but "ti" does not.
    if (*extension == '.') ++extension;
    for (const char* known : m_facts.fileExtensions)
        if (std::strncmp(extension, known, 3) == 0) return true;
    return false;
}

// Needs a palette of at least two entries. Black, white becomes white, black with the answer true;
// if the first entry is not black, nothing changes.
bool FrameDescription::putBlackSecond() {
    if (palette[0] != 0 || palette[1] != 0 || palette[2] != 0) return false;
    std::swap_ranges(&palette[0], &palette[3], &palette[3]);
    return true;
}

void ReadFrameBase::getSize(int& height, int& width) const {
    height = m_description.height;
    width = m_description.width;
}

void ReadFrameBase::getPalette(int count, unsigned char* colors) const {
    // A negative count copies nothing, and one that is too large stops at the palette's end.
    // `colors` needs 3 bytes for each entry copied.
    std::copy_n(m_description.palette.begin(), 3 * std::clamp(count, 0, paletteSize()), colors);
}

std::unique_ptr<FormatCodecPropertyInterface> ReadFrameBase::property(const StringBuffer& name) const {
    return copyOf(properties()->findByName(name));
}

std::unique_ptr<FormatCodecPropertyInterface> ReadFrameBase::property(int id) const {
    return copyOf(properties()->findById(id));
}

// Reads as many bytes as `setPaletteSize` has made room for, so that call must come first; without
// it nothing is copied.
void WriteFrameBase::setPalette(const unsigned char* colors) {
    std::copy_n(colors, m_palette.size(), m_palette.begin());
}

std::unique_ptr<FormatCodecPropertyInterface> WriteFrameBase::property(const StringBuffer& name) const {
    return copyOf(properties()->findByName(name));
}

std::unique_ptr<FormatCodecPropertyInterface> WriteFrameBase::property(int id) const {
    return copyOf(properties()->findById(id));
}

bool WriteFileBase::setFileSpecifier(const FileSpecifier& file) {
    // A refused specifier leaves the earlier one in place.
    if (file.kind() != FileSpecifier::file) return false;
    m_file = file;
    return true;
}

// The order counts: the null tests protect the calls below them, and the first failed test decides
// which exception is thrown. `own` is null when the frame is not of the type that this codec
// writes.
void WriteFileBase::check(const WriteImageFileFrameInterface* frame, const WriteFrameBase* own,
                          const RowIteratorInterface* rows, const char* format) const {
    if (!frame || !rows) throwCodecFailure(CodecFailure::InvalidArgument);
    if (!own) throw new FormatCodecException("Invalid Frame Attributes", CodecFailure::InvalidArgument);
    if (!own->isComplete()) throwCodecFailure(CodecFailure::PropertiesNotSet);
    if (rows->height() < 1 || rows->width() < 1) throwCodecFailure(CodecFailure::InvalidRowDimensions);
    if (rows->height() != own->m_height || rows->width() != own->m_width)
        throwCodecFailure(CodecFailure::RowsMismatch);
    if (!own->isConsistent()) throwCodecFailure(CodecFailure::ParametersMismatch);
    if (m_isWritten) {
        const std::string text = std::string(format) + " does not support multiple frames";
        throw new FormatCodecException(text.c_str(), CodecFailure::MultipleFrames);
    }
}

std::unique_ptr<WriteTarget> WriteFileBase::openTarget() const {
    // A stream takes precedence, and the file specifier is then not used.
    return m_stream ? std::make_unique<WriteTarget>(m_stream) : std::make_unique<WriteTarget>(m_file);
}

} // namespace Pictor
