/*
 * Reads and writes compound files through libgsf, whose functions are looked up at run time. For
 * reading, `StgOpenStorage` opens the file, measures its directory and wraps libgsf's root in a
 * counted storage; `OpenStream` then walks the tree by name and returns a `CFile` with a position
 * of its own, which `COleStreamFile` forwards to. For writing, `writeCompoundFile` builds the
 * whole file in memory, creating sub-storages as stream names need them, and replaces the target
 * only after all of it has succeeded. References to libgsf's objects are held in smart pointers,
 * so early returns release them.
 */
#include "Platform/Files/CompoundFile.h"

#include "Platform/Base/LastError.h"
#include "Platform/Base/LazyLibrary.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <gsf/gsf-infile-impl.h>
#include <gsf/gsf.h>
#include <map>
#include <ranges>
#include <set>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct Gsf : platform::LazyLibrary {
    Gsf() : LazyLibrary("libgsf-1.so.114") {
        // Without the library there is nothing to initialize. The entry points test `isLoaded`
        // before they use any function.
        if (!isLoaded()) return;
        gsf_init();
        // A damaged file is reported to our caller, not on the terminal.
        const auto ignore = [](const gchar*, GLogLevelFlags, const gchar*, gpointer) {};
        for (const char* const domain : {"libgsf", "libgsf:msole"})
            g_log_set_handler(domain, G_LOG_LEVEL_MASK, ignore, nullptr);
    }
    LAZY_FUNCTION(g_log_set_handler);
    LAZY_FUNCTION(g_object_set_data_full);
    LAZY_FUNCTION(g_object_unref);
    LAZY_FUNCTION(gsf_init);
    LAZY_FUNCTION(gsf_input_stdio_new_FILE);
    LAZY_FUNCTION(gsf_input_size);
    LAZY_FUNCTION(gsf_input_seek);
    LAZY_FUNCTION(gsf_input_read);
    LAZY_FUNCTION(gsf_infile_msole_new);
    LAZY_FUNCTION(gsf_infile_num_children);
    LAZY_FUNCTION(gsf_infile_name_by_index);
    LAZY_FUNCTION(gsf_output_memory_new);
    LAZY_FUNCTION(gsf_output_memory_get_bytes);
    LAZY_FUNCTION(gsf_output_size);
    LAZY_FUNCTION(gsf_output_write);
    LAZY_FUNCTION(gsf_output_close);
    LAZY_FUNCTION(gsf_outfile_msole_new);
    LAZY_FUNCTION(gsf_outfile_new_child);
};

const Gsf& gsf() {
    // Constructed at the first call, once even with several threads, so `gsf_init` runs before any
    // other function of the library.
    static const Gsf library;
    return library;
}

struct Unreference {
    void operator()(void* object) const { gsf().g_object_unref(object); }
};
template <class T> using Reference = std::unique_ptr<T, Unreference>;

// Null for a damaged child. The function of libgsf for this also reports it on the terminal.
Reference<GsfInput> childOf(GsfInfile* folder, int index) {
    // A GObject starts with a pointer to its class structure, which holds the virtual functions.
    // The null argument of the call below drops the library's reason for a failure.
    const auto* const type =
        reinterpret_cast<const GsfInfileClass*>(reinterpret_cast<GTypeInstance*>(folder)->g_class);
    return Reference<GsfInput>(type->child_by_index(folder, index, nullptr));
}

// Reads one stream of a storage. The position is kept here and libgsf is told it before each read,
// so seeking touches nothing but `m_position`.
class StreamReader final : public CFile {
public:
    StreamReader(Reference<GsfInput> input, const TCHAR* name) : m_input(std::move(input)) {
        m_strFileName = name;
    }

    UInt64 GetPosition() const override { return m_position; }
    UInt64 GetLength() const override { return UInt64(gsf().gsf_input_size(m_input.get())); }

    UInt64 Seek(Int64 offset, UINT from) override {
        UInt64 origin = 0;
        if (from == current) origin = m_position;
        if (from == end) origin = GetLength();
        // A negative offset works by wrapping: 10 with -4 gives 6, while 3 with -4 gives a number
        // that is negative as `Int64` and is refused. A target beyond the end is allowed.
        const UInt64 target = origin + UInt64(offset);
        if (Int64(target) < 0) AfxThrowFileException(CFileException::badSeek, -1, m_strFileName);
        return m_position = target;
    }

    UINT Read(void* buffer, UINT count) override {
        // libgsf's read delivers the full count or fails, so the count is cut to what is left: at
        // 90 of 100 bytes, 20 become 10. The inner minimum gives 0 for a position beyond the end,
        // where the subtraction would wrap.
        count = UINT(std::min<UInt64>(count, GetLength() - std::min(m_position, GetLength())));
        if (count == 0) return 0;
        // `gsf_input_seek` returns true for failure, `gsf_input_read` returns null. The position
        // advances only after both have succeeded.
        if (gsf().gsf_input_seek(m_input.get(), gsf_off_t(m_position), G_SEEK_SET) ||
            !gsf().gsf_input_read(m_input.get(), count, static_cast<guint8*>(buffer)))
            AfxThrowFileException(CFileException::invalidFile, -1, m_strFileName);
        m_position += count;
        return count;
    }

    void Write(const void*, UINT) override {
        AfxThrowFileException(CFileException::accessDenied, STG_E_INVALIDFUNCTION, m_strFileName);
    }

private:
    Reference<GsfInput> m_input;
    UInt64 m_position = 0;
};

constexpr TCHAR storageSeparator = u'/';

// STGM_READ is 0 and cannot be tested for, so a mode is for reading when neither of these bits is
// set.
bool writes(DWORD mode) { return mode & (STGM_WRITE | STGM_READWRITE); }

class RootStorage final : public IStorage {
public:
    RootStorage(Reference<GsfInfile> root, CString path) : m_root(std::move(root)), m_path(std::move(path)) {}

    CString filePath() const override { return m_path; }

    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override {
        // The count is copied because the member no longer exists after `delete this`.
        const ULONG remaining = --m_references;
        if (remaining == 0) delete this;
        return remaining;
    }

    HRESULT OpenStream(const TCHAR* name, DWORD mode, std::unique_ptr<CFile>& stream) override {
        if (writes(mode)) return STG_E_INVALIDFUNCTION;
        Reference<GsfInput> input;
        const HRESULT result = findStream(m_root.get(), name, input);
        if (result == S_OK) stream = std::make_unique<StreamReader>(std::move(input), name);
        return result;
    }

private:
    // Finds a stream by matching one entry name at the front of the path and recursing with the
    // rest. For "Global/Latest", the entry "Global" leaves "/Latest", and the search goes on in
    // that storage for "Latest". Once a storage has matched, its result is final, even if it is
    // "not found".
    static HRESULT findStream(GsfInfile* storage, const CString& path, Reference<GsfInput>& stream) {
        const int count = gsf().gsf_infile_num_children(storage);
        for (int i = 0; i < count; ++i) {
            const CString name(gsf().gsf_infile_name_by_index(storage, i));
            const int length = name.GetLength();
            // An empty name would match the front of any path.
            if (length == 0 || path.Left(length).CompareNoCase(name) != 0) continue;
            const CString rest = path.Mid(length);
            // An entry "Glob" also matches the front of "Global/Latest", but leaves "al/Latest"
            // and is passed over here.
            if (!rest.IsEmpty() && rest[0] != storageSeparator) continue;
            Reference<GsfInput> child = childOf(storage, i);
            if (!child) return STG_E_UNKNOWN;
            auto* const folder = reinterpret_cast<GsfInfile*>(child.get());
            // libgsf gives -1 children for a stream, and 0 or more for a storage, which may be
            // empty.
            const bool isStorage = gsf().gsf_infile_num_children(folder) >= 0;
            if (isStorage && !rest.IsEmpty()) return findStream(folder, rest.Mid(1), stream);
            // A storage cannot be opened as a stream, and a stream has nothing below it, so the
            // search continues with the next entry.
            if (isStorage || !rest.IsEmpty()) continue;
            stream = std::move(child);
            return S_OK;
        }
        return STG_E_FILENOTFOUND;
    }

    Reference<GsfInfile> m_root;
    std::atomic<ULONG> m_references = 1;
    const CString m_path;
};

// libgsf follows the entries of the directory by recursion, so a very long one would overflow the stack. This
// measures it first, and leaves every other check to libgsf.
//
// Sector n lies at (n + 1) times the sector size. The allocation table gives the successor of each sector.
// The sectors of that table are listed in the header, and beyond 109 of them in list sectors, which each end
// in the number of the next. Numbers are little-endian, of 32 bits.
bool hasBearableDirectory(int file) {
    constexpr UInt64 sectorShiftField = 0x1E, directoryField = 0x30, firstListField = 0x44,
                     tableSectorsField = 0x4C;
    constexpr UInt64 tableSectorsInHeader = 109, entrySize = 128, mostEntries = 4096;
    constexpr std::uint32_t none = 0xFFFFFFFF;
    // A failed or short read gives `none`, which ends the walk below without a refusal.
    const auto numberAt = [file](UInt64 offset) {
        std::uint32_t number = 0;
        return pread(file, &number, sizeof number, off_t(offset)) == sizeof number ? number : none;
    };
    const unsigned shift = numberAt(sectorShiftField) & 0xFFFF;
    // These are sectors of 512 and 4096 bytes, with 128 and 1024 numbers each. The test also keeps
    // the shifts below within the width of their types.
    if (shift != 9 && shift != 12) return false;
    const UInt64 perSector = (1u << shift) / 4;
    // With sectors of 512 bytes, number 5 of sector 2 lies at 3 * 512 + 4 * 5 = 1556.
    const auto numberIn = [&](UInt64 sector, UInt64 index) {
        return numberAt(((sector + 1) << shift) + 4 * index);
    };
    const auto tableSector = [&](UInt64 index) {
        if (index < tableSectorsInHeader) return numberAt(tableSectorsField + 4 * index);
        std::uint32_t list = numberAt(firstListField);
        // With 128 numbers in a sector, a list sector names 127 table sectors and then the next
        // list sector. Index 300 becomes 191, then 64 after one step, so it is entry 64 of the
        // second list sector.
        for (index -= tableSectorsInHeader; index >= perSector - 1; index -= perSector - 1)
            list = numberIn(list, perSector - 1);
        return numberIn(list, index);
    };
    struct stat status;
    if (fstat(file, &status) != 0) return false;
    const UInt64 sectorCount = UInt64(status.st_size) >> shift;
    UInt64 size = 0;
    // Follows the chain of the directory's sectors. A sector's successor is at its own number in
    // the table, so for sector 300 with 128 numbers each it is entry 44 of table sector 2. Numbers
    // from 0xFFFFFFFA up, `none` among them, end the chain.
    for (UInt64 sector = numberAt(directoryField); sector < 0xFFFFFFFA;
         sector = numberIn(tableSector(sector / perSector), sector % perSector)) {
        size += 1u << shift;
        // The limit is 4096 * 128 = 524288 bytes, or 1024 sectors of 512, and it also stops a
        // chain that runs in a circle. Testing the sector before its successor is looked up keeps
        // the index into the table bounded by the size of the file.
        if (sector >= sectorCount || size > mostEntries * entrySize) return false;
    }
    return true;
}

// A second stream for libgsf, which closes it. Null, with the last error set, on failure.
FILE* openStream(const CFile& file) {
    // The duplicate has its own lifetime: closing the stream leaves the handle of `file` open.
    // Programs started later do not inherit it.
    const int descriptor = fcntl(platform::descriptorOf(file.m_hFile), F_DUPFD_CLOEXEC, 0);
    FILE* const stream = descriptor < 0 ? nullptr : fdopen(descriptor, "rb");
    if (stream) return stream;
    // `fdopen` takes over the descriptor only when it succeeds.
    if (descriptor >= 0) close(descriptor);
    SetLastError(ERROR_TOO_MANY_OPEN_FILES);
    return nullptr;
}

} // namespace

HRESULT StgOpenStorage(const TCHAR* path, DWORD mode, IStorage** storage) {
    *storage = nullptr;
    if (writes(mode)) return STG_E_INVALIDFUNCTION;
    if (!gsf().isLoaded()) return STG_E_UNKNOWN;
    auto file = std::make_unique<CFile>(); // opened as every other file is, so that sharing modes hold
    const UINT sharing = mode & STGM_PRIORITY ? CFile::shareDenyNone : CFile::shareDenyWrite;
    FILE* const stream = file->Open(path, CFile::modeRead | sharing) ? openStream(*file) : nullptr;
    // Error 2, file not found, becomes 0x80030002, which is STG_E_FILENOTFOUND.
    if (!stream) return HRESULT(0x80030000 | GetLastError()); // the low codes of storages are those of files
    const Reference<GsfInput> input(gsf().gsf_input_stdio_new_FILE("model", stream, /*keep_open=*/false));
    if (!input) {
        // Without an input object nobody else closes the stream.
        fclose(stream);
        return STG_E_UNKNOWN;
    }
    // The check reads with `pread`, which leaves the position shared with libgsf's stream where it
    // was.
    if (!hasBearableDirectory(fileno(stream))) return STG_E_INVALIDHEADER;
    // The file ends after libgsf's stream, and with it the sharing mode.
    gsf().g_object_set_data_full(reinterpret_cast<GObject*>(input.get()), "file", file.release(),
                                 [](gpointer opened) { delete static_cast<CFile*>(opened); });
    // The input owns the `CFile` by now, so a failure here releases both.
    Reference<GsfInfile> root(gsf().gsf_infile_msole_new(input.get(), nullptr));
    if (!root) return STG_E_INVALIDHEADER;
    *storage = new RootStorage(std::move(root), GetFullPathNameW(path));
    return S_OK;
}

BOOL COleStreamFile::OpenStream(IStorage* storage, const TCHAR* name, DWORD mode, CFileException* error) {
    // Dropped first, so that a failed call does not leave the previous stream open.
    m_stream.reset();
    const HRESULT result = storage ? storage->OpenStream(name, mode, m_stream) : HRESULT(E_INVALIDARG);
    if (result == S_OK) {
        m_strFileName = storage->filePath();
        m_stream->SetFilePath(m_strFileName);
    } else if (error) {
        error->m_cause =
            result == STG_E_FILENOTFOUND ? CFileException::fileNotFound : CFileException::genericException;
        error->m_lOsError = result;
        // The error names the stream that was asked for, not the compound file.
        error->m_strFileName = name;
    }
    return result == S_OK;
}

// The forwarding functions go through here, so using the object before a successful `OpenStream`
// or after `Close` throws instead of following a null pointer.
CFile& COleStreamFile::stream() const {
    if (!m_stream) AfxThrowFileException(CFileException::invalidFile, ERROR_INVALID_HANDLE, m_strFileName);
    return *m_stream;
}

namespace {

struct LessInAnyCase {
    bool operator()(const CString& a, const CString& b) const { return a.CompareNoCase(b) < 0; }
};

// The storages of a new file by their paths; that of the root is empty.
using NewStorages = std::map<CString, Reference<GsfOutfile>, LessInAnyCase>;

// Also makes the storages on the way.
GsfOutput* newChild(NewStorages& storages, const CString& path, bool isStorage) {
    // "Global/Latest" splits at 6 into the parent "Global" and the name "Latest". Without a
    // separator the result is -1, which gives the empty path of the root and the whole text as
    // name.
    const int separator = path.ReverseFind(storageSeparator);
    const CString parentPath = path.Left(std::max(separator, 0));
    // Creates an empty entry for an unknown parent. The reference stays valid while the recursion
    // adds more entries, because a map does not move its elements.
    Reference<GsfOutfile>& parent = storages[parentPath];
    if (!parent)
        parent.reset(reinterpret_cast<GsfOutfile*>(newChild(storages, parentPath, /*isStorage=*/true)));
    const std::string name = platform::utf8(path.Mid(separator + 1).GetString());
    return gsf().gsf_outfile_new_child(parent.get(), name.c_str(), isStorage);
}

} // namespace

bool platform::writeCompoundFile(const TCHAR* path, std::span<const NamedStream> streams) {
    if (refusesAsTooLong(path)) return false;
    if (!gsf().isLoaded()) return refuse(ERROR_MOD_NOT_FOUND);
    constexpr UInt64 longestFile = 0xFFFFFFFF; // that libgsf can open again
    std::set<CString, LessInAnyCase> names;
    UInt64 contentSize = 0;
    for (const NamedStream& stream : streams) {
        if (!names.insert(stream.name).second) return refuse(ERROR_INVALID_PARAMETER);
        contentSize += stream.content.size();
    }
    // The sizes are added up first, so an oversized request is refused before memory is spent on
    // it.
    if (contentSize > longestFile) return refuse(errorFromErrno(EFBIG)); // before it is copied

    const Reference<GsfOutput> memory(gsf().gsf_output_memory_new());
    NewStorages storages;
    // The root must be there before `newChild` runs, since its recursion towards shorter paths
    // ends at the empty one.
    storages[u""].reset(gsf().gsf_outfile_msole_new(memory.get()));
    bool isWritten = true;
    for (const auto& [name, content] : streams) {
        const Reference<GsfOutput> child(newChild(storages, name, /*isStorage=*/false));
        const auto* const bytes = reinterpret_cast<const guint8*>(content.data());
        // A failure is only noted, so that the remaining streams and the storages are still
        // closed.
        if (!child || !gsf().gsf_output_write(child.get(), content.size(), bytes) ||
            !gsf().gsf_output_close(child.get()))
            isWritten = false;
    }
    // A path sorts before those that extend it, so going backwards closes "Global/Sub" before
    // "Global".
    for (const auto& [name, storage] : std::views::reverse(storages)) // the root is the last
        if (!gsf().gsf_output_close(reinterpret_cast<GsfOutput*>(storage.get()))) isWritten = false;
    if (!isWritten) return refuse(ERROR_NOT_ENOUGH_MEMORY);

    // The bytes belong to `memory`, which has to live until they are written.
    const guint8* const bytes =
        gsf().gsf_output_memory_get_bytes(reinterpret_cast<GsfOutputMemory*>(memory.get()));
    const std::string_view whole(reinterpret_cast<const char*>(bytes),
                                 std::size_t(gsf().gsf_output_size(memory.get())));
    // Measured again because headers and tables come on top of the content.
    if (whole.size() > longestFile) return refuse(errorFromErrno(EFBIG));
    const std::string native = toNative(path);
    FileReplacement file(native);
    if (file.descriptor() >= 0 && file.write(whole) && file.commit()) return true;
    return refuse(errorOfPath(native));
}
