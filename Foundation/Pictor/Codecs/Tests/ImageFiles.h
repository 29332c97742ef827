// What the tests of all codecs need: a session that knows the codecs, files and streams of known bytes,
// pictures to compare, and the check that no damage to a file does harm.
#pragma once

#include "Pictor/Codecs/CodecInterfaces.h"
#include "Pictor/Codecs/CodecProperties.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/DataStream.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>
#include <unistd.h>

namespace Pictor {

inline std::string testPath(const std::string& name) {
    return std::string(std::getenv("TMPDIR")) + "/" + name;
}

inline FileSpecifier specifierOf(const std::string& path) {
    return FileSpecifier(StringBuffer(std::u16string(path.begin(), path.end())));
}

inline FileSpecifier fileOf(const std::string& name, const Bytes& bytes) {
    std::ofstream(testPath(name), std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    return specifierOf(testPath(name));
}

inline Bytes bytesOf(const std::string& name) {
    std::ifstream file(testPath(name), std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

class CodecTest : public testing::Test {
protected:
    CodecTest() { registerCodecsWith(*initializeSession(specifierOf(testPath("paging")), 0)); }
    ~CodecTest() override {
        destroySession();
        unregisterCodecs(-1);
    }
};

class MemoryStream : public SeekableDataStreamInterface {
public:
    explicit MemoryStream(Bytes content = {}) : bytes(std::move(content)) {}

    void read(int count, void* destination, int& delivered) override {
        delivered =
            int(std::min<std::size_t>(std::size_t(count), bytes.size() - std::min(position, bytes.size())));
        if (delivered > 0) std::copy_n(&bytes[position], delivered, static_cast<std::uint8_t*>(destination));
        position += std::size_t(delivered);
        if (delivered == 0) delivered = -1;
    }
    bool write(int count, const void* source) override {
        bytes.resize(std::max(bytes.size(), position + std::size_t(count)));
        std::copy_n(static_cast<const std::uint8_t*>(source), count,
                    bytes.begin() + std::ptrdiff_t(position));
        position += std::size_t(count);
        return true;
    }
    bool setMode(StreamMode) override { return true; }
    bool rewind() override { return position = 0, true; }
    void close() override {}
    std::int64_t seek(std::int64_t offset, SeekOrigin origin) override {
        const std::size_t from = origin == SeekOrigin::End     ? bytes.size()
                                 : origin == SeekOrigin::Start ? 0
                                                               : position;
        position = std::size_t(std::int64_t(from) + offset);
        return std::int64_t(position);
    }
    void open(const FileSpecifier&, bool) override {}

    Bytes bytes;
    std::size_t position = 0;
};

inline Rows rowsOf(const RowProviderPtr& rows) { return rows ? readRows(*rows) : Rows(); }

// Opens and reads the bytes, and reads all rows, whatever is in them. Answers whether there was an image.
inline bool readsAnImage(const Bytes& bytes, CodecKind codecKind) {
    MemoryStream stream(bytes);
    try {
        const FileReadDescriptor file(&stream, codecByKind(codecKind));
        file.properties();
        const RowProviderPtr rows = file.createRowProvider();
        DataBuffer row(int(rows->rowBytes()));
        while (rows->rowsLeft() > 0) rows->nextRow(row);
        return true;
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return false;
    }
}

// Cuts the file at every length and changes some of its bytes, again and again.
inline void expectNoHarmFromDamage(const Bytes& bytes, CodecKind codecKind) {
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(readsAnImage(bytes, codecKind));
    for (std::size_t length = 0; length < bytes.size(); ++length)
        readsAnImage(Bytes(bytes.begin(), bytes.begin() + std::ptrdiff_t(length)), codecKind);
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        Bytes damaged = bytes;
        for (unsigned changes = 1 + random() % 4; changes > 0; --changes)
            damaged[random() % (random() % 2 ? damaged.size() : std::min<std::size_t>(damaged.size(), 64))] =
                std::uint8_t(random() % 3 ? random() : 255);
        readsAnImage(damaged, codecKind);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
}

} // namespace Pictor
