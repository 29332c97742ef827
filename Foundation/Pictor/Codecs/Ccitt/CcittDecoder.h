// Turns CCITT fax code into rows of bits. One thread uses a decoder at a time.
//
//     const std::unique_ptr<CCITTDecoder> decoder = createCCITTDecoder();
//     decoder->initialize(CcittMode::Group4, CcittBitOrder::HighBitFirst, CcittOption::None, width);
//     decoder->begin(file.slice(stripOffset, stripBytes));
//     for (int y = 0; y < height && decoder->decodeRows(row, rowBytes); ++y) use(row);
#pragma once

#include "Pictor/Codecs/Ccitt/CcittCoding.h"

#include <cstddef>
#include <memory>

namespace Pictor {

class BoundedReader;
class DataStreamInterface;

class CCITTDecoder {
public:
    virtual ~CCITTDecoder() = default;

    // `options` are bits of CcittOption; an unknown mode counts as ModifiedHuffman. Takes no memory by the
    // width. With a width of 0, or of about 2^31 and more, no row can be decoded.
    virtual void initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options,
                            std::uint32_t width) = 0;

    // Clears `rows` to white, then decodes a whole image from memory into them as `decodeRows` does.
    virtual bool decodeBlock(const void* data, std::size_t size, void* rows, std::size_t byteCount) = 0;

    // Each starts a new image. The stream and the memory stay the caller's and must last while rows are
    // decoded. The stream is open for reading; it is read from its current position, ahead of the rows.
    virtual void begin(DataStreamInterface* stream) = 0;
    virtual void begin(const void* data, std::size_t size) = 0;
    virtual void begin(const BoundedReader& data) = 0;

    // Decodes the next rows, as many as fit `byteCount`. Bits behind a row's last pixel stay as they are.
    // Returns false at a row in which the data or a Group 4 image ends, or whose codes do not lead forward:
    // that row is completed with white, and those after it are not written.
    // Throws PICTORException* for a bad code word; begin again after that.
    virtual bool decodeRows(void* rows, std::size_t byteCount) = 0;

    // Whether a row since `begin` was too long and has been cut, was too short and has been completed, or
    // used the uncompressed mode, which is not supported. Decoding goes on after such rows.
    virtual bool hasRepairedRows() const = 0;
    // Whether a Group 4 image has ended as it should: its last row was followed by the two EOLs.
    virtual bool hasEnded() const = 0;
};

std::unique_ptr<CCITTDecoder> createCCITTDecoder();

} // namespace Pictor
