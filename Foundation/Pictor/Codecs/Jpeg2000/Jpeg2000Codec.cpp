// JPEG 2000: JP2 files and bare codestreams are read, JP2 files are written. The format itself is the
// business of the wavelet kit.
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Reader.h"
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Writer.h"

namespace Pictor {

namespace {

constexpr std::uint32_t openSetting = 266;

constexpr int extensionTexts[] = {17102, 17103};
constexpr const char* extensions[] = {"jp2"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,Jpeg2000FormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, 1}),
    .properties = bitSet({PropertyId::Text, PropertyId::Compression, PropertyId::Correlation}),
    .nameText = 17100,
    .descriptionText = 17101,
    .creditsText = 17110,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

// Sets up the wavelet kit for as long as the codec lives. As a member, m_kit is built before the
// constructor's body runs, so the open setting is applied when the kit already exists.
class Jpeg2000FormatCodec : public FileCodec<Jpeg2000ReadFile, Jpeg2000WriteFile> {
public:
    Jpeg2000FormatCodec() : FileCodec(facts) { WaveletKit::setJpeg2000OpenSetting(openSetting); }

    // Both sides must be at least 1 and below INT32_MAX. Gray needs 8 bits, all used; color needs
    // pixels of 32 bits, of which 24 or 32 are used, so packed 24-bit pixels are refused.
    bool canWrite(const DataModel& model, const Size2i& size) const override {
        if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) == INT32_MAX)
            return false;
        if (model.kind() == ModelKind::Gray)
            return model.pixelSizeCode() == PixelSize::Bits8 && model.bitsUsed() == 8;
        return model.kind() == ModelKind::Rgb && model.pixelSizeCode() == PixelSize::Bits32 &&
               (model.bitsUsed() == 24 || model.bitsUsed() == 32);
    }

private:
    // The test is a real attempt to open the file. Any failure counts as another format, so a
    // damaged JP2 file is not told apart from a foreign one.
    FileTest testContent(const BoundedReader& file, const ReadSource&) const override {
        return CNCSFile().open(file) == CNCSError::Success ? FileReadable : FileOfOtherFormat;
    }

    const WaveletKit m_kit;
};

} // namespace

std::unique_ptr<ImageFormatCodec> createJpeg2000Codec() { return std::make_unique<Jpeg2000FormatCodec>(); }

} // namespace Pictor
