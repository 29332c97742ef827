// A layered document, of which only the composite image is read. Big-endian.
//
//     offset size
//          0    4   "8BPS"
//          4    2   version, 1
//         12    2   channels
//         14    4   height, up to 30,000
//         18    4   width, likewise
//         22    2   bits a channel
//         24    2   a PsdColorMode
//         26        three sections, each behind its 4-byte length: color mode data, resources, layers and masks
//                   then the composite: a PsdCompression, and one plane after the other
//
// Run-length coded planes follow a table of a 2-byte length for each of their rows.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

enum class PsdColorMode : std::uint16_t { Gray = 1, Rgb = 3 };
enum class PsdCompression : std::uint16_t { Raw = 0, RunLength = 1 };

// A document that is neither gray nor RGB, of 8 or 16 bits and at most four channels, has ModelKind::Plain.
struct PsdDocument : FrameDescription {
    FileTest read(const BoundedReader& file);

    int channels = 0;
    int sampleBytes = 0;
    std::uint64_t compositeOffset = 0; // the end of the file when a section goes beyond it
};

// The bytes of one plane, raw or run-length coded. Runs may cross rows.
class PsdPlane {
public:
    PsdPlane(ByteCursor input, PsdCompression compression)
        : m_input(std::move(input)), m_compression(compression) {}

    // With null the bytes are passed over. Returns false when the file ends before them.
    bool read(std::uint64_t count, std::uint8_t* bytes);
    // Drops the rest of the current run, and empty ones behind it: there the next plane starts.
    void endPlane();
    std::uint64_t position() const { return m_input.position(); }

private:
    bool startRun();

    ByteCursor m_input;
    PsdCompression m_compression;
    std::uint64_t m_runLeft = 0;
    std::optional<std::uint8_t> m_repeated;
};

// Delivers 8 bits a channel; of 16 the higher ones. A composite that cannot be decoded is all zeros.
class PsdRowIterator : public SequentialRowIterator {
public:
    PsdRowIterator(const PsdDocument& document, BoundedReader file)
        : SequentialRowIterator(document), m_document(document), m_file(std::move(file)) {}

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    // Of each channel, by the table in front of the planes.
    std::vector<std::uint64_t> readPlaneSizes(ByteCursor& input) const;

    const PsdDocument& m_document;
    const BoundedReader m_file;
    std::vector<PsdPlane> m_planes;
    std::vector<std::uint8_t> m_stored; // one row of one plane
};

} // namespace Pictor
