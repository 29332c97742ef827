// Turns rows of bits into CCITT fax code, in a buffer of the caller's. One thread uses an encoder at a time.
#pragma once

#include "Pictor/Codecs/Ccitt/CcittCoding.h"

#include <cstddef>
#include <memory>

namespace Pictor {

// Room for the code of any one row of that width, and for the end of the image.
constexpr std::size_t mostCcittRowBytes(std::uint32_t width) { return 2 * std::size_t(width) + 8; }

class CCITTEncoder {
public:
    virtual ~CCITTEncoder() = default;

    // `options` are bits of CcittOption. With a width of 0, or of about 2^31 and more, no row can be encoded.
    virtual void initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options,
                            std::uint32_t width) = 0;

    // Encodes a whole image: `begin`, `encodeRows` and `finish`. Sets `count` to the bytes in the buffer.
    // Returns false when they did not fit.
    virtual bool encodeBlock(const void* rows, std::size_t byteCount, void* buffer, std::size_t capacity,
                             std::size_t& count) = 0;

    // Starts a new image. The buffer stays the caller's.
    virtual void begin(void* buffer, std::size_t capacity) = 0;
    // Call it after taking the bytes out of the buffer: the next ones go to its start, which is returned.
    virtual void* resetOutput() = 0;
    // Encodes as many whole rows as `byteCount` holds, and sets `produced` to the bytes that it has added to
    // the buffer. Returns false once the buffer has overflowed; the image is lost then.
    virtual bool encodeRows(const void* rows, std::size_t byteCount, std::size_t& produced) = 0;
    // Ends the image, which takes up to 4 bytes. Sets `produced` to the bytes added, and returns that.
    virtual std::size_t finish(std::size_t& produced) = 0;
};

std::unique_ptr<CCITTEncoder> createCCITTEncoder();

} // namespace Pictor
