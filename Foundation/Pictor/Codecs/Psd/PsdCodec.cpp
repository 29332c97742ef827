/*
 * Connects the PSD reader to the codec framework. Recognising a file and opening its frame both go
 * through readHeader, so they judge a file alike. The opened frame takes over the parsed document
 * and makes row iterators from it on demand.
 */
#include "Pictor/Codecs/Psd/PsdCodec.h"

#include "Pictor/Codecs/Framework/SimpleCodec.h"
#include "Pictor/Codecs/Psd/PsdReader.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {27100};
constexpr const char* extensions[] = {"psd"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,PsdFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes, // though `canWrite` refuses every model
    .nameText = 27102,
    .descriptionText = 27103,
    .creditsText = 27104,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Nothing,
    .fileExtensions = extensions,
};

class PsdReadFileFrame : public SimpleFrame<PsdDocument, PsdRowIterator> {
public:
    using SimpleFrame::SimpleFrame;

    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        // A colour mode, channel count or depth that the reader cannot decode still yields a frame
        // with its size, but a caller must expect null here.
        return modelKind() == ModelKind::Plain ? nullptr : SimpleFrame::createRowIterator();
    }
};

} // namespace

std::unique_ptr<ReadImageFileFrameInterface> PsdReadFile::frame(int index) {
    const BoundedReader file = m_source.open();
    PsdDocument document;
    // The composite is the single frame, so any other index has none, and a header that is not
    // FileReadable, a truncated file included, gives none either.
    if (index != 0 || readHeader(document, file) != FileReadable) return nullptr;
    return std::make_unique<PsdReadFileFrame>(m_source, std::move(document), file);
}

std::unique_ptr<ImageFormatCodec> createPsdCodec() { return std::make_unique<PsdFormatCodec>(); }

PsdFormatCodec::PsdFormatCodec() : FileCodec(facts) {}

FileTest PsdFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    PsdDocument document;
    return readHeader(document, file);
}

} // namespace Pictor
