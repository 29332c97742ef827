/*
 * Writes rows as an image file or as bytes in memory, and supplies helpers for paths, formats and
 * channel order. Both ways of writing meet in `writeImage`, which takes a callback that opens the
 * target. It fits the rows to the codec, opens the target, creates the frame, sets its properties
 * and pulls the rows last. `succeeds` wraps this work and turns the exceptions it knows into
 * false.
 */
#include "Bedrock/Raster/ImageFiles.h"

#include "Bedrock/Storage/Files/FileUtil.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Framework/PromoteDataModel.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/TiffCompressionChoice.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/FileTest.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/Graphics/CImage.h"

#include <climits>

using namespace Pictor;

namespace Raster {

namespace {

constexpr int tiffOneStrip = 0;
constexpr int tiffStrips = 2;

// Sets the property if the frame offers it and `change` returns true.
template <class Property, class Change> void adjust(FileWriteDescriptor& file, int id, Change change) {
    // `change` edits the object held by `offered`, and the edit reaches the file only through
    // `setProperty`. A property that is absent or of another type gives null in the cast and is
    // skipped silently.
    const auto offered = file.property(id);
    auto* const property = dynamic_cast<Property*>(offered.get());
    if (property && change(*property)) file.setProperty(*property);
}

void setFlaggedProperties(FileWriteDescriptor& file) {
    const auto list = file.properties();
    if (!list) return;
    // Density is left out because `setProperties` sets it only for a given resolution.
    for (list->start(); !list->isDone(); list->next())
        if (list->current()->flagA() && list->current()->propertyId() != PropertyId::Density)
            file.setProperty(*list->current());
}

void setTiffLayout(FileWriteDescriptor& file, const DataModel& model, bool compresses) {
    adjust<FormatCodecDataOrganization>(file, PropertyId::DataOrganization, [](auto& layout) {
        // One strip is tried only if the codec refuses several.
        return layout.setOrganization(tiffStrips) || layout.setOrganization(tiffOneStrip);
    });
    if (!compresses) return;
    const auto wanted =
        model.kind() == ModelKind::Bitonal ? TiffCompressionCode::Group4 : TiffCompressionCode::Lzw;
    adjust<FormatCodecExclusivePropertySetInterface>(file, PropertyId::Compression, [wanted](auto& choices) {
        for (int i = 0; i < choices.count(); ++i) {
            const auto* const choice = dynamic_cast<const TiffCompressionChoice*>(choices.member(i));
            // Members that are not TIFF choices give null in the cast and are passed over.
            if (!choice || choice->compressionCode() != wanted) continue;
            choices.setSelection(i);
            return true;
        }
        // Without a matching choice `adjust` sets nothing, and the compression stays as it was.
        return false;
    });
}

void setProperties(FileWriteDescriptor& file, const DataModel& model, const WriteOptions& options) {
    // Comes first, so that the settings below can replace a flagged value of the same property.
    setFlaggedProperties(file);
    if (model.bitsUsed() == 32)
        adjust<FormatCodecPropertyInterface>(file, PropertyId::Transparency, [](auto&) { return true; });
    if (options.format == ImageFileFormat::Tiff) setTiffLayout(file, model, options.compressesTiff);
    if (options.format == ImageFileFormat::Jpeg && options.jpegQuality)
        adjust<FormatCodecIntProperty>(file, PropertyId::Compression,
                                       [&](auto& quality) { return quality.setValue(*options.jpegQuality); });
    // If either resolution is zero or negative, neither is written.
    if (options.dpiX > 1e-9 && options.dpiY > 1e-9)
        adjust<FormatCodecDensity>(file, PropertyId::Density, [&](auto& density) {
            if (density.setUnits(DensityUnits::PerInch))
                return density.setDensity(options.dpiX, options.dpiY);
            // For codecs that refuse inches: 300 per inch becomes 300 / 2.54, about 118.11 per
            // centimetre.
            return density.setUnits(DensityUnits::PerCentimetre) &&
                   density.setDensity(options.dpiX / 2.54, options.dpiY / 2.54);
        });
}

// `openTarget` gives the descriptor its file or stream.
bool writeImage(RowProviderPtr rows, const WriteOptions& options,
                const std::function<bool(FileWriteDescriptor&)>& openTarget) {
    // A format without a codec kind falls back to PNG.
    const ImageFormatCodec* const codec = codecByKind(codecKindOf(options.format).value_or(CodecKind::Png));
    // Captures `rows` by reference, so each call judges the rows as converted so far. They must
    // not be null, which both callers check.
    const auto canWrite = [&] {
        return FileWriteDescriptor::canWrite(codec, *rows->dataModel(), rows->size());
    };
    rows = withRedFirst(std::move(rows));
    // Bitonal rows that the codec refuses get a second chance as gray ones.
    if (!canWrite() && rows->dataModel()->kind() == ModelKind::Bitonal)
        rows = std::make_unique<PictorFilters::PromoteDataModel>(std::move(rows), RgbGrayModel());
    // Leaves before `openTarget`, so a refused picture never opens a target.
    if (!canWrite()) return false;

    FileWriteDescriptor file(codec);
    if (!openTarget(file)) return false;
    // The frame has to exist before its properties are asked for, and they have to be set before
    // the first row is written.
    file.createImageFrame(*rows->dataModel(), rows->size());
    setProperties(file, *rows->dataModel(), options);
    return file.isFrameValid() && file.writeRows(std::move(rows)) > 0;
}

} // namespace

// The library and MFC throw pointers that the catcher must release, hence the owning objects.
// Exception types not listed here still reach the caller.
bool succeeds(const std::function<bool()>& work) {
    try {
        return work();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    } catch (CFileException* exception) {
        const OwnedException owned(exception);
    } catch (CMemoryException* exception) {
        const OwnedException owned(exception);
    } catch (const std::exception&) {}
    return false;
}

FileSpecifier specifierOf(const AString& path) { return FileSpecifier(StringBuffer(path.astr())); }

ImageFileFormat formatFromFileName(const AString& path) {
    // An empty optional equals none of the encodings, so an unknown name ends as PNG.
    const std::optional<platform::ImageEncoding> encoding = platform::encodingOfFileName(path.astr());
    if (encoding == platform::ImageEncoding::Jpeg) return ImageFileFormat::Jpeg;
    if (encoding == platform::ImageEncoding::Gif) return ImageFileFormat::Gif;
    return encoding == platform::ImageEncoding::Tiff ? ImageFileFormat::Tiff : ImageFileFormat::Png;
}

std::optional<CodecKind> codecKindOf(ImageFileFormat format) {
    switch (format) {
    case ImageFileFormat::Bmp:
        return CodecKind::Bmp;
    case ImageFileFormat::Jpeg:
        return CodecKind::Jfif;
    case ImageFileFormat::Png:
        return CodecKind::Png;
    case ImageFileFormat::Gif:
        return CodecKind::Gif;
    case ImageFileFormat::Tiff:
        return CodecKind::Tiff;
    case ImageFileFormat::Targa:
        return CodecKind::Targa;
    default:
        return std::nullopt;
    }
}

// Writes the bytes to a temporary file and tests whether it is readable by the same codec as the
// file at `path`. The result of the first test is ignored, since only its codec matters. An
// exception while writing the copy also gives false.
bool opensAlone(const Arr<char>& bytes, const AString& path) {
    return succeeds([&] {
        const TemporaryFile copy;
        copy.write(bytes);
        ImageFormatCodec *original = nullptr, *ofCopy = nullptr;
        FileReadDescriptor::testFile(specifierOf(path), &original);
        return FileReadDescriptor::testFile(specifierOf(copy.path()), &ofCopy) == FileReadable &&
               ofCopy == original;
    });
}

RowProviderPtr withRedFirst(RowProviderPtr rows) {
    const DataModel& model = *rows->dataModel();
    // Rows outside the RGB kinds, such as bitonal ones, pass unchanged. Other RGB kinds are
    // converted to plain RGB, and only plain RGB with blue first needs the exchange below.
    if (!isRgbModelKind(model.kind())) return rows;
    if (model.kind() != ModelKind::Rgb) return withModel(std::move(rows), RgbModel());
    if (model.channelOrder() != ChannelOrder::BlueFirst) return rows;
    // The library's own conversion would only give these bytes another label.
    const RgbModel redFirst(int(model.bitsUsed()));
    return convertRows(
        std::move(rows), redFirst, {PixelType::RgbaSwapped},
        eachPixel<std::uint32_t, std::uint32_t>([](std::uint32_t pixel) { return exchangeOuter(pixel); }));
}

bool writeImageFile(RowProviderPtr rows, const AString& path, const WriteOptions& options) {
    platform::FileReplacement replacement(platform::toNative(path.astr()));
    const auto openDraft = [&](FileWriteDescriptor& file) {
        // The codec learns the final path but writes to the separate file.
        file.setFinalFileSpecifier(specifierOf(path));
        return file.setFileSpecifier(specifierOf(platform::fromNative(replacement.separateFile())));
    };
    // The order matters: `commit` is reached only after `writeImage` has succeeded, and by then
    // the write descriptor, local to that function, is destroyed.
    return rows && replacement.descriptor() >= 0 &&
           succeeds([&] { return writeImage(std::move(rows), options, openDraft); }) && replacement.commit();
}

Arr<char> encodeImage(RowProviderPtr rows, const WriteOptions& options) {
    // Declared outside the callback because the descriptor gets only its address and must not
    // outlive it.
    MemoryStream stream;
    const auto openStream = [&](FileWriteDescriptor& file) {
        file.setOutputStream(&stream);
        return true;
    };
    Arr<char> bytes;
    succeeds([&] {
        // `Arr` counts in int, so a larger stream is refused before the cast below could overflow.
        if (!rows || !writeImage(std::move(rows), options, openStream) || stream.bytes.size() > INT_MAX)
            return false;
        bytes.append(reinterpret_cast<const char*>(stream.bytes.data()), int(stream.bytes.size()));
        return true;
    });
    // Still empty if the work returned false, which is how the caller learns of a failure.
    return bytes;
}

TemporaryFile::TemporaryFile() : m_path(FileUtil::getUniqueTempFileName()) {}

// Runs also when `write` has thrown, as the object is complete by then.
TemporaryFile::~TemporaryFile() { DeleteFileW(m_path.astr()); }

void TemporaryFile::write(const Arr<char>& bytes) const {
    CFile file(m_path.astr(), CFile::modeCreate | CFile::modeNew | CFile::modeWrite);
    platform::makePrivate(m_path.astr());
    file.Write(bytes.data(), UINT(bytes.size()));
    // Closed explicitly so that a failing close throws, and the file is complete before
    // `opensAlone` tests it.
    file.Close();
}

} // namespace Raster
