/*
 * Connects FAST scenes to the codec framework: a file is tested and opened by building a
 * FASTDataSet from it, and each band located there becomes a gray frame. The read file keeps a
 * data set of its own, and its frames hold references into it, so they must not outlive the read
 * file. A set that can't be used makes the read file's constructor throw, which openRead turns
 * into a null pointer.
 */
#include "Pictor/Codecs/Fast/FastCodec.h"

#include "Pictor/Codecs/Fast/FastProperties.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

constexpr int unlistedNameText = fastPropertyNameText(FastCode::BandFilename);

// The array has one place fewer than the full table, so exactly one entry must equal the unlisted
// text. Without a match the copy would run past the end and the constant would not compile.
constexpr auto listedNameTexts = [] {
    std::array<int, std::size(fastPropertyNameTexts) - 1> texts = {};
    std::ranges::remove_copy(fastPropertyNameTexts, texts.begin(), unlistedNameText);
    return texts;
}();

constexpr int extensionTexts[] = {25103};
constexpr const char* extensions[] = {"fst"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,FASTFormatCodec,PICTORRELEASE",
    .features = bitSet({2, 3, 4}),
    .properties = bitSet({PropertyId::Correlation, PropertyId::SampleFormat}),
    .nameText = 25100,
    .descriptionText = 25101,
    .creditsText = 25102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = listedNameTexts,
    .fileExtensions = extensions,
    .hasWeakSignature = true,
    .isMultiFile = true,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createFastCodec() { return std::make_unique<FASTFormatCodec>(); }

FASTFormatCodec::FASTFormatCodec() : FileCodec(facts) {}

bool FASTFormatCodec::canCreateFile(const FileSpecifier& file) const { return isReadableFileSpec(file); }

std::unique_ptr<ReadImageFileInterface> FASTFormatCodec::openRead(const FileSpecifier& file,
                                                                  ReadArgument* argument) const {
    try {
        return FileCodec::openRead(file, argument);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return nullptr;
    }
}

// Codes count from 1 and list indices from 0, hence the 1. Behind the unlisted code the list has
// closed its gap, hence the 2: the code after BandFilename takes the slot that would have been
// BandFilename's. Code 0 wraps to the largest unsigned value, far outside the list.
bool FASTFormatCodec::getAuxiliaryText(int code, StringBuffer& text) const {
    constexpr int unlisted = int(FastCode::BandFilename);
    return code != unlisted && propertyName(unsigned(code) - (code < unlisted ? 1 : 2), text);
}

FASTReadFile::FASTReadFile(const ReadSource& source) : ReadFileBase(source), m_dataSet(source) {
    // FileTruncated is refused as well, so one found band file of the wrong size rejects the whole
    // scene.
    if (m_dataSet.getStatus() != FileReadable)
        throw new PICTORException(AsciiStringBuffer("This frame can't be opened."));
    m_files = {m_dataSet.headerFile()};
    // The header takes index 0, so the file of frame i is at index i + 1.
    for (const FASTDataSet::LocatedBand& band : m_dataSet.locatedBands()) m_files.push_back(band.file);
}

FileSpecifier& FASTReadFile::fileSpecifier(FileSpecifier& file, int index) const {
    return file = index >= 0 && index < fileCount() ? m_files[std::size_t(index)]
                                                    : FileSpecifier(StringBuffer(u""));
}

std::unique_ptr<ReadImageFileFrameInterface> FASTReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    auto frame = std::make_unique<FASTReadFileFrame>(m_source, m_dataSet, index);
    // The frame opens its band file anew, so a file that has vanished since the scene was opened
    // gives null here.
    return frame->hasData() ? std::move(frame) : nullptr;
}

// The index is not checked here; frame() does that first. m_file is built from m_band and so has
// to stay declared after it.
FASTReadFileFrame::FASTReadFileFrame(const ReadSource& source, const FASTDataSet& dataSet, int index)
    : SearchingAllProperties(source,
                             FrameDescription::of(ModelKind::Gray, dataSet.administration().pixelsPerLine,
                                                  dataSet.administration().imageLines)),
      m_dataSet(dataSet), m_band(dataSet.locatedBands()[std::size_t(index)]), m_file(m_band.file) {
    m_description.index = index;
    m_description.sideCars.reset();
}

void FASTReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    buildFASTPropertySet(m_dataSet, m_band, list);
}

} // namespace Pictor
