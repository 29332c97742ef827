// ECW, read through the decoder that an application has installed in the wavelet kit. Without one, no file is
// recognised.
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Wavelet/WaveletFrame.h"

namespace Pictor {

namespace {

// The smallest codec description that still names the file in the dialogs: one extension, reading
// only.
constexpr int placementText = 2104;
constexpr int extensionTexts[] = {2102};
constexpr const char* extensions[] = {"ecw"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,EcwFormatCodec,PICTORRELEASE",
    .features = bitSet({1}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 2100,
    .descriptionText = 2101,
    .creditsText = 2103,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
    .canCreateFiles = false,
};

// Returns null also for a size that no image can have.
std::unique_ptr<WaveletView> openViewOn(const ReadSource& source) {
    std::unique_ptr<WaveletView> view = WaveletKit::openEcwView(nativePathOf(source.file()));
    if (view && imageBytes(view->size().width, view->size().height, 1) == 0) return nullptr;
    return view;
}

// Built once from a view's placement and then independent of it. The frame keeps it after the view
// is gone.
class EcwCorrelation : public ClonedProperty<EcwCorrelation, FormatCodecCorrelation> {
public:
    EcwCorrelation(const WaveletPlacement& placement, int height) {
        giveName(*this, {.name = placementText, .usage = PropertyUsage::Choice});
        placement.copyGeometryTo(*this, height);
        // For degrees the assignment is skipped, so m_units keeps the value that it had before.
        if (placement.units != CellSizeUnits::Degrees) m_units = groundUnitsOf(placement.units);
        // An empty name becomes "Unknown", so an empty datum with the projection "GEODETIC" gives
        // "Unknown GEODETIC".
        const auto shown = [](const std::string& text) { return text.empty() ? "Unknown" : text; };
        setCoordinateSystemName(
            AsciiStringBuffer((shown(placement.datum) + " " + shown(placement.projection)).c_str()));
        // Comes last, once geometry, units and name are all set.
        validate();
    }
};

class EcwReadFileFrame : public WaveletFrame {
public:
    // The view may be null, and is not kept.
    EcwReadFileFrame(const ReadSource& source, const WaveletView* view)
        : WaveletFrame(source, view, FourthBand::Alpha) {
        // Without a view the frame has no correlation, and addProperties lists nothing.
        if (!view) return;
        m_correlation.emplace(view->placement(), view->size().height);
        m_file = source.open();
    }

    using WaveletFrame::property;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer&) const override {
        return nullptr;
    }

private:
    // Opens another view from the source, since the one that the constructor was given is gone by
    // then.
    std::unique_ptr<WaveletView> openView() const override { return openViewOn(m_source); }
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        if (m_correlation) list.add(validCorrelation(&*m_correlation));
    }

    std::optional<EcwCorrelation> m_correlation;
    BoundedReader m_file; // keeps the file in use between the views of the row iterators
};

class EcwReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;

    std::unique_ptr<ReadImageFileFrameInterface> frame(int) override {
        // The temporary view lives until the end of this statement, long enough for the
        // constructor to take its size and placement. It may be null if the file no longer opens.
        return std::make_unique<EcwReadFileFrame>(m_source, openViewOn(m_source).get());
    }
};

class EcwFormatCodec : public FileCodec<EcwReadFile> {
public:
    EcwFormatCodec() : FileCodec(facts) {}

private:
    // Leaves the reader aside, because the decoder opens the file by its path. No view means
    // another format, while a view with, say, 2 bands means an ECW file whose band count is not
    // supported.
    FileTest testContent(const BoundedReader&, const ReadSource& source) const override {
        const std::unique_ptr<WaveletView> view = openViewOn(source);
        if (!view) return FileOfOtherFormat;
        const int bands = view->bandCount();
        return bands == 1 || bands == 3 || bands == 4 ? FileReadable : FileEncodingUnsupported;
    }

    const WaveletKit m_kit;
};

} // namespace

std::unique_ptr<ImageFormatCodec> createEcwCodec() { return std::make_unique<EcwFormatCodec>(); }

} // namespace Pictor
