/*
 * Manages the streams and the header behind an archive. While a graph is held in memory,
 * getContentsArchive returns the memory stream in place of the archive's own, so code that reads
 * or writes contents needs no case for it. makeMemoryFile comes first, then openMemoryStream, and
 * dropMemoryStream or Cleanup ends the detour. Failures go through `fail`, which adds the file's
 * name.
 */
#include "Bedrock/Archive/Graph/AArchiveImpl.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include <limits>

AArchiveImpl::AArchiveImpl(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* contents,
                           MyArchive* format, std::shared_ptr<AArchiveHeader> header)
    : m_format(format), m_header(std::move(header)), m_classMaps(std::move(classMaps)),
      m_useBlobs(m_header && m_header->m_Version >= Archive::Version::Blobs) {
    // Comes last because a contents stream for storing turns blobs on, whatever the header's
    // version gave.
    setContents(contents);
}

AArchiveImpl::~AArchiveImpl() { Cleanup(); }

// Null keeps the former direction, which is storing in a new archive.
void AArchiveImpl::setContents(MyArchive* contents) {
    m_contents = contents;
    if (!contents) return;
    m_isLoading = contents->IsLoading();
    if (IsStoring()) m_useBlobs = true;
}

AString AArchiveImpl::getFileName() const {
    return m_contents ? AString(m_contents->getFileName()) : AString();
}

int AArchiveImpl::getVersion() const {
    if (!m_header) fail(Archive::BadHeader, "the archive has no header");
    return m_header->m_Version;
}

void AArchiveImpl::StoreCharString(const char* text, ArchiveStream stream) {
    const std::size_t length = std::strlen(text);
    if (length > std::numeric_limits<std::uint32_t>::max()) fail(Archive::SoftwareProblem);
    MyArchive& target = getStream(stream);
    target << std::uint32_t(length);
    target.Write(text, std::uint32_t(length));
}

void AArchiveImpl::LoadCharString(Arr<char>& text, ArchiveStream stream) {
    MyArchive& source = getStream(stream);
    std::uint32_t length = 0;
    source >> length;
    // A damaged length is caught before memory is allocated for it. The bound is strict so that
    // the length plus the terminator still fits an int.
    if (length < std::uint32_t(std::numeric_limits<int>::max()) && source.canDeliver(length)) {
        text.resize(int(length) + 1);
        text.last() = '\0';
        if (source.Read(text.data(), length) == length) return;
    }
    fail(Archive::CorruptData,
         AString().format("AArchiveImpl::LoadCharString: file is too short to read string with size=%u",
                          length));
}

CFile& AArchiveImpl::makeMemoryFile() {
    dropMemoryStream();
    m_memoryFile = std::make_unique<MemFileHandle>();
    return *m_memoryFile->getFile();
}

void AArchiveImpl::openMemoryStream() {
    CFile* const file = m_memoryFile->getFile();
    file->SeekToBegin();
    const bool isUnbuffered = IsLoading() && DebugModes::UnbufferedMyArchiveOnLoad.isSet();
    m_memoryStream =
        std::make_unique<MyArchive>(file, IsLoading() ? MyArchive::load : MyArchive::bNoFlushOnDelete,
                                    isUnbuffered ? 0 : MyArchive::DefaultBufferSize);
}

void AArchiveImpl::dropMemoryStream() noexcept {
    // The stream goes first because it works on the file.
    m_memoryStream.reset();
    m_memoryFile.reset();
}

void AArchiveImpl::Cleanup() noexcept {
    dropMemoryStream();
    // A load keeps its header, so that further models can be read under the same version.
    if (IsStoring()) m_header.reset();
}

void AArchiveImpl::Close() {
    if (m_memoryFile) return dbgAssertionFailed(); // called from within a store or a load
    Cleanup();
    if (m_contents) m_contents->Close();
}

// Unlike Close, it may be called with a memory stream still open, as after a failure in the middle
// of a store.
void AArchiveImpl::Abort() {
    Cleanup();
    if (m_contents) m_contents->Abort();
}

void AArchiveImpl::fail(Archive::Cause cause, const AString& detail, SourcePlace place) const {
    Archive::throwException(cause, detail, getFileName(), place);
}

void AArchiveImpl::refuseMisplaced(const ADDEntry& pointer, const ARuntimeClass& cls) const {
    const AString problem = AString().format("%s cannot %s an object of class %s", pointer.getName(),
                                             pointer.IsOwner() ? "own" : "point to", cls.getQualifiedName());
    // It throws only when neither class is doubtful; one doubtful class is enough for the warning,
    // after which control returns to the caller.
    if (!m_classMaps->isDoubtful(&cls) && !m_classMaps->isDoubtful(pointer.GetRefClass()))
        fail(Archive::CorruptData, problem);
    dbgWarn(/*line=*/0, getFileName(), problem + ", and it is dropped"); // once for each file
}
