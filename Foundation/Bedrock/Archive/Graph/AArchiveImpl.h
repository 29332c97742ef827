// What stands behind an `AArchive`, whose header gives the contracts: the streams, the header and the class
// maps. It frames the sections of a stream; `GraphStorer` and `GraphLoader` write and read what is inside
// them and hold the state of one store or load.
#pragma once

#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

class ADDEntry;
class ARuntimeClass;
class CFile;
class MemFileHandle;

enum class ArchiveStream { Contents, Format };

// What a pointer is stored as when it holds no object's tag.
namespace Archive::Tag {
inline constexpr std::uint32_t Null = 0;
inline constexpr std::uint32_t Unreferenceable = 0xFFFFFFFF; // an owned object that nothing else can point to
} // namespace Archive::Tag

class AArchiveImpl {
public:
    BEDROCK_CLASS_ALLOCATION

    using StoreModelOptions = AArchive::StoreModelOptions;
    using LoadModelOptions = AArchive::LoadModelOptions;

    // Embedded objects, containers in containers and class definitions nest at most this deep.
    static constexpr int s_maxDepth = 1000;

    AArchiveImpl(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* contents, MyArchive* format,
                 std::shared_ptr<AArchiveHeader> header);
    AArchiveImpl(const AArchiveImpl&) = delete;
    AArchiveImpl& operator=(const AArchiveImpl&) = delete;
    virtual ~AArchiveImpl();

    bool IsLoading() const { return m_isLoading; }
    bool IsStoring() const { return !m_isLoading; }
    bool IsCharConverting() const { return m_isCharConverting; }
    bool useBlobs() const { return m_useBlobs; }
    bool HasFormatArchive() const { return m_format != m_contents; }
    MyArchive* getContentsArchive() const { return m_memoryStream ? m_memoryStream.get() : m_contents; }
    MyArchive* getFormatArchive() const { return HasFormatArchive() ? m_format : getContentsArchive(); }
    // Throws Archive::SoftwareProblem if the archive lacks that stream.
    MyArchive& getStream(ArchiveStream stream) const {
        MyArchive* const chosen = stream == ArchiveStream::Format ? getFormatArchive() : getContentsArchive();
        if (!chosen) fail(Archive::SoftwareProblem);
        return *chosen;
    }
    void setFormatArchive(MyArchive* format) { m_format = format; }
    void setContents(MyArchive* contents);
    const std::shared_ptr<ArchiveClassMaps>& getClassMaps() const { return m_classMaps; }
    void setClassMaps(std::shared_ptr<ArchiveClassMaps> classMaps) { m_classMaps = std::move(classMaps); }
    AString getFileName() const;

    void StoreHeader(const void* applicationData, std::uint32_t size);
    std::shared_ptr<AArchiveHeader> LoadHeader(void* applicationData, std::uint32_t size);
    const std::shared_ptr<AArchiveHeader>& getHeader() const { return m_header; }
    void ForgetHeader() { m_header.reset(); }
    // The header's version. Throws Archive::BadHeader if there is no header.
    int getVersion() const;

    bool StoreModel(const AObject* root, const StoreModelOptions& options);
    bool StoreModel(const void* root, const ARuntimeClass* rootClass, const StoreModelOptions& options);
    void StoreRaw(const void* bytes, std::uint32_t size, const StoreModelOptions& options);
    GenericOwner LoadModel(const LoadModelOptions& options, bool* corrupted, const ARuntimeClass* rootClass,
                           Archive::ByteBucket* bucket);
    bool EatModel(const LoadModelOptions& options, bool* corrupted, const ARuntimeClass* rootClass,
                  Archive::ByteBucket* bucket);

    // Narrow text as its length in 32 bits and its bytes. LoadCharString adds the terminator.
    void StoreCharString(const char* text, ArchiveStream stream);
    void LoadCharString(Arr<char>& text, ArchiveStream stream);

    // Ends a store or a load, complete or not: drops the stream in memory, and after a store the header.
    void Cleanup() noexcept;
    void Close();
    void Abort();

    // Throws an Archive::Exception that names this archive's file.
    [[noreturn]] void fail(Archive::Cause cause, const AString& detail = {},
                           SourcePlace place = SourcePlace::current()) const;
    // The same for an object of a class to which the pointer must not lead. Only warns, and then the caller
    // drops the object, if either class may have been taken for another of its name.
    void refuseMisplaced(const ADDEntry& pointer, const ARuntimeClass& cls) const;

private:
    class SectionReader;

    bool storeSection(const void* root, const ARuntimeClass* rootClass, const StoreModelOptions& options);
    void emitMemoryStream(const StoreModelOptions& options);
    GenericOwner privateLoadModel(SectionReader& section, const ARuntimeClass* rootClass,
                                  Archive::ByteBucket* bucket);
    CFile& makeMemoryFile();
    void openMemoryStream();
    void dropMemoryStream() noexcept;

    MyArchive* m_contents = nullptr;
    MyArchive* m_format;
    std::shared_ptr<AArchiveHeader> m_header;
    std::shared_ptr<ArchiveClassMaps> m_classMaps;
    std::unique_ptr<MemFileHandle> m_memoryFile; // holds a byte-counted graph while it is stored or loaded
    std::unique_ptr<MyArchive> m_memoryStream;
    bool m_isLoading = false;
    bool m_isCharConverting = false;
    bool m_useBlobs;
};

// Counts one level of nesting for its scope. Throws `cause` instead of passing `limit`.
class NestingLevel {
public:
    NestingLevel(int& depth, const AArchiveImpl& archive, Archive::Cause cause = Archive::CorruptData,
                 int limit = AArchiveImpl::s_maxDepth)
        : m_depth(depth) {
        if (depth >= limit) archive.fail(cause, "nested too deeply");
        ++depth;
    }
    NestingLevel(const NestingLevel&) = delete;
    NestingLevel& operator=(const NestingLevel&) = delete;
    ~NestingLevel() { --m_depth; }

private:
    int& m_depth;
};
