// Stores graphs into strings and loads them from strings, and spells out stored bytes by hand.
#pragma once

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Testing/MemoryBytes.h"
#include "Testing/ThrownCause.h"

#include <string_view>

// An archive that stores into `file.bytes`.
struct TestWriter {
    bool store(const AObject& root, AArchive::StoreModelOptions options = {}) {
        options.m_blockWriter = &sections;
        return archive.StoreModel(&root, options);
    }
    std::string close() {
        archive.Close();
        return file.bytes;
    }

    TestFile file;
    MyArchive stream{&file, MyArchive::store | MyArchive::bNoFlushOnDelete};
    StreamBlockWriter sections{stream};
    std::shared_ptr<ArchiveClassMaps> maps = std::make_shared<ArchiveClassMaps>();
    AArchive archive{maps, &stream, nullptr};
};

// An archive over bytes that begin behind a header of that version.
struct TestReader {
    explicit TestReader(std::string bytes, int version = Archive::Version::Current)
        : file(std::move(bytes)), archive(maps, &stream, headerOf(version)) {}

    // Null if the load yields nothing, or an object of another class.
    template <class T> Owner<T> load(const AArchive::LoadModelOptions& options = {}) {
        GenericOwner root = archive.LoadModel(options, &isCorrupted);
        if (!root || !root.getClass()->isDerivedFrom(T::s_GetARunTimeClass())) return nullptr;
        return Owner<T>(static_cast<T*>(root.relinquish()));
    }
    // The cause of the Archive::Exception that a load throws, or NothingThrown.
    int loadFailure(const AArchive::LoadModelOptions& options = {}) {
        return thrownCause<Archive::Exception>([&] { archive.LoadModel(options, &isCorrupted); });
    }

    static std::shared_ptr<AArchiveHeader> headerOf(int version) {
        auto header = std::make_shared<AArchiveHeader>();
        header->m_Version = version;
        return header;
    }

    TestFile file;
    MyArchive stream{&file, MyArchive::load};
    std::shared_ptr<ArchiveClassMaps> maps = std::make_shared<ArchiveClassMaps>();
    AArchive archive;
    bool isCorrupted = false;
};

// Without a header.
inline std::string stored(const AObject& root, const AArchive::StoreModelOptions& options = {}) {
    TestWriter writer;
    writer.store(root, options);
    return writer.close();
}

template <class T> Owner<T> storedAndLoaded(const T& root) {
    return TestReader(stored(root)).template load<T>();
}

// The pieces of FORMAT.md, written independently of the archive.
namespace spelled {

template <class T> std::string image(const T& value) { return bytesOfValue(value); }
inline std::string u8(std::uint8_t value) { return image(value); }
inline std::string u16(std::uint16_t value) { return image(value); }
inline std::string u32(std::uint32_t value) { return image(value); }
inline std::string f64(double value) { return image(value); }
inline std::string narrow(std::string_view text) {
    return u32(std::uint32_t(text.size())) + std::string(text);
}
inline std::string wide(std::string_view text) {
    std::string bytes = u32(std::uint32_t(text.size()));
    for (const char character : text) bytes += u16(std::uint16_t(character));
    return bytes;
}

// Type words are one data type, and at most one kind of pointer and of collection.
enum : std::uint32_t {
    Bool = 1,
    Char = 2,
    Int = 4,
    Float = 6,
    Double = 7,
    TChar = 8,
    Typedef = 13,
    Object = 14,
    Owned = 0x100,
    Plain = 0x300,
    Shared = 0x400,
    Fixed = 0x1000,
    Collection = 0x5000,
    String = 0x6000 | TChar,
    RefCount = 0x40000 | Int,
    InPlace = 0x80000,
};
constexpr std::uint32_t untagged = 0xFFFFFFFF;

inline std::string field(std::string_view name, std::uint32_t type) { return narrow(name) + u32(type); }

// The first reference to a class, with its definition.
struct NewClass {
    std::string name;
    std::uint16_t tag = 12;
    std::string base = u16(0);
    int schema = 0;
    std::vector<std::string> fields = {};
    std::string upgrades = u32(0);
};
inline std::string define(const NewClass& cls) {
    std::string bytes =
        u16(0x8000 | cls.tag) + u16(0) + u16(std::uint16_t(cls.name.size())) + cls.name + cls.base;
    bytes += u32(std::uint32_t(cls.schema)) + u32(std::uint32_t(cls.fields.size()));
    for (const std::string& description : cls.fields) bytes += description;
    return bytes + cls.upgrades;
}

} // namespace spelled
