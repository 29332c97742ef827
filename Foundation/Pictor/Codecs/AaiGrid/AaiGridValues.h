// The values of an ASCII grid, one after the other.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"

#include <string_view>

namespace Pictor {

class AAIGridValues {
public:
    static constexpr std::size_t maxLength = 497;

    explicit AAIGridValues(BoundedReader file) : m_file(std::move(file)) {}

    void seek(std::uint64_t offset);
    // The next run of characters that are not white space, valid until the next call. Returns an empty text
    // at the end of the file and for a run longer than `maxLength`.
    std::string_view next();
    // Whether the file ends right behind the last value.
    bool isAtEnd() const { return m_rest.empty() && m_fileOffset >= m_file.size(); }

private:
    void refill();

    BoundedReader m_file;
    std::string m_buffer;
    std::string_view m_rest;        // of the buffer
    std::uint64_t m_fileOffset = 0; // of the first byte that is not in the buffer yet
};

// Each returns false unless the text begins with a number that has no decimal comma. An integer beyond the
// type is clamped; a real may be "nan" or "inf".
bool parseGridValue(std::string_view text, std::int32_t& value);
bool parseGridValue(std::string_view text, float& value);
bool parseGridValue(std::string_view text, double& value);

} // namespace Pictor
