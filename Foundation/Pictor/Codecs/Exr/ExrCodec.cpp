/*
 * Presents an OpenEXR file as a series of frames: the color composite first, if there is one, then
 * a frame for each other channel. EXRReadFile opens the file once and shares the parsed result
 * with its frames, which derive their pixel model from the channel type and choose a row iterator
 * to match. Tiled files with reduced levels can also offer those as smaller versions of the image.
 * Recognition runs the same opening code as reading, so both judge a file alike.
 */
#include "Pictor/Codecs/Exr/ExrCodec.h"

#include "Pictor/Codecs/Exr/ExrFile.h"
#include "Pictor/Codecs/Exr/ExrProperties.h"
#include "Pictor/Codecs/Exr/ExrRowIterators.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Session/Exceptions.h"

#include <cmath>
#include <ImfChannelList.h>
#include <ImfStandardAttributes.h>

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {26100};
constexpr const char* extensions[] = {"exr"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,EXRFormatCodec,PICTORRELEASE",
    .features = bitSet({2}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 26102,
    .descriptionText = 26103,
    .creditsText = 26110,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

// An integer composite gets the plain model, for which createRowIterator returns null. Any type
// outside the three throws.
ModelKind kindOf(Imf::PixelType type, bool isComposite) {
    switch (type) {
    case Imf::UINT:
        return isComposite ? ModelKind::Plain : ModelKind::Gray32i;
    case Imf::HALF:
        return isComposite ? ModelKind::Rgb16f : ModelKind::Gray16f;
    case Imf::FLOAT:
        return isComposite ? ModelKind::Rgb32f : ModelKind::Gray32f;
    default:
        throwCodecFailure(CodecFailure::Unsupported);
    }
}

ExrContent contentOf(const Imf::Header& header) {
    if (!Imf::hasEnvmap(header)) return ExrContent::Image;
    // The library stores whatever byte the file has, so the value may be none of the enumeration.
    switch (littleEndian<std::int32_t>(&Imf::envmap(header))) {
    case Imf::ENVMAP_LATLONG:
        return ExrContent::LatitudeLongitudeMap;
    case Imf::ENVMAP_CUBE:
        return ExrContent::CubeMap;
    default:
        throwCodecFailure(CodecFailure::CorruptFile);
    }
}

// Indexes into the level sizes. They are equal when a level fits exactly or when even the smallest
// is not reduced enough.
struct NearestLevels {
    std::size_t coarser, finer;
};

// Level n is reduced by 2 to the n-th.
NearestLevels nearestLevels(double reduction, std::size_t levels) {
    // Starts at 1 because callers ask for reductions above 1. With four levels, a reduction of 3
    // passes factor 2 and stops at 4, giving {2, 1}; a reduction of 4 gives {2, 2}.
    for (std::size_t level = 1; level < levels; ++level) {
        const double factor = std::ldexp(1.0, int(level));
        if (factor >= reduction) return {level, factor == reduction ? level : level - 1};
    }
    // Even the last level is larger than wanted, so it serves as both answers. There must be at
    // least one level, or the subtraction would wrap around.
    return {levels - 1, levels - 1};
}

// Does not claim FrameAccess::SubSampling: that promises reduced regions, and a level is delivered only as a
// whole.
class EXRReadFileFrame : public ReadFrameBase, public SubSamplingInterface {
public:
    // Without a channel it is the composite.
    EXRReadFileFrame(const ReadSource& source, std::shared_ptr<const ExrFile> file, int index,
                     std::optional<std::string> channel);

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    bool isTiled(int count, const int* acceptedSizes) const override;
    bool chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                           Size2i& atOrAbove) override;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer&) const override {
        return nullptr;
    }
    // Only the channel order can be fetched by its number. The others are reached through the list
    // that addProperties fills.
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override {
        return id == PropertyId::ChannelOrder ? channelOrder().clone() : nullptr;
    }

private:
    static FormatCodecChannelOrderProperty channelOrder() {
        return named(FormatCodecChannelOrderProperty(/*first=*/0, /*order=*/0), {.name = 26111});
    }
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    // Shared, so that a frame remains usable after the EXRReadFile that made it is gone.
    const std::shared_ptr<const ExrFile> m_file;
    const std::optional<std::string> m_channel;
};

EXRReadFileFrame::EXRReadFileFrame(const ReadSource& source, std::shared_ptr<const ExrFile> file, int index,
                                   std::optional<std::string> channel)
    : ReadFrameBase(
          source,
          {.width = file->size().width, .height = file->size().height, .index = index, .sideCars = {}}),
      m_file(std::move(file)), m_channel(std::move(channel)) {
    // The first composite channel sets the type for the whole composite. The list cannot be empty
    // here, since frame() leaves out the channel only if there are composite channels.
    const std::string& decisive = m_channel ? *m_channel : m_file->compositeChannels.front();
    m_description.setModel(kindOf(m_file->header.channels()[decisive].type, /*isComposite=*/!m_channel));
    m_description.bitsPerPixel =
        std::uint32_t(pixelSizeToBits(m_description.pixelSizeCode)); // color always has alpha
}

std::unique_ptr<RowIteratorInterface> EXRReadFileFrame::createRowIterator() {
    if (m_channel) return createExrChannelRows(*m_file, m_description, *m_channel);
    if (modelKind() == ModelKind::Rgb16f) return createExrHalfRows(*m_file, m_description);
    return modelKind() == ModelKind::Rgb32f ? createExrFloatRows(*m_file, m_description) : nullptr;
}

// Tiles count only if they are square and their side is among the accepted sizes; 64 x 32 tiles
// never qualify.
bool EXRReadFileFrame::isTiled(int count, const int* acceptedSizes) const {
    if (!m_file->isTiled || count < 1) return false;
    const Imf::TileDescription& tile = m_file->header.tileDescription();
    return tile.xSize == tile.ySize && std::count(acceptedSizes, acceptedSizes + count, int(tile.xSize)) > 0;
}

bool EXRReadFileFrame::chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                                         Size2i& atOrAbove) {
    // Full size is the answer whenever no level can help, so the early return below still leaves
    // valid results.
    atOrBelow = full;
    atOrAbove = full;
    // Levels are offered only for the half-float composite and only for the image as a whole.
    const bool hasLevels = m_file->isTiled && modelKind() == ModelKind::Rgb16f && full == m_file->size();
    if (!hasLevels || wanted.width >= full.width || wanted.height >= full.height) return true;

    // The lower bound of 1 avoids a division by zero when a wanted side is 0.
    double across = double(full.width) / std::max(wanted.width, 1);
    double down = double(full.height) / std::max(wanted.height, 1);
    // Mipmap levels halve both sides together, so one level must serve both, and the smaller
    // reduction wins to keep enough pixels. For 1024 x 512 and a wanted 100 x 200, the reductions
    // 10.24 and 2.56 both become 2.56, giving 256 x 128 and 512 x 256. Otherwise each side picks
    // its own level.
    if (m_file->header.tileDescription().mode == Imf::MIPMAP_LEVELS) {
        across = std::min(across, down);
        down = across;
    }
    const NearestLevels x = nearestLevels(across, m_file->levelWidths.size());
    const NearestLevels y = nearestLevels(down, m_file->levelHeights.size());
    atOrBelow = {m_file->levelWidths[x.coarser], m_file->levelHeights[y.coarser]};
    atOrAbove = {m_file->levelWidths[x.finer], m_file->levelHeights[y.finer]};
    return true;
}

void EXRReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    const Imf::Header& header = m_file->header;
    if (m_channel) {
        list.add(EXRFrameType(ExrContent::SingleChannel));
        // Only the exact name "Z" counts as depth; a layered name such as "left.Z" is ordinary
        // channel data.
        list.add(EXRFrameUsage(m_channel == "Z" ? ExrUsage::Depth : ExrUsage::ChannelData));
        list.add(EXRFrameName(*m_channel));
    } else {
        if (Imf::hasChromaticities(header)) {
            const auto& [red, green, blue, white] = Imf::chromaticities(header);
            list.add(EXRChromaticities(
                {{red.x, red.y}, {green.x, green.y}, {blue.x, blue.y}, {white.x, white.y}}));
        }
        // Throws for an unknown environment map value, so such a file fails when its properties
        // are listed and not when it is opened.
        list.add(EXRFrameType(contentOf(header)));
        list.add(EXRFrameUsage(ExrUsage::ColorComposite));
    }
    // OpenEXR windows include their maximum, so a width of 100 from 0 is stored as 0 to 99.
    const Imath::Box2i& window = header.displayWindow();
    list.add(EXRDisplayWindow({{window.min.x, window.min.y}, {window.max.x, window.max.y}}));
    list.add(channelOrder());
}

} // namespace

EXRReadFile::EXRReadFile(const ReadSource& source) : ReadFileBase(source) {
    auto file = std::make_shared<ExrFile>();
    // On failure m_file stays null, which shows as a frame count of 0 and not as an exception from
    // here.
    if (file->open(source.open()) == FileReadable) m_file = std::move(file);
}

int EXRReadFile::frameCount() const { return m_file ? m_file->frameCount() : 0; }

std::unique_ptr<ReadImageFileFrameInterface> EXRReadFile::frame(int index) {
    // Also covers a file that did not open: its count is 0, so m_file is not dereferenced below.
    if (index < 0 || index >= frameCount()) return nullptr;
    // A composite takes index 0 and shifts the channels by one: index 0 gives -1, which means no
    // channel, and index 1 gives the first other channel. Without a composite, index 0 is already
    // that channel.
    const int position = m_file->compositeChannels.empty() ? index : index - 1;
    std::optional<std::string> channel;
    if (position >= 0) channel = m_file->otherChannels[std::size_t(position)];
    return std::make_unique<EXRReadFileFrame>(m_source, m_file, index, std::move(channel));
}

std::unique_ptr<ImageFormatCodec> createExrCodec() { return std::make_unique<EXRFormatCodec>(); }

EXRFormatCodec::EXRFormatCodec() : FileCodec(facts) {}

// Accepts only a file object that this codec's own reader class made, and returns null for any
// other.
std::unique_ptr<ReadImageFileInterface> EXRFormatCodec::reopenRead(const ReadImageFileInterface& other,
                                                                   ReadArgument* argument) const {
    return dynamic_cast<const EXRReadFile*>(&other) ? FileCodec::reopenRead(other, argument) : nullptr;
}

// Parses into a temporary that is then dropped, so reading the file afterwards opens it anew.
FileTest EXRFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return ExrFile().open(file);
}

} // namespace Pictor
