/*
 * Turns reads at arbitrary offsets into seeks and reads on a shared stream. Offsets count from
 * `m_start`, so a slice is a copy with another start and size. `readSome` does the work, and the
 * other reads differ in what they do about missing bytes: refuse, pad with zeros or shorten the
 * result.
 */
#include "Pictor/Codecs/Streams/BoundedReader.h"

#include "Pictor/Codecs/Streams/FormatStreamIo.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

std::shared_ptr<SeekableDataStreamInterface> opened(const FileSpecifier& file) {
    if (file.kind() != FileSpecifier::file) return nullptr;
    try {
        return std::make_shared<FormatStreamIo>(file);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return nullptr;
    }
}

} // namespace

BoundedReader::BoundedReader(const FileSpecifier& file) : BoundedReader(opened(file)) {}

BoundedReader::BoundedReader(std::shared_ptr<SeekableDataStreamInterface> stream)
    : m_stream(std::move(stream)) {
    // A failed seek gives a negative number, which becomes size 0: open, but without bytes.
    if (m_stream) m_size = std::uint64_t(std::max<std::int64_t>(m_stream->seek(0, SeekOrigin::End), 0));
}

BoundedReader::BoundedReader(SeekableDataStreamInterface& stream)
    : BoundedReader(std::shared_ptr<SeekableDataStreamInterface>(std::shared_ptr<void>(), &stream)) {}

BoundedReader BoundedReader::slice(std::uint64_t offset, std::uint64_t count) const {
    BoundedReader part = *this;
    // Limiting the offset first keeps the subtraction below from wrapping. Of 100 bytes,
    // `slice(90, 50)` has 10 and `slice(150, 5)` none.
    offset = std::min(offset, m_size);
    part.m_start += offset;
    part.m_size = std::min(count, m_size - offset);
    return part;
}

std::size_t BoundedReader::readSome(std::uint64_t offset, std::size_t count, void* destination) const {
    if (offset >= m_size) return 0;
    count = std::min(count, m_size - offset);
    const auto position = std::int64_t(m_start + offset);
    // Copies move the same stream, so its position is set anew for every read.
    if (m_stream->seek(position, SeekOrigin::Start) != position) return 0;
    constexpr std::size_t largestPiece = 1 << 30; // streams count in int
    std::size_t done = 0;
    while (done < count) {
        int delivered = 0;
        m_stream->read(int(std::min(count - done, largestPiece)), static_cast<char*>(destination) + done,
                       delivered);
        // Stops at the end or on an error, as no progress would loop forever.
        if (delivered < 1) break;
        done += std::size_t(delivered);
    }
    return done;
}

bool BoundedReader::readPadded(std::uint64_t offset, std::size_t count, void* destination) const {
    const std::size_t delivered = readSome(offset, count, destination);
    std::fill_n(static_cast<char*>(destination) + delivered, count - delivered, 0);
    return delivered == count;
}

std::optional<std::vector<std::uint8_t>> BoundedReader::readBlock(std::uint64_t offset,
                                                                  std::uint64_t count) const {
    if (!holds(offset, count)) return {};
    std::vector<std::uint8_t> block(count);
    if (!read(offset, count, block.data())) return {};
    return block;
}

std::string BoundedReader::readText(std::uint64_t offset, std::uint64_t count) const {
    // The slice limits the count before memory is taken.
    std::string text(slice(offset, count).size(), '\0');
    text.resize(readSome(offset, text.size(), text.data()));
    return text;
}

} // namespace Pictor
