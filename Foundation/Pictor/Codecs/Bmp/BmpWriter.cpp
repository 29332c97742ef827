#include "Pictor/Codecs/Bmp/BmpWriter.h"

#include "Pictor/Codecs/Bmp/BmpProperties.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace Pictor {

namespace {

constexpr int headerBytes = 14 + 40;

[[noreturn]] void refuseDepth() {
    throw new FormatCodecException("Invalid Bits Per Pixel", CodecFailure::InvalidBitsPerPixel);
}

// The bytes of a header, put together field by field.
struct HeaderBytes {
    template <class Number> HeaderBytes& operator<<(Number number) {
        std::memcpy(bytes + size, &number, sizeof number);
        size += int(sizeof number);
        return *this;
    }
    std::uint8_t bytes[headerBytes];
    int size = 0;
};

} // namespace

void BmpWriteFileFrame::setModelKind(ModelKind kind) {
    m_modelKind = kind;
    m_palette.clear();
    switch (kind) {
    case ModelKind::Rgb:
        if (m_bitCount == 0 || m_bitCount == 32) m_bitCount = 24;
        return;
    case ModelKind::Palette:
    case ModelKind::Gray:
        if (m_bitCount == 0) m_bitCount = 8;
        if (m_bitCount != 2 && m_bitCount != 4 && m_bitCount != 8) refuseDepth();
        if (kind == ModelKind::Gray) setGrayPalette();
        return;
    case ModelKind::Bitonal: {
        constexpr std::uint8_t whiteAndBlack[] = {255, 255, 255, 0, 0, 0};
        m_bitCount = 1;
        setPaletteSize(2);
        setPalette(whiteAndBlack);
        return;
    }
    default:
        refuseDepth();
    }
}

void BmpWriteFileFrame::setBitsPerPixel(int bits) {
    const bool isIndexDepth = bits == 2 || bits == 4 || bits == 8;
    switch (m_modelKind) {
    case ModelKind::Plain:
        if (bits == 16) refuseDepth();
        m_bitCount = bits;
        return;
    case ModelKind::Rgb:
        if (bits != 24 && bits != 32) refuseDepth();
        m_bitCount = 24;
        return;
    case ModelKind::Palette:
    case ModelKind::Gray:
        if (!isIndexDepth) refuseDepth();
        m_bitCount = bits;
        if (m_modelKind == ModelKind::Gray) setGrayPalette();
        return;
    default:
        if (m_modelKind != ModelKind::Bitonal || bits != 1) refuseDepth();
    }
}

void BmpWriteFileFrame::setGrayPalette() {
    const int levels = 1 << storedBits();
    m_palette.clear();
    for (int i = 0; i < levels; ++i)
        m_palette.insert(m_palette.end(), 3, std::uint8_t(i * 255 / (levels - 1)));
}

std::unique_ptr<FormatCodecPropertySetIterator> BmpWriteFileFrame::properties() const {
    auto list = std::make_unique<FormatCodecPropertySetIterator>();
    const BmpDensityProperty density(m_perMetreX / 100.0, m_perMetreY / 100.0);
    list->add(&density);
    return list;
}

bool BmpWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    const auto* const density = dynamic_cast<const FormatCodecDensity*>(&property);
    if (!density) return false;
    double x, y;
    DensityUnits units;
    density->getDensity(x, y);
    density->getUnits(units);
    const double perMetre = units == DensityUnits::PerInch ? 100 / 2.54 : 100;
    const auto stored = [perMetre](double value) {
        return std::int32_t(std::clamp(std::floor(value * perMetre + 0.5), 0.0, double(INT32_MAX)));
    };
    m_perMetreX = stored(x);
    m_perMetreY = stored(y);
    return true;
}

bool BmpWriteFileFrame::isConsistent() const {
    switch (m_modelKind) {
    case ModelKind::Rgb:
        return m_bitCount == 24 && m_palette.empty();
    case ModelKind::Palette:
        return m_bitCount != 1 && paletteSize() <= 1 << m_bitCount;
    case ModelKind::Gray:
        return m_bitCount != 1;
    case ModelKind::Bitonal:
        return m_bitCount == 1 && paletteSize() == 2;
    default:
        return false;
    }
}

void BmpWriteFileFrame::packRow(const std::uint8_t* pixels, std::uint8_t* stored) const {
    switch (m_bitCount) {
    case 1:
        std::copy_n(pixels, (m_width + 7) / 8, stored);
        if (m_width & 7) stored[m_width / 8] &= std::uint8_t(0xFF << (8 - (m_width & 7)));
        return;
    case 2:
    case 4: {
        // A gray of 2 bits becomes the same gray of 4.
        const int scale = m_bitCount == 2 && m_modelKind == ModelKind::Gray ? 5 : 1;
        for (int x = 0; x < m_width; ++x) {
            const int index = pixels[x] * scale & 15;
            stored[x / 2] = std::uint8_t(x & 1 ? stored[x / 2] | index : index << 4);
        }
        return;
    }
    case 8:
        std::copy_n(pixels, m_width, stored);
        return;
    default:
        for (int x = 0; x < m_width; ++x, pixels += 4, stored += 3) {
            stored[0] = pixels[2];
            stored[1] = pixels[1];
            stored[2] = pixels[0];
        }
    }
}

std::unique_ptr<WriteImageFileFrameInterface> BmpWriteFile::createFrame() {
    return std::make_unique<BmpWriteFileFrame>();
}

int BmpWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<BmpWriteFileFrame>(anyFrame, rows, "BMP");
    const int width = rows->width();
    const int height = rows->height();
    const std::int64_t stride = (std::int64_t(width) * frame.storedBits() + 31) / 32 * 4;
    const std::int64_t dataOffset = headerBytes + 4 * frame.paletteSize();
    const std::int64_t fileBytes = dataOffset + stride * height;
    if (fileBytes > UINT32_MAX)
        throw new FormatCodecException("Parameters Set mismatch", CodecFailure::ParametersMismatch);

    const std::unique_ptr<WriteTarget> target = openTarget();
    SeekableDataStreamInterface* const stream = target->seekable();
    if (!target->isOpen() || !stream) return 0;

    HeaderBytes header;
    header << 'B' << 'M' << std::uint32_t(fileBytes) << std::uint32_t(0) << std::uint32_t(dataOffset);
    header << std::uint32_t(40) << width << height << std::uint16_t(1) << std::uint16_t(frame.storedBits());
    header << std::uint32_t(0) << std::uint32_t(stride * height) << frame.m_perMetreX << frame.m_perMetreY;
    header << std::uint32_t(frame.paletteSize()) << std::uint32_t(0);
    target->write(header.size, header.bytes);
    for (auto color = frame.m_palette.begin(); color != frame.m_palette.end(); color += 3) {
        const std::uint8_t entry[] = {color[2], color[1], color[0], 255};
        target->write(sizeof entry, entry);
    }

    std::vector<std::uint8_t> stored(std::size_t(stride), 0);
    const bool isWhole = writeRows(*rows, [&](int y, const std::uint8_t* row) {
        frame.packRow(row, stored.data());
        stream->seek(fileBytes - stride * (y + 1), SeekOrigin::Start);
        target->write(int(stride), stored.data());
    });
    if (!isWhole) return 0; // the target goes away with the unfinished file
    target->finish();
    m_isWritten = true;
    return 1;
}

} // namespace Pictor
