/*
 * Answers the questions that codecs have in common from the `CodecFacts` a codec was made with,
 * and changes nothing in the codec. What depends on the format goes to the derived class:
 * `testFile` opens the content and leaves the verdict to `testContent`, and `reopenRead` ends in
 * the codec's own `openRead`.
 */
#include "Pictor/Codecs/Framework/CodecBase.h"

#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Streams/FormatStreamIo.h"
#include "Pictor/Session/Exceptions.h"

#include <cstdio>
#include <cstring>

namespace Pictor {

void CodecBase::getVersion(int& major, int& minor, int& build, int& patch, int& revision) const {
    // The scan stops at the first mismatch, so numbers that the record lacks stay 0. A record
    // ",7,0,1,0,114,0,1" gives 1, 0, 114, 0, 1.
    major = minor = build = patch = revision = 0;
    std::sscanf(m_facts.versionRecord, ",7,0,%d,%d,%d,%d,%d", &major, &minor, &build, &patch, &revision);
}

void CodecBase::getApiVersion(int& major, int& minor) const {
    major = 7;
    minor = 0;
}

bool CodecBase::canCreateFile(const FileSpecifier& file) const {
    return m_facts.canCreateFiles && FormatStreamIo::isWritableFile(file);
}

bool CodecBase::supportsFeature(int feature) const {
    // The range is checked first because shifting 32 bits by a negative count or by 32 and more is
    // undefined.
    return feature >= 0 && feature < 32 && (m_facts.features >> feature & 1);
}

bool CodecBase::supportsProperty(int id, const StringBuffer* name) const {
    // Bit 0 of the mask is never consulted: the codec's own properties are found by name below.
    if (id != PropertyId::CodecSpecific) return id > 0 && id < 32 && (m_facts.properties >> id & 1);
    if (!name || name->isEmpty()) return false;
    return std::ranges::any_of(m_facts.propertyNameTexts,
                               [name](int text) { return equalsText(localizedText(text), *name); });
}

bool CodecBase::propertyName(unsigned index, StringBuffer& text) const {
    if (!hasPropertyIndex(index)) return false;
    text = localizedText(m_facts.propertyNameTexts[index]);
    return true;
}

bool CodecBase::fileExtension(int index, StringBuffer& text) const {
    const std::span<const int> texts = m_facts.extensionTexts;
    if (index >= 0 && index < fileExtensionCount()) return loadLocalizedText(texts[std::size_t(index)], text);
    // An index outside the list, such as -1 or 3 of three texts, gets the first or last text. The
    // empty list must be ruled out before `front` or `back`, which are undefined on it.
    if (texts.empty() || m_facts.unknownExtension == UnknownExtension::Nothing) return false;
    return loadLocalizedText(
        m_facts.unknownExtension == UnknownExtension::Last ? texts.back() : texts.front(), text);
}

bool CodecBase::formatName(StringBuffer& text) const { return loadLocalizedText(m_facts.nameText, text); }

bool CodecBase::formatDescription(StringBuffer& text) const {
    return loadLocalizedText(m_facts.descriptionText, text);
}

void CodecBase::creditsText(StringBuffer& text) const {
    if (m_facts.creditsText) {
        loadLocalizedText(m_facts.creditsText, text);
    } else {
        // Clears what the caller's buffer held before.
        text = AsciiStringBuffer();
    }
}

FileTest CodecBase::testFile(const FileSpecifier& file, ReadArgument* argument) const {
    const ReadSource source(*this, file, argument);
    const BoundedReader content = source.open();
    if (!content.isOpen()) return FileOfOtherFormat;
    try {
        return testContent(content, source);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return FileOfOtherFormat;
    } catch (const std::bad_alloc&) {
        // Lack of memory does not show that the format is another one, so the answer differs from
        // that for a failed read.
        return FileEncodingUnsupported;
    }
}

std::unique_ptr<ReadImageFileInterface> CodecBase::reopenRead(const ReadImageFileInterface& other,
                                                              ReadArgument* argument) const {
    const FileSpecifier& file = other.fileSpecifier();
    // A file read from a stream has no path to open again.
    return file.kind() == FileSpecifier::unset ? nullptr : openRead(file, argument);
}

bool CodecBase::matchesExtension(const char* extension) const {
    // Drops one dot at most; the extension must not be null. Comparing three characters lets
    // ".tiff" match "tif", while "ti" does not. Case counts.
    if (*extension == '.') ++extension;
    for (const char* known : m_facts.fileExtensions)
        if (std::strncmp(extension, known, 3) == 0) return true;
    return false;
}

} // namespace Pictor
