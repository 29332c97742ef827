// A running application with its imaging library, and pictures of known pixels.
#pragma once

#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Platform/Graphics/Tests/TestBitmaps.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <optional>

// Written as alpha, red, green, blue from the highest byte down; all six are opaque.
inline constexpr std::uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;
inline constexpr std::uint32_t white = 0xFFFFFFFF, black = 0xFF000000, orange = 0xFFFF8000;
// Three wide and two high without a repeated colour, so mirrored, turned or channel-swapped
// results differ.
inline const Pixels sixColors = {{red, green, blue}, {white, black, orange}};

inline CRect wholeOf(const ARasterImage& image) { return {0, 0, image.getWidth(), image.getHeight()}; }

// Reads the picture as it would be shown, unlike pixelsOf, which looks at the image's own bitmap.
inline Pixels rendered(ARasterImage& image) {
    const CBitmap bitmap(image.getHBITMAP(/*transparency=*/true));
    return pixelsOf(bitmap.GetSafeHandle());
}

// An image that has only a bitmap.
inline Owner<ARasterImage> bitmapImage(const Pixels& pixels,
                                       ImageBitsPerPixel bits = ImageBitsPerPixel::Bits32) {
    // The width is taken from the first row, so there must be at least one row.
    auto image = makeOwner<ARasterImage>(int(pixels[0].size()), int(pixels.size()), bits, /*compress=*/false);
    setPixels(image->getCBitmap()->GetSafeHandle(), pixels);
    return image;
}

// A missing image gives no pixels, so a failed operation ends in a mismatch rather than a null
// access.
inline Pixels pixelsOf(const Owner<ARasterImage>& image) {
    return image ? pixelsOf(image->getCBitmap()->GetSafeHandle()) : Pixels();
}

class RasterTest : public testing::Test {
protected:
    // The recorder is created after the managers and before the library starts, since takeWarnings
    // reads it. Warnings from the start are dropped so that a test begins with an empty list.
    RasterTest() {
        ManageThreadPool::singleton().onApplicationOpen();
        manageManagers().initAll();
        m_reports.emplace();
        ARasterImage::initializePictor();
        takeWarnings();
    }
    // Images local to a test are gone by now, so a remaining GDI object is a leak.
    ~RasterTest() override {
        EXPECT_EQ(takeWarnings(), std::vector<AString>());
        EXPECT_EQ(platform::liveGdiObjectCount(), 0);
        ARasterImage::destroyPictor();
        manageManagers().exitAll();
    }

    static AString pathOf(const TCHAR* name) { return inTestFolder(name).GetString(); }
    // Writes to the same name each time, so a second call in a test replaces the first picture.
    static AString pngOf(const Pictor::DataModel& model, int width, Pictor::Rows rows) {
        const AString path = pathOf(u"picture.png");
        EXPECT_TRUE(Raster::writeImageFile(
            std::make_unique<Pictor::RowsInMemory>(model, width, std::move(rows)), path, {}));
        return path;
    }

    // A warning that no test takes fails the test.
    std::vector<AString> takeWarnings() { return std::exchange(m_reports->warnings, {}); }
    // The argument is evaluated before the body runs, so its warning is already recorded. Exactly
    // one is accepted; an earlier one not yet taken also fails the check.
    void expectRefusal(bool result, const char* warning) {
        EXPECT_FALSE(result) << warning;
        EXPECT_EQ(takeWarnings(), std::vector{AString(warning)});
    }

private:
    // Optional, because a plain member would be built before the constructor's body has started
    // the managers.
    std::optional<ReportRecorder> m_reports;
};
