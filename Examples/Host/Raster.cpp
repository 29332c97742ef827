// A picture is opened as the application's raster image and drawn reduced, enlarged and turned into one
// bitmap, which is saved as a PNG. Set HOST_PICTURE to a file to see that one.
#include "Host.h"

#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/DisplayPipe.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/ImageViewTransform.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Platform/Files/Paths.h"

#include <cstdio>
#include <cstdlib>

namespace {

constexpr int side = 300; // of each of the three panels
constexpr COLORREF paper = RGB(225, 225, 215), wall = RGB(200, 60, 40), window = RGB(250, 240, 170),
                   door = RGB(30, 60, 200);

AString pathOf(const std::filesystem::path& path) {
    return platform::fromNative(std::filesystem::absolute(path)).GetString();
}

// A wall with rows of windows, and a door in its bottom left corner.
AString makePicture() {
    ARasterImage picture(1200, 800, ImageBitsPerPixel::Bits32, /*compress=*/false);
    picture.clean({0, 0, 1200, 800}, /*setAlpha=*/true, wall);
    for (int y = 40; y < 600; y += 100)
        for (int x = 40; x < 1200; x += 100) picture.clean({x, y, x + 50, y + 60}, /*setAlpha=*/true, window);
    picture.clean({40, 640, 160, 800}, /*setAlpha=*/true, door);
    const AString path = pathOf(hostFile("facade.png"));
    check(picture.save(path, ImageFileFormat::Png, ImageFileQuality::Default), "the facade is saved");
    return path;
}

// The raster image draws only upright; any other view comes from the imaging library.
void drawTurned(const ARasterImage& picture, CDC& dc, int left, double angle) {
    using namespace Pictor;
    const Size2i size{picture.getWidth(), picture.getHeight()};
    ImagePixel background;
    background.set(PixelType::Rgba, 0xFF000000 | paper); // opaque
    Image onPaper(size, RgbModel(), background);         // a view shows the clear color around the picture
    onPaper.paste(picture.getImage()->rep()->read(size, {0, 0}), {0, 0}, /*transparent=*/true);

    const double zoom = 0.7 * side / std::max(size.width, size.height);
    Vector2d xAxis(size.width * zoom, 0), yAxis(0, size.height * zoom);
    xAxis.rotate(angle);
    yAxis.rotate(angle);
    ImageViewTransform view(onPaper, {side, side});
    view.setView(Point2d(side / 2, side / 2) + (xAxis + yAxis) * -0.5, xAxis, yAxis);
    RowProviderPtr rows = view.createRowProvider(ResampleKernel::Mitchell);
    if (!check(rows != nullptr, "the turned picture is visible")) return;

    ARasterImage panel(side, side, ImageBitsPerPixel::Bits32, /*compress=*/false);
    Image pixels(panel.getBitmapBuffer(), 4 * side * side, 4 * side, {side, side}, RgbModel());
    pixels.drawFrom(
        std::make_unique<DisplayPipe>(std::move(rows), ModelKind::Rgb, /*sawTransparent=*/nullptr), {0, 0},
        /*transparent=*/false);
    CDC memory;
    memory.CreateCompatibleDC(&dc);
    panel.bitBlit(&dc, left, 0, side, side, &memory, 0, 0, SRCCOPY);
}

void drawSheet(const char* chosenFile) {
    ARasterImage picture(chosenFile ? pathOf(chosenFile) : makePicture(), ImageFileFormat::None);
    if (!check(picture.getValid(), "the picture opens")) return;
    const int width = picture.getWidth(), height = picture.getHeight();
    picture.initLODLoader(nullptr, /*parallel=*/false);
    std::printf(
        "The picture has %d x %d pixels and %d levels of detail; a model would store %d bytes of it\n", width,
        height, picture.getNumOfLods(), picture.getCompressedRawData().size());

    ARasterImage sheet(3 * side, side, ImageBitsPerPixel::Bits32, /*compress=*/false);
    platform::BitmapDC dc(sheet.getCBitmap()->GetSafeHandle());
    dc.FillSolidRect({0, 0, 3 * side, side}, paper);
    const int longer = std::max(width, height), part = std::max(std::min(width, height) / 4, 1);
    const CRect whole(10, 10, 10 + (side - 20) * width / longer, 10 + (side - 20) * height / longer);
    check(picture.draw(&dc, whole, {0, 0, width, height}, /*opaqueRuns=*/false),
          "the whole picture is drawn");
    const CRect middle((width - part) / 2, (height - part) / 2, (width + part) / 2, (height + part) / 2);
    check(picture.draw(&dc, {side + 10, 10, 2 * side - 10, side - 10}, middle, /*opaqueRuns=*/false),
          "its middle is drawn");
    drawTurned(picture, dc, 2 * side, 0.5);
    if (!chosenFile) {
        check(GetPixel(dc.m_hDC, side + 100, 100) == window, "the enlarged middle shows a window");
        check(GetPixel(dc.m_hDC, 2 * side, 0) == paper, "the turned picture lies on the sheet");
    }

    const std::filesystem::path path = hostFile("sheet.png");
    if (check(sheet.save(pathOf(path), ImageFileFormat::Png, ImageFileQuality::Default),
              "the sheet is saved"))
        std::printf("It is drawn whole, enlarged and turned in %s\n", path.c_str());
}

} // namespace

void showRaster() {
    ARasterImage::initializePictor();
    drawSheet(std::getenv("HOST_PICTURE"));
    ARasterImage::destroyPictor();
}
