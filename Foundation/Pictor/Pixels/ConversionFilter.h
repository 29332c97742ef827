// The filter behind every conversion between colour models: it pulls a row of its input into a line buffer
// and converts it into the caller's. A conversion is a function that names the output model and the work on a
// row; the table in Conversions.cpp says which models offer it.
#pragma once

#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/RowLoops.h"

#include <initializer_list>

namespace Pictor {

// A set of pixel types.
class PixelTypes {
public:
    constexpr PixelTypes(std::initializer_list<PixelType> types) {
        for (PixelType type : types) m_types |= 1U << unsigned(type);
    }
    static constexpr PixelTypes allBut(std::initializer_list<PixelType> types) {
        PixelTypes others(types);
        others.m_types = ~others.m_types;
        return others;
    }
    constexpr bool has(PixelType type) const {
        return type <= PixelType::Gray32i && (m_types >> unsigned(type) & 1);
    }

private:
    std::uint32_t m_types = 0;
};

class ConversionFilter : public ImageFilter {
public:
    void nextRow(DataBuffer& row) final;
    int rowsLeft() const final { return m_rowsLeft; }
    void convertPixel(ImagePixel& pixel) const final;

protected:
    // Single pixels of the accepted types are converted as rows are; they get the type of the output model,
    // or `resultType`.
    ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted);
    ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted,
                     PixelType resultType);

    virtual void convertRow(const std::byte* source, std::byte* target, int width) const = 0;

private:
    void convertOwnPixel(ImagePixel& pixel) const;

    DataBuffer m_line;
    int m_rowsLeft;
    PixelTypes m_accepted;
    PixelType m_resultType;
};

template <class ConvertRow> class RowConversion final : public ConversionFilter {
public:
    template <class... ResultType>
    RowConversion(RowProviderPtr input, const DataModel& output, PixelTypes accepted, ConvertRow convertRow,
                  ResultType... resultType)
        : ConversionFilter(std::move(input), output, accepted, resultType...),
          m_convertRow(std::move(convertRow)) {}

private:
    void convertRow(const std::byte* source, std::byte* target, int width) const override {
        m_convertRow(source, target, width);
    }

    ConvertRow m_convertRow;
};

template <class ConvertRow, class... ResultType>
RowProviderPtr convertRows(RowProviderPtr input, const DataModel& output, PixelTypes accepted,
                           ConvertRow convertRow, ResultType... resultType) {
    return std::make_unique<RowConversion<ConvertRow>>(std::move(input), output, accepted,
                                                       std::move(convertRow), resultType...);
}

// The model of an input that is known to be of this class.
template <class Model> const Model& modelOf(const RowProviderInterface& input) {
    return dynamic_cast<const Model&>(*input.dataModel());
}

// The colours of a clear and of a set bit, and their grays: black and white with the opacities of the model,
// unless it has colours of its own.
std::array<std::uint32_t, 2> coloursOf(const BitonalModel& bitonal);
std::array<std::uint8_t, 2> levelsOf(const BitonalModel& bitonal);

inline bool isBlueFirst(const RowProviderInterface& input) {
    return input.dataModel()->channelOrder() == ChannelOrder::BlueFirst;
}

// The input, converted to what a conversion requires; throws ImageFilterException* when it cannot be.
RowProviderPtr withModel(RowProviderPtr input, const DataModel& required);
// The input itself; throws the same when its pixels have another size.
RowProviderPtr withPixelSize(RowProviderPtr input, PixelSize required);

// --- work on a row

// `convert` makes a Target of each Source.
template <class Source, class Target, class Convert> auto eachPixel(Convert convert) {
    return [convert](const std::byte* source, std::byte* target, int width) {
        convertPixels<Source, Target>(source, target, width, convert);
    };
}

// The same when `convert` also has to know whether blue comes first. It gets that as a constant, for a loop
// without tests.
template <class Source, class Target, class Convert> auto eachPixelInOrder(bool blueFirst, Convert convert) {
    return [=](const std::byte* source, std::byte* target, int width) {
        const auto convertAll = [&](auto isBlueFirst) {
            convertPixels<Source, Target>(source, target, width,
                                          [=](const Source& pixel) { return convert(pixel, isBlueFirst); });
        };
        blueFirst ? convertAll(std::true_type()) : convertAll(std::false_type());
    };
}

// The same for each of the four samples of a pixel.
template <class Source, class Target, class Convert> auto eachSample(Convert convert) {
    return [convert](const std::byte* source, std::byte* target, int width) {
        convertPixels<Source, Target>(source, target, 4 * width, convert);
    };
}

// The fields of a pixel as floats, or as halves.
template <class Source> auto unpackToFloats(const Fields& fields) {
    return [fields](const std::byte* source, std::byte* target, int width) {
        fieldsToFloats<Source>(source, target, width, fields);
    };
}
template <class Source> auto unpackToHalves(const Fields& fields) {
    return [fields](const std::byte* source, std::byte* target, int width) {
        std::byte floats[sizeof(Quad<float>) * pieceLength];
        inPieces(width, [&](int start, int count) {
            fieldsToFloats<Source>(source + sizeof(Source) * start, floats, count, fields);
            floatsToHalves(floats, target + 8 * start, 4 * count);
        });
    };
}

// 8-bit values through a table.
template <class Target> auto lookUp(const std::array<Target, 256>& table) {
    if constexpr (sizeof(Target) == 1)
        return [table](const std::byte* source, std::byte* target, int width) {
            mapBytes(source, target, width, table);
        };
    else
        return eachPixel<std::uint8_t, Target>([table](std::uint8_t value) { return table[value]; });
}

// Bits to the pixel of a clear and that of a set one.
template <class Target> auto eachBit(Target clear, Target set) {
    return [table = bitTable(clear, set)](const std::byte* source, std::byte* target, int width) {
        expandBits(source, target, width, table);
    };
}

// Pixels that stay as they are; only the model changes.
template <class Pixel> auto unchanged() {
    return [](const std::byte* source, std::byte* target, int width) {
        std::memcpy(target, source, sizeof(Pixel) * static_cast<std::size_t>(width));
    };
}

// --- what the samples of a pixel mean

// 8-bit RGBA pixels as words: the first byte is the lowest.
constexpr std::uint32_t opaque = 0xFF000000;
constexpr std::uint32_t grayPixel(std::uint32_t level) { return level * 0x010101; }

constexpr std::uint32_t exchangeOuter(std::uint32_t pixel) {
    return (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
}
constexpr std::uint64_t exchangeOuter(std::uint64_t pixel) {
    return (pixel & 0xFFFF0000FFFF0000) | (pixel >> 32 & 0xFFFF) | (pixel & 0xFFFF) << 32;
}

// The weights of red, green and blue; the order of the sum decides about its last bit.
inline double weigh(double red, double green, double blue) {
    return (0.587 * green + 0.299 * red) + 0.114 * blue;
}

// The gray of integers is rounded.
inline int grayOf(int red, int green, int blue) { return static_cast<int>(weigh(red, green, blue) + 0.5); }
inline std::uint8_t grayOf(std::uint32_t pixel) {
    return grayOf(pixel & 0xFF, pixel >> 8 & 0xFF, pixel >> 16 & 0xFF);
}
inline constexpr auto grayOfWords = [](std::uint64_t pixel, bool blueFirst) -> std::uint16_t {
    if (blueFirst) pixel = exchangeOuter(pixel);
    return grayOf(pixel & 0xFFFF, pixel >> 16 & 0xFFFF, pixel >> 32 & 0xFFFF);
};

void graysOfFloats(const std::byte* pixels, std::byte* grays, int count, bool blueFirst);
// The grays of at most a piece of half-float pixels, as halves.
void graysOfHalves(const std::byte* pixels, std::byte* grays, int count, bool blueFirst);

constexpr std::uint64_t halfOne = 0x3C00;

// The low byte of a sample times 255: samples outside of 0 to 1 wrap.
inline constexpr auto wrappedByte = [](float sample) -> std::uint8_t {
    const float scaled = sample * 255.0F;
    return scaled >= -0x1p31F && scaled < 0x1p31F ? static_cast<int>(scaled) : 0;
};

} // namespace Pictor
