/*
 * Runs the ECW codec against a fake decoder, so that each expected sample can be worked out by
 * hand. A test writes a six-byte file, the codec passes its path to FakeView::open, and the view
 * takes its size and band count from those bytes. Each request that starts a view is also copied
 * to a global, where a test can compare it with the region it asked for. The fixture installs the
 * decoder before each test and removes it afterwards.
 */
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Tests/GeoImages.h"
#include "Pictor/Codecs/Wavelet/WaveletView.h"

namespace Pictor {
namespace {

using testing::ElementsAre;

// Global because the codec creates the views itself and a test never holds one. It keeps only the
// latest request.
WaveletRequest g_lastRequest;

// Decodes files of "ecw", then a byte each for width, height and band count. A sample is 10 * band + line.
class FakeView : public WaveletView {
public:
    static std::unique_ptr<WaveletView> open(const std::string& path) {
        auto view = std::make_unique<FakeView>();
        // Six bytes are the whole file: three of signature, then width, height and bands. A
        // shorter file is refused, which keeps the indexes 3 to 5 valid.
        view->m_file = BoundedReader(specifierOf(path)).readText(0, 6);
        if (view->m_file.size() < 6 || !view->m_file.starts_with("ecw")) return nullptr;
        return view;
    }

    Size2i size() const override { return {m_file[3], m_file[4]}; }
    int bandCount() const override { return m_file[5]; }
    // The vertical increment is negative, so the origin is the upper edge and lines run downwards
    // from 100.
    WaveletPlacement placement() const override {
        return {.units = CellSizeUnits::Feet,
                .cellIncrement = {2, -0.5},
                .origin = {7, 100},
                .datum = "",
                .projection = "GEODETIC"};
    }

private:
    CNCSError startView(const WaveletRequest& request) override {
        m_request = g_lastRequest = request;
        return CNCSError::Success;
    }
    CNCSError decodeLine(int y, std::span<const std::uint8_t*> bands) override {
        // The rows stay in the member because the caller gets only pointers to them. They are
        // valid until the next call.
        m_lines.clear();
        for (const int band : m_request.bands)
            m_lines.emplace_back(m_request.outputSize.width, 10 * band + y);
        std::ranges::transform(m_lines, bands.begin(), [](const Bytes& line) { return line.data(); });
        return CNCSError::Success;
    }

    std::string m_file;
    WaveletRequest m_request;
    Rows m_lines;
};

Bytes ecwOf(std::uint8_t bands) { return {'e', 'c', 'w', 100, 30, bands}; }

class EcwCodecTest : public CodecTest {
protected:
    EcwCodecTest() { WaveletKit::setEcwDecoder(FakeView::open); }
    // The decoder is shared by the whole process, so it must not stay behind for other tests.
    ~EcwCodecTest() override { WaveletKit::setEcwDecoder(nullptr); }

    const ImageFormatCodec& codec = *codecByKind(CodecKind::Ecw);
};

TEST_F(EcwCodecTest, RecognisesNothingWithoutADecoder) {
    const FileSpecifier file = fileOf("a.ecw", ecwOf(3));
    EXPECT_EQ(codec.testFile(file, nullptr), FileReadable);
    EXPECT_EQ(codec.testFile(fileOf("two.ecw", ecwOf(2)), nullptr), FileEncodingUnsupported);
    // The same file changes from readable to another format, which shows that the decoder is
    // looked up at each test.
    WaveletKit::setEcwDecoder(nullptr);
    EXPECT_EQ(codec.testFile(file, nullptr), FileOfOtherFormat);
    EXPECT_FALSE(readsAnImage(ecwOf(3), CodecKind::Ecw));
}

TEST_F(EcwCodecTest, DeliversOneThreeAndFourBands) {
    // Row 2 holds 10 * band + 2. Three bands gain an opaque alpha of 255, whereas with four the
    // last band is the alpha, here 32.
    for (const auto& [bands, pixel] :
         {std::pair<int, Bytes>(1, {2}), {3, {2, 12, 22, 255}}, {4, {2, 12, 22, 32}}}) {
        const FileReadDescriptor file(fileOf("a.ecw", ecwOf(std::uint8_t(bands))));
        EXPECT_EQ(file.dataModel()->bitsUsed(), 8u * unsigned(bands));
        EXPECT_EQ(rowsOf(file.regionRowProvider({1, 3}, {0, 0})).at(2), pixel);
    }
}

TEST_F(EcwCodecTest, AsksForTheRegionAtItsReducedSizeAndStaysInsideTheBuffer) {
    const auto file = codec.openRead(fileOf("a.ecw", ecwOf(3)));
    const auto frame = file->frame(0);
    const auto iterator = frame->createRowIterator();
    auto& rows = dynamic_cast<SubSamplingRowIteratorInterface&>(*iterator);
    // Regions are given as row, column with an inclusive end, but the window as left, top, right,
    // bottom. Hence (10, 20) to (19, 59) becomes (20, 10, 59, 19), which is 40 x 10 pixels.
    rows.setRegionStart(10, 20);
    rows.setRegionEnd(19, 59);
    rows.setSubSampledSize({20, 5});
    rows.begin();
    EXPECT_EQ(g_lastRequest.window, Rectangle2i(20, 10, 59, 19));
    EXPECT_EQ(g_lastRequest.outputSize, Size2i(20, 5));
    EXPECT_EQ(rows.rowBytes(), 60);

    // A row of 20 pixels with alpha takes 80 bytes, but the buffer admits to only 60. The bytes
    // after those must keep 0xEE.
    Bytes memory(80, 0xEE);
    StaticBuffer narrow(reinterpret_cast<std::byte*>(memory.data()), 60);
    rows.nextRow(); // passes a line over
    rows.copyRow(narrow);
    rows.copyRow(narrow); // does not advance
    EXPECT_THAT(Bytes(&memory[56], &memory[61]), ElementsAre(1, 11, 21, 255, 0xEE));
}

TEST_F(EcwCodecTest, PlacesTheLowerLeftCorner) {
    const FileReadDescriptor file(fileOf("a.ecw", ecwOf(1)));
    const FormatCodecCorrelation placement = placementOf(file).value();
    // The lower edge is 100 - 30 * 0.5 = 85, and the cell height comes out positive.
    EXPECT_THAT(numbersOf(placement), ElementsAre(7, 85, 2, 0.5, 0));
    StringBuffer name;
    GroundUnits units;
    placement.coordinateSystemName(name);
    placement.units(units);
    EXPECT_EQ(name.utf8(), "Unknown GEODETIC");
    EXPECT_EQ(units, GroundUnits::Foot);
}

TEST_F(EcwCodecTest, DamageDoesNoHarm) {
    // The fake's samples count the lines of a window, so only in a single row do regions equal the whole.
    expectNoHarmFromDamage(Bytes{'e', 'c', 'w', 100, 1, 3}, CodecKind::Ecw, {.rounds = 200});
}

} // namespace
} // namespace Pictor
