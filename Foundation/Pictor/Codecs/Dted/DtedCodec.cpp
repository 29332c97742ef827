/*
 * Registers the DTED format and opens its files. testContent decides from the header alone,
 * whereas DtedReadFile reads the data set on construction and remembers whether that worked. A
 * file of the lowest level also lists the companion files found beside it, and each frame is built
 * from the data set and reader that the file object holds.
 */
#include "Pictor/Codecs/Dted/DtedCodec.h"

#include "Pictor/Codecs/Dted/DtedProperties.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

// Runs parallel to the extensions below, one text for each.
constexpr int extensionTexts[] = {20103, 20104, 20105};
constexpr const char* extensions[] = {"dt0", "dt1", "dt2"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,DtedFormatCodec,PICTORRELEASE",
    .features = bitSet({2, 3}),
    .properties = bitSet({PropertyId::Transparency, PropertyId::Correlation, PropertyId::SampleFormat}),
    .nameText = 20100,
    .descriptionText = 20101,
    .creditsText = 20102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = dtedPropertyNameTexts,
    .fileExtensions = extensions,
    .isMultiFile = true,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createDtedCodec() { return std::make_unique<DtedFormatCodec>(); }

DtedFormatCodec::DtedFormatCodec() : FileCodec(facts) {}

FileTest DtedFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    ByteCursor cursor(file);
    return DtedHeader().read(cursor) ? FileReadable : FileOfOtherFormat;
}

// Members are initialized in the order of their declaration, so m_dataSet and m_file have to be
// declared before m_isValid, whose initializer reads one through the other.
DtedReadFile::DtedReadFile(const ReadSource& source)
    : ReadFileBase(source), m_file(source.open()), m_isValid(m_dataSet.read(m_file) == FileReadable) {
    if (m_isValid && equalsNoCase(m_dataSet.header().seriesDesignator, "DTED0")) listCompanions();
}

void DtedReadFile::listCompanions() {
    const PathParts path = splitFilePathW(m_source.file().path().wide());
    const std::u16string name = path.name + u'.' + path.extension;
    // For "n36.dt0" the stem is "n36", and the siblings looked for are "n36.avg", "n36.min" and
    // "n36.max". One that is not found is skipped, so an index does not tell which kind of
    // companion it is.
    const std::size_t stemLength = name.rfind(u".dt0");
    if (stemLength == std::u16string::npos) return;
    for (const char16_t* const extension : {u".avg", u".min", u".max"})
        if (const auto companion = findSiblingFile(m_source.file(), name.substr(0, stemLength) + extension))
            m_files.push_back(*companion);
}

FileSpecifier& DtedReadFile::fileSpecifier(FileSpecifier& file, int index) const {
    // An index out of range clears `file` to an empty specifier, so the caller never keeps its old
    // value.
    return file = index >= 0 && index < fileCount() ? m_files[std::size_t(index)] : FileSpecifier();
}

std::unique_ptr<ReadImageFileFrameInterface> DtedReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    return std::make_unique<DtedReadFileFrame>(m_source, m_dataSet, m_file);
}

} // namespace Pictor
