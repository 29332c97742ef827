/*
 * Takes a JP2 file apart into its boxes, or accepts a bare codestream, and decides which bands to
 * show and in what colors. The walk over the boxes only collects their content; it is interpreted
 * afterwards, because the palette and the channels can be checked only against the components of
 * the opened codestream, and the color space only against the finished list of bands. A file whose
 * samples would look wrong as gray or RGB is refused. The last function builds the boxes that go
 * in front of a new codestream.
 */
#include "Pictor/Codecs/Wavelet/Jp2File.h"

#include <numeric>

namespace Pictor {

namespace {

using namespace std::string_view_literals;
using Bytes = std::vector<std::uint8_t>;

// The suffix keeps the full length of 12 bytes; without it the text would end at its first byte,
// which is a NUL.
constexpr std::string_view signatureBox = "\0\0\0\x0CjP  \r\n\x87\n"sv;
constexpr std::string_view geoTiffUuid = "\xB1\x4B\xF8\xBD\x08\x3D\x4B\x43\xA5\xAE\x8C\xD7\xD5\xA6\xCE\x03"sv;
constexpr std::size_t boxHeadBytes = 8;
enum ColorMethod : std::uint8_t { EnumeratedColors = 1, RestrictedProfile = 2, AnyProfile = 3 };
// Of one box in "jp2h". Only color profiles come near it.
constexpr std::uint64_t mostDescriptionBytes = 16 << 20;

struct Box {
    std::string type;
    BoundedReader content; // shorter than the box says when the file is cut off
};

// Removes the first box from `rest`. Returns nothing at the end, and where no box can stand.
std::optional<Box> takeBox(BoundedReader& rest) {
    char head[boxHeadBytes + 8];
    rest.readPadded(0, sizeof head, head);
    std::uint64_t length = bigEndian<std::uint32_t>(head);
    const std::size_t headBytes = length == 1 ? sizeof head : boxHeadBytes;
    if (length == 0) {
        length = rest.size();
    } else if (length == 1) {
        length = bigEndian<std::uint64_t>(head + boxHeadBytes);
    }
    // A box that is cut off keeps what there is of it.
    length = std::min(length, rest.size());
    // Refuses lengths too short for their own head, and an empty rest. Each box taken therefore
    // shortens the rest by at least 8 bytes, which ends the loops of all callers.
    if (length < headBytes) return {};
    Box box{std::string(head + 4, 4), rest.slice(headBytes, length - headBytes)};
    rest = rest.slice(length, rest.size() - length);
    return box;
}

// The boxes behind the label of an association; none when it has another label.
BoundedReader behindLabel(BoundedReader association, std::string_view label) {
    constexpr std::uint64_t mostLabelBytes = 64;
    // The association is a copy, and this call moves it past the label. What is returned below is
    // thus the remainder.
    const std::optional<Box> first = takeBox(association);
    const bool hasLabel =
        first && first->type == "lbl " &&
        first->content.readText(0, mostLabelBytes).c_str() == label; // it may end with a NUL
    return hasLabel ? association : BoundedReader();
}

// Goes down two levels: an association labelled "gml.data" holds others, and the one labelled
// "gml.root-instance" holds the XML. Associations with other labels yield an empty reader, so
// their inner loop ends at once.
BoundedReader findGml(const BoundedReader& association) {
    BoundedReader parts = behindLabel(association, "gml.data");
    while (const std::optional<Box> part = takeBox(parts)) {
        if (part->type != "asoc") continue;
        BoundedReader instance = behindLabel(part->content, "gml.root-instance");
        while (const std::optional<Box> box = takeBox(instance))
            if (box->type == "xml ") return box->content;
    }
    return {};
}

// The content of the first box of each type in "jp2h"; empty where there is none.
struct Description {
    void read(BoundedReader boxes) {
        while (const std::optional<Box> box = takeBox(boxes)) {
            const auto keep = [&](std::string_view type, Bytes& content) {
                // The first box with content wins; later ones of its type are ignored.
                if (box->type != type || !content.empty()) return;
                const std::string text = box->content.readText(0, mostDescriptionBytes);
                content.assign(text.begin(), text.end());
            };
            keep("ihdr", image);
            keep("colr", color);
            keep("pclr", palette);
            keep("cmap", mapping);
            keep("cdef", channels);
        }
    }

    bool contradicts(const Codestream& codestream) const {
        const Size2i size = codestream.size();
        // The height stands before the width. A box that is absent or too short contradicts
        // nothing.
        return image.size() >= 8 && (bigEndian<std::int32_t>(&image[0]) != size.height ||
                                     bigEndian<std::int32_t>(&image[4]) != size.width);
    }

    Bytes image, color, palette, mapping, channels;
};

// Whether its samples would give a wrong picture when they are shown as gray or RGB.
bool isForeign(Jp2ColorSpace space) {
    // Three kinds of YCbCr, PhotoYCC, CMY, CMYK, YCCK, CIELab, CIEJab, two of YPbPr, e-sYCC.
    constexpr std::uint32_t foreign[] = {1, 3, 4, 9, 11, 12, 13, 14, 19, 22, 23, 24};
    return std::ranges::find(foreign, std::uint32_t(space)) != std::end(foreign);
}

// The columns of a palette, scaled to bytes; none when it is damaged.
std::vector<Bytes> paletteColumnsOf(const Bytes& box) {
    constexpr std::size_t firstDepth = 3;
    if (box.size() < firstDepth || box.size() < firstDepth + box[2]) return {};
    std::vector<Bytes> columns(box[2]);
    std::size_t at = firstDepth + columns.size();
    for (int entries = bigEndian<std::uint16_t>(&box[0]); entries > 0; --entries) {
        for (std::size_t column = 0; column < columns.size(); ++column) {
            const SampleDepth depth = SampleDepth::of(box[firstDepth + column]);
            const std::size_t end = at + std::size_t(dividedUp(depth.bits, 8));
            // Up to 32 bits, the shifts here and the scaling in toByte stay within 64 bits; a
            // depth byte can claim as many as 128.
            if (depth.bits > 32 || end > box.size()) return {};
            std::int64_t value = 0;
            while (at < end) value = value << 8 | box[at++];
            // Drops the padding bits above the value.
            value &= (std::int64_t(1) << depth.bits) - 1;
            // Restores the sign: 0xFF with 8 signed bits is 255 - 256 = -1, which toByte makes
            // 127.
            if (depth.isSigned && value >> (depth.bits - 1)) value -= std::int64_t(1) << depth.bits;
            columns[column].push_back(depth.toByte(value));
        }
    }
    return columns;
}

// Returns none when the palette or its mapping is damaged.
std::vector<Jp2File::Band> channelsOf(const Description& description, std::size_t componentCount) {
    constexpr std::size_t entryBytes = 4, mostChannels = 255;
    std::vector<Jp2File::Band> channels;
    if (description.palette.empty()) {
        for (std::size_t component = 0; component < componentCount; ++component)
            channels.push_back({component});
        return channels;
    }
    const std::vector<Bytes> columns = paletteColumnsOf(description.palette);
    const Bytes& mapping = description.mapping;
    // Each channel gets its own copy of a column, so a long mapping would cost much memory.
    if (mapping.size() > mostChannels * entryBytes) return {};
    for (std::size_t at = 0; at + entryBytes <= mapping.size(); at += entryBytes) {
        const std::size_t component = bigEndian<std::uint16_t>(&mapping[at]), column = mapping[at + 3];
        const bool usesPalette = mapping[at + 2] != 0;
        if (component >= componentCount ||
            (usesPalette && (column >= columns.size() || columns[column].empty())))
            return {};
        channels.push_back({component, usesPalette ? columns[column] : Bytes()});
    }
    return channels;
}

// Sorts by the color number that the definitions give a channel. Blue, green, red with the numbers
// 3, 2, 1 become red, green, blue. Channels of another type, such as opacity, and those not
// defined get the highest key and go last. The sort is stable, so without definitions the order
// stays.
std::vector<Jp2File::Band> colorsFirst(std::vector<Jp2File::Band> channels, const Bytes& definitions) {
    constexpr std::size_t firstEntry = 2, entryBytes = 6;
    constexpr std::uint16_t colorType = 0, noColor = 0xFFFF;
    std::vector<std::uint16_t> colors(channels.size(), noColor);
    for (std::size_t at = firstEntry; at + entryBytes <= definitions.size(); at += entryBytes) {
        const std::size_t channel = bigEndian<std::uint16_t>(&definitions[at]);
        if (channel < colors.size() && bigEndian<std::uint16_t>(&definitions[at + 2]) == colorType)
            colors[channel] = bigEndian<std::uint16_t>(&definitions[at + 4]);
    }
    std::vector<std::size_t> order(channels.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](std::size_t channel) { return colors[channel]; });
    std::vector<Jp2File::Band> bands;
    // Each index occurs once in the order, so no channel is moved from twice.
    for (const std::size_t channel : order) bands.push_back(std::move(channels[channel]));
    return bands;
}

// The type cannot be deduced and must be written at each call, because it sets the number of bytes
// in the file.
template <class Number> std::string field(std::type_identity_t<Number> number) {
    std::string bytes(sizeof number, '\0');
    putBigEndian<Number>(bytes.data(), number);
    return bytes;
}

std::string box(const char* type, const std::string& content) {
    // The length counts the head: the 14 bytes of "ihdr" make a box of 22. The type must have 4
    // characters.
    return field<std::uint32_t>(std::uint32_t(boxHeadBytes + content.size())) + type + content;
}

} // namespace

bool Jp2File::read(const BoundedReader& file, const Jp2Content& content) {
    Description description;
    BoundedReader code;
    if (file.readText(0, signatureBox.size()) == signatureBox) {
        BoundedReader rest = file;
        while (const std::optional<Box> box = takeBox(rest)) {
            if (box->type == "jp2h") description.read(box->content);
            if (box->type == "jp2c" && !code.isOpen()) code = box->content;
            // Content shorter than the identifier cannot equal it, so the subtraction below does
            // not wrap around.
            if (box->type == "uuid" && !geoTiff.isOpen() &&
                box->content.readText(0, geoTiffUuid.size()) == geoTiffUuid)
                geoTiff = box->content.slice(geoTiffUuid.size(), box->content.size() - geoTiffUuid.size());
            if (box->type == "asoc" && !gml.isOpen()) gml = findGml(box->content);
        }
    } else {
        code = file;
    }
    if (!codestream.open(code)) return false;
    // In this case the step between samples is taken from the components, and the size in the
    // boxes is not compared.
    if (content.countsSamples) {
        pixelStep = codestream.commonStep();
    } else if (description.contradicts(codestream)) {
        return false;
    }
    // Drops palette, channel definitions and color space together. The bands are then the
    // components in their own order, and readColorSpace accepts the empty box.
    if (!content.hasColors) description = {};
    bands = colorsFirst(channelsOf(description, codestream.components().size()), description.channels);
    // The bands must be complete here, as readColorSpace counts them.
    return !bands.empty() && readColorSpace(description.color);
}

bool Jp2File::readColorSpace(std::span<const std::uint8_t> box) {
    constexpr std::size_t headBytes = 3;
    // A color box that is absent or too short is no reason to refuse the file; the color space
    // keeps its initial value.
    if (box.size() < headBytes + sizeof colorSpace) return true;
    const std::span<const std::uint8_t> content = box.subspan(headBytes);
    if (box[0] == EnumeratedColors) {
        colorSpace = bigEndian<Jp2ColorSpace>(content.data());
        return !isForeign(colorSpace);
    }
    if (box[0] != RestrictedProfile && box[0] != AnyProfile) return true;
    const ColorProfile::Space space = ColorProfile::spaceOf(content);
    // A gray profile suits one band or gray with one more, an RGB profile three or more. On a
    // mismatch the image is accepted without conversion, and so it is when the bytes are no
    // profile. Only a profile for other colors, such as CMYK, refuses the file.
    const bool fits = space == ColorProfile::Space::Gray
                          ? bands.size() < 3
                          : space == ColorProfile::Space::Rgb && bands.size() >= 3;
    // May give null, for a damaged profile or one that changes nothing; the samples are then left
    // as they are.
    if (fits) profile = ColorProfile::open(content);
    return space != ColorProfile::Space::Other;
}

std::vector<std::uint8_t> makeJp2Header(const Size2i& size, int bandCount, Jp2ColorSpace colorSpace,
                                        std::span<const std::uint8_t> geoTiff) {
    // The depth is stored less one and with a clear sign bit, so 7 stands for 8 unsigned bits, as
    // SampleDepth::of reads it.
    constexpr char unsigned8Bits = 7, waveletCompression = 7;
    const std::string image = field<std::int32_t>(size.height) + field<std::int32_t>(size.width) +
                              field<std::uint16_t>(std::uint16_t(bandCount)) +
                              std::string{unsigned8Bits, waveletCompression, 0, 0};
    const std::string color = std::string{EnumeratedColors, 0, 0} + field<Jp2ColorSpace>(colorSpace);
    std::string header(signatureBox);
    header += box("ftyp", "jp2 " + field<std::uint32_t>(0) + "jp2 ");
    header += box("jp2h", box("ihdr", image) + box("colr", color));
    if (!geoTiff.empty())
        header += box("uuid", std::string(geoTiffUuid).append(geoTiff.begin(), geoTiff.end()));
    // The caller must put the codestream directly behind these bytes, and no box can follow it.
    header += field<std::uint32_t>(0) + "jp2c"; // up to the end, so that it may be of any length
    return {header.begin(), header.end()};
}

} // namespace Pictor
