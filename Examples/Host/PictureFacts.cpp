/*
 * Prints the facts of an opened picture and turns samples too wide for a screen into 8-bit levels.
 * `Samples` reads rows of any model as doubles and serves both `rangeOf`, which finds the
 * extremes, and `Stretched`, which maps them to levels; both use `isData`, so a value left out of
 * the range is also left out of the stretching. A row provider is used up by reading, so the
 * caller gives `rangeOf` one and `visible` another over the same pixels, along with the range
 * found.
 */
#include "PictureFacts.h"

#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"

#include <cmath>
#include <cstdio>
#include <half.h>
#include <numbers>
#include <vector>

using namespace Pictor;

namespace {

// By CodecKind.
constexpr const char* formatNames[] = {
    "JPEG",      "PNG",     "TIFF",       "BMP",         "CALS",     "band-interleaved raster",
    "IG4",       "PICT",    "RLC",        "Targa",       "PCX",      "FLIC",
    "GIF",       "QB TIFF", "ASCII grid", "binary grid", "DDS",      "USGS DEM",
    "USGS DOQ",  "DTED",    "ECW",        "OpenEXR",     "FAST-L7A", "Radiance HDR",
    "JPEG 2000", "NITF",    "PSD",
};
// Catches a missing or surplus name, but not one in the wrong place: the order has to follow
// `CodecKind` by hand.
static_assert(std::size(formatNames) == codecKindCount);

// By ModelKind.
constexpr const char* modelNames[] = {
    "plain samples", "RGB",          "palette",        "gray",      "two colors",   "packed RGB",
    "packed RGB",    "integer RGB",  "half-float RGB", "float RGB", "integer gray", "half-float gray",
    "float gray",    "integer gray",
};

// The names begin with a space because the caller puts them straight after a number. Units without
// a name give an empty string, and the number stands alone.
const char* nameOf(GroundUnits units) {
    switch (units) {
    case GroundUnits::Centimetre:
        return " centimetres";
    case GroundUnits::Metre:
        return " metres";
    case GroundUnits::Inch:
        return " inches";
    case GroundUnits::Foot:
        return " feet";
    case GroundUnits::UsSurveyFoot:
        return " US survey feet";
    case GroundUnits::Radian:
        return " radians";
    case GroundUnits::ArcSecond:
        return " arc-seconds";
    case GroundUnits::Degree:
        return " degrees";
    default:
        return "";
    }
}

void describeCoordinateSystem(const FormatCodecCorrelation& placement) {
    StringBuffer name;
    placement.coordinateSystemName(name);
    // Zero stands for no code, and stays if the placement is not a geodetic one.
    std::uint32_t code = 0, verticalCode = 0;
    if (const auto* const geodetic = dynamic_cast<const FormatCodecGeoCorrelation*>(&placement)) {
        geodetic->coordinateSystemCode(code);
        geodetic->verticalSystemCode(verticalCode);
        if (name.isEmpty()) geodetic->coordinateSystemText(name);
    }
    std::printf("  coordinate system:");
    if (!name.isEmpty()) std::printf(" %s", name.utf8().c_str());
    if (code) std::printf(" EPSG %u", code);
    // A vertical code does not count as a name: with nothing but 5703 there, the line reads "not
    // named, heights in EPSG 5703".
    if (name.isEmpty() && !code) std::printf(" not named");
    if (verticalCode) std::printf(", heights in EPSG %u", verticalCode);
    std::puts("");
}

void describePlacement(const FormatCodecCorrelation& placement) {
    Point3d origin;
    double rotation;
    GroundUnits units;
    placement.origin(origin);
    placement.rotation(rotation);
    placement.units(units);
    std::printf("  lower-left corner at (%.12g, %.12g), pixels of %.10g x %.10g%s", origin.x, origin.y,
                placement.pixelSize().x, placement.pixelSize().y, nameOf(units));
    // The rotation is in radians: 1.5708 is printed as 90 degrees.
    if (rotation != 0) std::printf(", turned by %.6g degrees", rotation * 180 / std::numbers::pi);
    std::puts("");
    describeCoordinateSystem(placement);
}

void describeDensity(const FormatCodecDensity& density) {
    double x, y;
    DensityUnits units;
    density.getDensity(x, y);
    density.getUnits(units);
    if (units != DensityUnits::None)
        std::printf("  %g x %g pixels %s\n", x, y,
                    units == DensityUnits::PerInch ? "an inch" : "a centimetre");
}

// Asks for the value in one type after another and takes the first that the property can supply.
// Without such a property the cast gives null and the result is empty.
std::optional<double> noDataOf(const FileReadDescriptor& file) {
    const auto property = file.property(PropertyId::VoidData);
    const auto* const noData = dynamic_cast<const FormatCodecVoidDataProperty*>(property.get());
    if (!noData) return {};
    if (std::int16_t value; noData->getInt16(value)) return value;
    if (std::int32_t value; noData->getInt32(value)) return value;
    if (float value; noData->getFloat(value)) return value;
    if (double value; noData->getDouble(value))
        return file.dataModel()->kind() == ModelKind::Gray32f ? float(value) : value;
    return {};
}

// Whether pixels are numbers of their own type, rather than colors that are known by converting them to RGB.
bool hasWideSamples(const DataModel& model) {
    // Depends on the order of `ModelKind`: whatever is added after `Rgb16i` counts as wide.
    return model.kind() == ModelKind::Plain || model.kind() >= ModelKind::Rgb16i;
}

// Reads rows as numbers: three for a color, one for anything else.
class Samples {
public:
    explicit Samples(RowProviderPtr provider) : rows(std::move(provider)) {
        // The conversion comes first because it changes the model and the row size, from which the
        // channels and the buffer are derived.
        if (!hasWideSamples(*rows->dataModel())) insertConversion(rows, RgbModel(24));
        channels = isRgbModelKind(rows->dataModel()->kind()) ? 3 : 1;
        m_row.resize(int(rows->rowBytes()));
    }

    // Returns a buffer that the next call overwrites.
    const std::vector<double>& next() {
        rows->nextRow(m_row);
        m_values.clear();
        // A color pixel takes the room of four samples, though only three are read; the fourth is
        // skipped. A pixel of 64 bits thus has samples of 16, and green of the pixel at x = 2 has
        // index 2 * 4 + 1 = 9.
        const int perPixel = channels == 3 ? 4 : 1;
        const int bits = rows->dataModel()->bitsPerPixel() / perPixel;
        const SampleFormat format = rows->dataModel()->sampleFormat();
        for (int x = 0, width = rows->size().width; x < width; ++x)
            for (int channel = 0; channel < channels; ++channel)
                m_values.push_back(at(std::size_t(x * perPixel + channel), bits, format));
        return m_values;
    }

    RowProviderPtr rows;
    int channels;

private:
    double at(std::size_t index, int bits, SampleFormat format) const {
        // For single bits this finds the byte that holds the sample, and the leftmost pixel is the
        // highest bit: index 10 is in byte 1, shifted right by 7 - 2 = 5.
        const std::uint8_t* const sample = m_row.as<std::uint8_t>() + index * std::size_t(bits) / 8;
        switch (bits) {
        case 1:
            return *sample >> (7 - index % 8) & 1;
        case 8:
            return isSigned(format) ? std::int8_t(*sample) : *sample;
        case 16:
            if (format == SampleFormat::Half) return imath_half_to_float(littleEndian<std::uint16_t>(sample));
            return isSigned(format) ? littleEndian<std::int16_t>(sample)
                                    : littleEndian<std::uint16_t>(sample);
        case 32:
            if (format == SampleFormat::Float) return littleEndian<float>(sample);
            return isSigned(format) ? double(littleEndian<std::int32_t>(sample))
                                    : littleEndian<std::uint32_t>(sample);
        // Any other width is read as 64 bits.
        default:
            return format == SampleFormat::Float ? littleEndian<double>(sample)
                                                 : double(littleEndian<std::int64_t>(sample));
        }
    }

    DataBuffer m_row;
    std::vector<double> m_values;
};

// An empty `noData` is unequal to every number, so without one all finite values count as data.
bool isData(double value, const ValueRange& range) { return std::isfinite(value) && value != range.noData; }

// Supplies rows of 8-bit gray or RGB made from wide samples. All channels share one range, so a
// pixel with equal red, green and blue stays gray.
class Stretched : public RowProviderInterface {
public:
    Stretched(RowProviderPtr rows, const ValueRange& range)
        : m_samples(std::move(rows)), m_range(range),
          m_model(m_samples.channels == 3 ? RgbModel(24).clone() : RgbGrayModel().clone()),
          m_isBlueFirst(m_samples.rows->dataModel()->channelOrder() == ChannelOrder::BlueFirst) {}

    // Writes one byte per pixel for gray and four for color, so `row` has to be large enough for
    // the model that `dataModel` returns, not for that of the source.
    void nextRow(DataBuffer& row) override {
        const std::vector<double>& values = m_samples.next();
        std::uint8_t* const levels = row.as<std::uint8_t>();
        if (m_samples.channels == 1) {
            std::ranges::transform(values, levels, [this](double value) { return levelOf(value); });
            return;
        }
        for (std::size_t x = 0; x < values.size() / 3; ++x) {
            for (std::size_t i = 0; i < 3; ++i)
                levels[4 * x + i] = levelOf(values[3 * x + (m_isBlueFirst ? 2 - i : i)]);
            levels[4 * x + 3] = 255;
        }
    }
    int rowsLeft() const override { return m_samples.rows->rowsLeft(); }
    Size2i size() const override { return m_samples.rows->size(); }
    const DataModel* dataModel() const override { return m_model.get(); }

private:
    // Expects a range measured on the same pixels. A value outside it would give a share below 0
    // or above 1, and a level that may not fit into a byte.
    std::uint8_t levelOf(double value) const {
        if (!isData(value, m_range)) return 0;
        const double span = m_range.highest - m_range.lowest;
        // Where black means no data, real values start at 32 to remain distinct from it. In a
        // range of 100 to 300, the value 200 has share 0.5 and becomes 32 + 223 * 0.5 = 143.5,
        // rounded to 144; without a no-data value it becomes 128.
        const double darkest = m_range.noData ? 32 : 0;
        // A picture of a single value has a span of 0, and extreme doubles can make it infinite.
        // Both get the middle level instead of a division that yields no usable share.
        const double share = span > 0 && std::isfinite(span) ? (value - m_range.lowest) / span : 0.5;
        return std::uint8_t(std::lround(darkest + (255 - darkest) * share));
    }

    // Has to stay the first member: the constructor moves the provider into it, then derives the
    // model and channel order from it.
    Samples m_samples;
    const ValueRange m_range;
    const std::unique_ptr<DataModel> m_model;
    const bool m_isBlueFirst;
};

} // namespace

const char* formatName(const ImageFormatCodec* codec) {
    // Finds the kind by comparing addresses with the codec registered for each; null matches none
    // and gives "unknown".
    for (int kind = 0; kind < codecKindCount; ++kind)
        if (codec && codecByKind(CodecKind(kind)) == codec) return formatNames[kind];
    return "unknown";
}

void describePicture(const FileReadDescriptor& file, const char* name) {
    const Size2i size = file.orientedSize();
    const DataModel& model = *file.dataModel();
    std::printf("%s is %s, %d x %d pixels, %d %s\n  %s of %u bits%s\n", name, formatName(file.codec()),
                size.width, size.height, file.frameCount(),
                file.frameCount() == 1 ? "frame" : "frames, of which this is the first",
                modelNames[std::size_t(model.kind())], model.bitsUsed(),
                isSigned(model.sampleFormat()) ? ", signed" : "");
    bool isPlaced = false;
    for (const auto properties = file.properties(); !properties->isDone(); properties->next()) {
        const FormatCodecPropertyInterface* const property = properties->current();
        // A correlation that is not valid does not set `isPlaced`, so the picture is still
        // reported as having no placement.
        if (const FormatCodecCorrelation* const placement = validCorrelation(property)) {
            describePlacement(*placement);
            isPlaced = true;
        } else if (const auto* const density = dynamic_cast<const FormatCodecDensity*>(property)) {
            describeDensity(*density);
        } else if (property->propertyId() == PropertyId::Transparency) {
            std::puts("  parts of it may be transparent");
        }
    }
    if (!isPlaced) std::puts("  no placement");
}

ValueRange rangeOf(const FileReadDescriptor& file, RowProviderPtr rows) {
    ValueRange range;
    // Has to precede the move of `rows` below. Other models are read as converted RGB, to which a
    // no-data value of the stored samples does not apply.
    if (hasWideSamples(*rows->dataModel())) range.noData = noDataOf(file);
    for (Samples samples(std::move(rows)); samples.rows->rowsLeft() > 0;)
        for (const double value : samples.next()) {
            if (!isData(value, range)) continue;
            range.lowest = std::min(range.lowest, value);
            range.highest = std::max(range.highest, value);
        }
    // If no value counted as data, the range still has its initial infinities, lowest above
    // highest, and `isEmpty` tells so.
    return range;
}

RowProviderPtr visible(RowProviderPtr rows, const ValueRange& range) {
    // Read now because `rows` is moved from in the branches below.
    const ModelKind kind = rows->dataModel()->kind();
    if (kind == ModelKind::Palette || kind == ModelKind::Gray || kind == ModelKind::Bitonal) return rows;
    const bool isHdr = kind == ModelKind::Rgb16f || kind == ModelKind::Rgb32f;
    if (hasWideSamples(*rows->dataModel()) && !isHdr)
        return std::make_unique<Stretched>(std::move(rows), range);
    rows = createRgbConversion(std::move(rows));
    // The width is taken from the converted rows, so a result of 32 bits keeps its opacity and one
    // of 24 gains none.
    insertConversion(rows, RgbModel(int(rows->dataModel()->bitsUsed()))); // red first
    return rows;
}
