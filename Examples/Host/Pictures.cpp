// A picture is recognised, held in tiles, changed, and saved in another format.
#include "Host.h"

#include "Pictor/Codecs/CodecInterfaces.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/CommonProperties.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"

#include <cstdio>
#include <filesystem>

using namespace Pictor;
namespace fs = std::filesystem;

namespace {

constexpr const char* formatNames[codecKindCount] = {"JPEG", "PNG", "TIFF", "BMP"};

FileSpecifier specifier(const fs::path& path) { return FileSpecifier(StringBuffer(path.u16string())); }

CodecKind kindOf(const ImageFormatCodec* codec) {
    int kind = 0;
    while (kind < codecKindCount && codecByKind(CodecKind(kind)) != codec) ++kind;
    return CodecKind(kind);
}

RowProviderPtr allRows(const Image& picture) { return picture.rep()->read(picture.rep()->size(), {0, 0}); }

// Writes beside the old file and renames: a full disk leaves the old file as it was.
void save(const Image& picture, const fs::path& path, CodecKind kind) {
    RowProviderPtr rows = allRows(picture);
    if (!FileWriteDescriptor::canWrite(codecByKind(kind), *rows->dataModel(), rows->size()))
        insertConversion(rows, RgbModel(24));

    fs::path fresh = path;
    fresh += ".new";
    fs::remove(fresh);
    FileWriteDescriptor writer(codecByKind(kind));
    writer.setFileSpecifier(specifier(fresh));
    writer.createImageFrame(*rows->dataModel(), rows->size());
    if (const FileReadDescriptor* const source = picture.rep()->sourceDescriptor())
        for (const auto properties = source->properties(); !properties->isDone(); properties->next())
            writer.setProperty(*properties->current()); // the format keeps what it can
    if (writer.writeRows(std::move(rows)) < 1)
        throw new FileIOException("The format cannot hold this picture", FileIOFailure::WriteFailed);
    writer.close();
    fs::rename(fresh, path);
}

void describe(const FileReadDescriptor& file, const fs::path& path) {
    const Size2i size = file.size();
    std::printf("%s is %s, %d x %d pixels of %d bits\n", path.c_str(), formatNames[int(kindOf(file.codec()))],
                size.width, size.height, file.dataModel()->bitsPerPixel());
    const auto properties = file.properties();
    for (; !properties->isDone(); properties->next()) {
        const FormatCodecPropertyInterface* const property = properties->current();
        StringBuffer text;
        if (const auto* const density = dynamic_cast<const FormatCodecDensity*>(property)) {
            double x, y;
            DensityUnits units;
            density->getDensity(x, y);
            density->getUnits(units);
            std::printf("  %g x %g pixels %s\n", x, y,
                        units == DensityUnits::PerCentimetre ? "a centimetre"
                        : units == DensityUnits::PerInch     ? "an inch"
                                                             : "");
        } else if (const auto* const note = dynamic_cast<const FormatCodecStringProperty*>(property)) {
            note->getValue(text);
            std::printf("  \"%s\"\n", text.utf8().c_str());
        } else if (property->propertyId() == PropertyId::Transparency) {
            std::puts("  parts of it are transparent");
        }
    }
}

// Pixels that differ, both seen as red, green and blue.
int differences(const Image& a, const Image& b) {
    RowProviderPtr rowsOfA = allRows(a), rowsOfB = allRows(b);
    insertConversion(rowsOfA, RgbModel(24));
    insertConversion(rowsOfB, RgbModel(24));
    DataBuffer rowOfA(int(rowsOfA->rowBytes())), rowOfB(int(rowsOfB->rowBytes()));
    int count = 0;
    while (rowsOfA->rowsLeft() > 0) {
        rowsOfA->nextRow(rowOfA);
        rowsOfB->nextRow(rowOfB);
        for (int x = 0; x < rowsOfA->size().width; ++x)
            count += (rowOfA.as<std::uint32_t>()[x] ^ rowOfB.as<std::uint32_t>()[x]) << 8 != 0;
    }
    return count;
}

ImagePixel color(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    ImagePixel pixel;
    pixel.set(PixelType::Rgba, std::uint32_t(0xFF000000u | blue << 16 | green << 8 | red));
    return pixel;
}

// Blue stripes and a green square pasted on red.
fs::path makePicture() {
    Image picture({320, 200}, RgbModel(24), color(200, 30, 30));
    const Image stripe({20, 200}, RgbModel(24), color(30, 30, 200)),
        square({80, 80}, RgbModel(24), color(30, 160, 60));
    for (int x = 0; x < 320; x += 40) picture.paste(allRows(stripe), {x, 0}, false);
    picture.paste(allRows(square), {120, 60}, false);
    const fs::path path = hostFile("picture.png");
    save(picture, path, CodecKind::Png);
    return path;
}

void copyPicture(const fs::path& path) {
    ImageFormatCodec* codec;
    if (const int test = FileReadDescriptor::testFile(specifier(path), &codec)) {
        std::printf("%s %s\n", path.c_str(),
                    test == FileTruncated             ? "is damaged"
                    : test == FileEncodingUnsupported ? "is encoded in a way that cannot be read"
                                                      : "is no picture of a known format");
        return;
    }
    const FileReadDescriptor file(specifier(path));
    describe(file, path);
    const Image picture(file);

    const bool wasPng = kindOf(file.codec()) == CodecKind::Png;
    const fs::path copy = hostFile((path.stem().string() + (wasPng ? ".copy.bmp" : ".copy.png")).c_str());
    save(picture, copy, wasPng ? CodecKind::Bmp : CodecKind::Png);

    const FileReadDescriptor copiedFile(specifier(copy));
    describe(copiedFile, copy);
    const int changed = differences(picture, Image(copiedFile));
    if (changed == 0)
        std::puts("  equal pixel for pixel");
    else
        std::printf("  %d pixels differ: the format holds less than the picture\n", changed);
}

} // namespace

void showPictures(const std::string& path) {
    registerCodecsWith(*initializeSession(specifier(hostFile("pages")), 0));
    try {
        copyPicture(path.empty() ? makePicture() : fs::path(path));
    } catch (PICTORException* failure) {
        std::printf("%s: %s\n", path.c_str(), failure->message().utf8().c_str());
        const OwnedPictorException owned(failure);
    }
    destroySession();
}
