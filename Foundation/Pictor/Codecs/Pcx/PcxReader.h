#pragma once

#include "Pictor/Codecs/Framework/SimpleCodec.h"
#include "Pictor/Codecs/Pcx/PcxFormat.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

struct PcxHeader : FrameDescription {
    // Looks at the signature and the depth only. Two planes of one bit do not pass, though `read` takes them.
    static FileTest test(const BoundedReader& file);
    // Anything but FileReadable means that the file must not be opened.
    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    Pcx::Encoding encoding = Pcx::Encoding::None;
    int planes = 0;
    int planeBits = 0;
    std::size_t lineBytes = 0;
    std::uint16_t dpiX = 0, dpiY = 0;
    bool isInverted = false;              // bits have to be complemented
    std::vector<std::uint8_t> grayLevels; // of a gray image, by index

private:
    void readPalette(const BoundedReader& file, const std::uint8_t* header);
    void chooseIndexModel(bool isMarkedGray);
};

class PcxRowIterator : public SequentialRowIterator {
public:
    PcxRowIterator(const PcxHeader& header, BoundedReader file);

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    bool readEncodedLine(std::uint8_t* line);
    void combinePlanes(std::uint8_t* pixels);
    std::uint8_t* lineOf(int plane) { return &m_lines[std::size_t(plane) * m_lineRoom]; }

    const PcxHeader& m_header;
    ByteCursor m_input;
    const std::size_t m_pixelBytes; // of a line
    const std::size_t m_lineRoom;   // enough for those and for what the file stores
    std::vector<std::uint8_t> m_lines;
    // A run may go on in the next line.
    std::size_t m_runLeft = 0;
    std::uint8_t m_runByte = 0;
};

using PcxReadFile = SimpleReadFile<PcxHeader, PcxRowIterator>;

} // namespace Pictor
