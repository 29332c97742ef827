// A picture of any format is recognised, described, held in tiles, and saved as a PNG with its placement.
#include "CoordinateSystemTexts.h"
#include "Host.h"
#include "PictureFacts.h"

#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"
#include "Platform/Files/Paths.h"

#include <cctype>
#include <cstdio>
#include <cstring>
#include <unistd.h>

using namespace Pictor;
namespace fs = std::filesystem;

namespace {

// Also takes a name that is not UTF-8.
FileSpecifier specifier(const fs::path& path) {
    return FileSpecifier(StringBuffer(platform::fromNative(fs::absolute(path)).GetString()));
}

RowProviderPtr allRows(const Image& picture) { return picture.rep()->read(picture.rep()->size(), {0, 0}); }

// Writes beside the old file and renames: a full disk leaves the old file as it was. The format keeps what it
// can of the properties.
bool save(RowProviderPtr rows, FormatCodecPropertySetIterator& properties, const FileSpecifier& file,
          CodecKind kind) {
    const FileSpecifier fresh = companionPath(file, u"new");
    FileWriteDescriptor writer(codecByKind(kind));
    writer.setFileSpecifier(fresh);
    writer.setFinalFileSpecifier(file);
    writer.createImageFrame(*rows->dataModel(), rows->size());
    for (properties.start(); !properties.isDone(); properties.next())
        writer.setProperty(*properties.current());
    return check(writer.writeRows(std::move(rows)) > 0, "the format cannot hold this picture") &&
           check(std::rename(nativePathOf(fresh).c_str(), nativePathOf(file).c_str()) == 0,
                 "cannot rename the picture");
}

bool hasAlpha(const DataModel& model) { return model.kind() == ModelKind::Rgb && model.bitsUsed() == 32; }

// Whether both look the same in red, green, blue and, if the first has it, opacity.
bool areEqual(RowProviderPtr a, RowProviderPtr b) {
    if (a->size() != b->size()) return false;
    const std::uint32_t compared = hasAlpha(*a->dataModel()) ? 0xFFFFFFFF : 0x00FFFFFF;
    if (compared != 0xFFFFFFFF) {
        insertConversion(a, RgbModel(24));
        insertConversion(b, RgbModel(24));
    } else if (!hasAlpha(*b->dataModel())) {
        return false;
    }
    DataBuffer rowOfA(int(a->rowBytes()));
    DataBuffer rowOfB(int(b->rowBytes()));
    while (a->rowsLeft() > 0) {
        a->nextRow(rowOfA);
        b->nextRow(rowOfB);
        const std::uint32_t* const pixels = rowOfA.as<std::uint32_t>();
        if (!std::equal(pixels, pixels + a->size().width, rowOfB.as<std::uint32_t>(),
                        [=](std::uint32_t x, std::uint32_t y) { return ((x ^ y) & compared) == 0; }))
            return false;
    }
    return true;
}

ImagePixel color(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    ImagePixel pixel;
    pixel.set(PixelType::Rgba, std::uint32_t(0xFF000000u | blue << 16 | green << 8 | red));
    return pixel;
}

// Blue stripes and a green square pasted on red, saved as a bitmap with a world file.
fs::path makePicture() {
    Image picture({320, 200}, RgbModel(24), color(200, 30, 30));
    const Image stripe({20, 200}, RgbModel(24), color(30, 30, 200));
    const Image square({80, 80}, RgbModel(24), color(30, 160, 60));
    for (int x = 0; x < 320; x += 40) picture.paste(allRows(stripe), {x, 0}, /*transparent=*/false);
    picture.paste(allRows(square), {120, 60}, /*transparent=*/false);

    FormatCodecCorrelation placement;
    placement.setOrigin({500000, 4200000, 0});
    placement.setSecondVector({0.25, 0.25});
    FormatCodecPropertySetIterator properties;
    properties.add(placement);
    const fs::path path = hostFile("picture.bmp");
    save(allRows(picture), properties, specifier(path), CodecKind::Bmp);
    return path;
}

bool hasExtensionOf(const ImageFormatCodec& codec, const fs::path& path) {
    std::string extension = path.extension();
    for (char& letter : extension) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return codec.matchesExtension(extension.c_str());
}

// Goes further than `testFile`, for which some codecs look only at a header: opens the file and asks for
// rows.
FileTest testPicture(const fs::path& path, ImageFormatCodec*& codec) {
    const FileTest test = FileReadDescriptor::testFile(specifier(path), &codec);
    if (test == FileOfOtherFormat) return test;
    // A format without a signature takes almost any file for an unreadable one of its own.
    if (test != FileReadable)
        return codec->hasWeakSignature() && !hasExtensionOf(*codec, path) ? FileOfOtherFormat : test;
    try {
        const FileReadDescriptor file(specifier(path), codec);
        return file.createRowProvider() ? FileReadable : FileEncodingUnsupported;
    } catch (FileDescriptorException* exception) {
        const OwnedPictorException owned(exception);
        return FileTruncated;
    }
}

// Empty when the file can be read.
std::string obstacleTo(const fs::path& path) {
    if (access(path.c_str(), R_OK) != 0) return std::strerror(errno);
    if (fs::is_directory(path)) return "it is a folder; name a file in it";
    if (!fs::is_regular_file(path)) return "it is not a regular file";
    ImageFormatCodec* codec;
    const FileTest test = testPicture(path, codec);
    const std::string format = formatName(codec);
    if (test == FileTruncated) return "it is " + format + ", but damaged or cut off";
    if (test == FileEncodingUnsupported) return "it is " + format + ", in an encoding that cannot be read";
    return test == FileReadable ? "" : "it is damaged, or no picture of a known format";
}

// What is still true of the picture when its pixels have been converted.
FormatCodecPropertySetIterator lastingProperties(const FileReadDescriptor& file) {
    FormatCodecPropertySetIterator list;
    for (const int id : {PropertyId::Correlation, PropertyId::Density}) list.add(file.property(id).get());
    return list;
}

void copyPicture(const fs::path& path) {
    const std::string obstacle = obstacleTo(path);
    if (!check(obstacle.empty(), (path.string() + ": " + obstacle).c_str())) return;
    const FileReadDescriptor file(specifier(path));
    describePicture(file, path.c_str());

    const Image picture(file);
    const ValueRange range = rangeOf(file, allRows(picture));
    if (file.hasMetDamage()) std::puts("  it is damaged: some of its pixels are missing");
    if (!range.isEmpty()) std::printf("  values from %.9g to %.9g\n", range.lowest, range.highest);
    if (range.noData)
        std::printf("  %.9g means no data%s\n", *range.noData, range.isEmpty() ? "; there is none" : "");

    RowProviderPtr rows = visible(allRows(picture), range);
    const bool isConverted = rows->dataModel()->kind() != file.dataModel()->kind();
    FormatCodecPropertySetIterator properties = isConverted ? lastingProperties(file) : *file.properties();
    // A PNG file keeps opacities only when it is told of them; some formats have them without saying so.
    if (hasAlpha(*rows->dataModel())) properties.add(FormatCodecTransparency(TransparencyKind::AlphaChannel));
    const FileSpecifier copy = specifier(hostFile((path.stem().string() + ".copy.png").c_str()));
    if (!save(std::move(rows), properties, copy, CodecKind::Png)) return;

    const FileReadDescriptor copiedFile(copy);
    describePicture(copiedFile, nativePathOf(copy).c_str());
    if (check(areEqual(visible(allRows(picture), range), copiedFile.createRowProvider()), "the copy differs"))
        std::puts(isConverted ? "  it shows what could be read, in 8 bits"
                              : "  it equals what could be read");
}

} // namespace

void showPictures(const std::string& path) {
    CoordinateSystemTexts texts;
    registerCodecsWith(*initializeSession(specifier(hostFile("pages")), 0));
    try {
        copyPicture(path.empty() ? makePicture() : fs::path(path));
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        check(false, (path + " cannot be read or copied: " + exception->message().utf8()).c_str());
    }
    destroySession();
}
