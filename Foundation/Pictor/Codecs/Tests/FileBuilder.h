// Spells out the bytes of a small binary file: FileBuilder().text("8BPS").big<std::uint16_t>({1}).zeros(6).
#pragma once

#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"

namespace Pictor {

// Each call appends and returns the builder itself, so calls can be chained; the conversion to
// Bytes hands out a copy.
struct FileBuilder {
    FileBuilder& add(const Bytes& more) {
        std::ranges::copy(more, std::back_inserter(bytes));
        return *this;
    }
    FileBuilder& text(std::string_view characters) { return add(bytesOfText(characters)); }
    FileBuilder& zeros(std::size_t count) { return add(Bytes(count)); }
    // Numbers are cut to the width of Number: -1 as std::uint16_t gives FF FF, and 1 gives 01 00
    // here but 00 01 with big.
    template <class Number> FileBuilder& little(std::initializer_list<std::int64_t> numbers) {
        for (const std::int64_t number : numbers)
            putLittleEndian<Number>(grow(sizeof(Number)), Number(number));
        return *this;
    }
    template <class Number> FileBuilder& big(std::initializer_list<std::int64_t> numbers) {
        for (const std::int64_t number : numbers) putBigEndian<Number>(grow(sizeof(Number)), Number(number));
        return *this;
    }
    operator Bytes() const { return bytes; }

    Bytes bytes;

private:
    // The pointer holds only until the next append, which may move the bytes; count must not be 0.
    std::uint8_t* grow(std::size_t count) {
        zeros(count);
        return &bytes[bytes.size() - count];
    }
};

// The bytes of these samples as they lie in a row.
template <class Sample> Bytes rowOf(const std::vector<Sample>& samples) {
    // Copied in the machine's own byte order.
    const auto* const first = reinterpret_cast<const std::uint8_t*>(samples.data());
    return Bytes(first, first + samples.size() * sizeof(Sample));
}

// The codec must be registered.
inline FileTest testAs(CodecKind kind, const Bytes& bytes) {
    return codecByKind(kind)->testFile(fileOf("tested.bin", bytes), nullptr);
}

} // namespace Pictor
