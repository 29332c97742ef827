// The OpenEXR library on a file that cannot be trusted. Only this folder's sources include this header.
#pragma once

#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Pixels/Geometry.h"
#include "Pictor/Session/FileTest.h"

#include <ImfHeader.h>
#include <ImfIO.h>
#include <mutex>

namespace Pictor {

// Has a position of its own, so each object of the library gets its own stream. Throws as the library does.
class ExrStream : public Imf::IStream {
public:
    explicit ExrStream(BoundedReader file) : IStream("image"), m_input(std::move(file)) {}

    bool read(char bytes[], int count) override;
    std::uint64_t tellg() override { return m_input.position(); }
    void seekg(std::uint64_t position) override { m_input.seek(position); }

private:
    ByteCursor m_input;
};

// What the header of a file says; of several parts the first counts.
struct ExrFile {
    // The members are valid only after this has returned FileReadable.
    FileTest open(BoundedReader file);

    Size2i size() const { return {levelWidths.front(), levelHeights.front()}; }
    int frameCount() const { return int(otherChannels.size()) + (compositeChannels.empty() ? 0 : 1); }

    BoundedReader content;
    mutable std::mutex reading; // held for each read of `content` by row iterators, which use several threads
    Imf::Header header;
    bool isTiled = false;
    bool isMultiPart = false;
    bool isDeep = false; // any number of samples a pixel, which the library flattens
    // Of the stored levels, the full size first.
    std::vector<int> levelWidths, levelHeights;
    // Names in their order: those among R, G, B, A, Y, RY and BY, and all others.
    std::vector<std::string> compositeChannels, otherChannels;
};

} // namespace Pictor
