/*
 * Copies and checksums open files chunk by chunk, and translates between stream identifiers, flat
 * file kinds and file names. Copying and summing are two small operations handed to a shared
 * reading loop; copyFileAndChecksum joins them, so that one pass over the source does both. The
 * name functions index constant tables by enumeration value, so tables and enumerations have to
 * change together. The rest describes lock options and file dates as text, and creates files open
 * to every user.
 */
#include "Bedrock/ModelFiles/StorageUtil.h"

#include "Bedrock/Archive/Streams/Adler32.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/LargeFiles/ReadFileAndPerformOperation.h"
#include "Platform/Files/CompoundFile.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <sys/stat.h>

namespace {

using Kind = WhichFlatFileLock;

// Each in the order of its enumeration.
constexpr const char* streamNames[] = {"Latest",
                                       "History",
                                       "ElemTable",
                                       "ContentDocuments",
                                       "PartitionTable",
                                       "DocumentIncrementTable",
                                       "Latest",
                                       "Contents",
                                       "OstinPreview4.0",
                                       "BasicFileInfo",
                                       "TransmissionData",
                                       "PartAtom",
                                       "ProjectInformation"};
constexpr const char* storageNames[] = {"Global", "Formats"};
// Covers the values 0 to 20. ElementStream, 22, lies past the end and so has no name here.
constexpr const char* flatFileNames[] = {"???",
                                         "???",
                                         "users",
                                         "eperms",
                                         "wperms",
                                         "requests",
                                         "deltas",
                                         "mutex",
                                         "global",
                                         "history",
                                         "elemtable",
                                         "contentdocuments",
                                         "partitiontable",
                                         "incrementtable",
                                         "formats",
                                         "contents",
                                         "preview",
                                         "basicfileinfo",
                                         "transmissiondata",
                                         "partatom",
                                         "projectinformation"};
// Indexed by bit number: entry 8 describes 0x100. The trailing spaces separate the names when they
// are strung together.
constexpr const char* lockOptionNames[] = {"R ",
                                           "W ",
                                           "Priority ",
                                           "DestroyOld ",
                                           "DeleteOnFail ",
                                           "Impatient ",
                                           "Quiet ",
                                           "NonExclusiveReadOrWrite ",
                                           "Untransacted "};

// The cast to unsigned checks both bounds in one comparison: -1 becomes 4294967295 and gives an
// empty text, like an index past the end.
template <std::size_t count> AString nameAt(const char* const (&names)[count], auto index) {
    return unsigned(index) < count ? names[unsigned(index)] : "";
}

// The progress record of either operation may be null.
struct CopyOperation final : ChunkOperation {
    CopyOperation(CFile* destination, ReadFileProgress* progress)
        : destination(destination), progress(progress) {}
    void operator()(void* bytes, unsigned count) const override {
        destination->Write(bytes, count);
        if (progress) progress->signalOperationDone(count);
    }

    CFile* destination;
    ReadFileProgress* progress;
};

// The call operator is const, so the running sum is mutable. Each chunk continues from the sum of
// those before it, so chunks have to arrive in file order; without a chunk the result stays
// Adler32::Initial.
struct ChecksumOperation final : ChunkOperation {
    explicit ChecksumOperation(ReadFileProgress* progress) : progress(progress) {}
    void operator()(void* bytes, unsigned count) const override {
        checksum = Adler32::accumulate(checksum, bytes, count);
        if (progress) progress->signalFinished();
    }

    mutable std::uint32_t checksum = Adler32::Initial;
    ReadFileProgress* progress;
};

} // namespace

std::uint32_t StorageUtil::computeChecksum(CFile* source) {
    const ChecksumOperation sum(nullptr);
    readFileAndPerformOperation(source, sum, nullptr);
    return sum.checksum;
}

void StorageUtil::copyFileToFile(CFile* source, CFile* destination) {
    readFileAndPerformOperation(source, CopyOperation(destination, nullptr), nullptr);
}

std::uint32_t StorageUtil::copyFileAndChecksum(CFile* source, CFile* destination) {
    ReadFileProgress progress;
    const CopyOperation copy(destination, &progress);
    const ChecksumOperation sum(&progress);
    // The write comes first, so signalFinished follows when both operations have handled the
    // chunk. If the write throws, the chunk is not summed.
    const auto copyAndSum = [&](void* bytes, unsigned count) {
        copy(bytes, count);
        sum(bytes, count);
    };
    // The lambda refers to locals of this function, so they have to outlive the last chunk; the
    // sum is complete only once this call has returned.
    readFileAndPerformOperation(source, vmk::closure<ChunkOperation>(copyAndSum), &progress);
    return sum.checksum;
}

// Can't be reversed: Global and Formats both give "Latest".
AString StorageUtil::getStreamName(StreamIdentifier stream) { return nameAt(streamNames, stream); }
AString StorageUtil::getStorageName(SubStorageIdentifier storage) { return nameAt(storageNames, storage); }

WhichFlatFileLock StorageUtil::getWhichFlatFileLock(StreamIdentifier stream) {
    // The stream kinds follow Kind::Global without gaps: Preview, 8, becomes 8 + 8 = 16. A new
    // stream needs the same place in both enumerations.
    if (unsigned(stream) < std::size(streamNames)) return Kind(int(Kind::Global) + int(stream));
    dbgAssertionFailed();
    return Kind::Global;
}

StreamIdentifier StorageUtil::getStreamIdentifierByFlatFileLock(WhichFlatFileLock kind) {
    // Undoes getWhichFlatFileLock: 16 - 8 = 8, Preview. Permission files, the mutex and
    // ElementStream have no stream identifier.
    if (isNonElementStream(kind)) return StreamIdentifier(int(kind) - int(Kind::Global));
    dbgAssertionFailed();
    return StreamIdentifier::Global;
}

AString StorageUtil::gtFlatFileNameExcludeRevisionAndExt(WhichFlatFileLock kind) {
    const AString name = nameAt(flatFileNames, kind);
    // The kinds 0 and 1 pass this check, since their placeholder isn't empty.
    if (name.isEmpty()) dbgAssertionFailed();
    return name;
}

AString StorageUtil::gtFlatFileNameExcludeRevisionAndExt(StreamIdentifier stream) {
    return gtFlatFileNameExcludeRevisionAndExt(getWhichFlatFileLock(stream));
}

AString StorageUtil::getFlatFileName(WhichFlatFileLock kind, FileVersionNumbers revision) {
    CString name = gtFlatFileNameExcludeRevisionAndExt(kind).astr();
    // Only Contents can carry two numbers, and the order of these steps puts the first in front:
    // {3, 7} gives "contents.0003.0007.dat", and without a first number "contents.0007.dat".
    if (kind == Kind::Contents && revision.first != FileVersionNumbers::None)
        FileUtil::appendVersionNumber(&name, unsigned(revision.first));
    // Permission files and the mutex keep one name through all revisions.
    if (!isPermissionsFile(kind) && kind != Kind::Mutex)
        FileUtil::appendVersionNumber(&name, unsigned(revision.second));
    return name + u".dat";
}

int StorageUtil::longestFlatFileName() {
    // Computed on the first call and kept. The longest entry is "projectinformation.0001.dat",
    // with 27 characters.
    static const int longest = [] {
        int length = 0;
        for (std::size_t kind = 0; kind < std::size(flatFileNames); ++kind)
            length = std::max(length, getFlatFileName(Kind(kind), {1, 1}).getLength());
        return length;
    }();
    return longest;
}

bool StorageUtil::isNonElementStream(WhichFlatFileLock kind) {
    return kind >= Kind::Global && kind <= Kind::ProjectInformation;
}
bool StorageUtil::isPermissionsFile(WhichFlatFileLock kind) {
    // Relies on the permission kinds being consecutive, from 2 to 6.
    return kind >= Kind::Users && kind <= Kind::Deltas;
}
bool StorageUtil::isStreamFile(WhichFlatFileLock kind) {
    return isNonElementStream(kind) || kind == Kind::ElementStream;
}

AString StorageUtil::describeLockOptions(unsigned options) {
    AString text = AString().format("0x%x = ", options);
    for (unsigned bit = 0; bit < 32; ++bit) {
        if (!(options >> bit & 1)) continue;
        // The table names the lowest nine bits, so after the first bit without a name no higher
        // one can have any, and one warning is enough: 0x203 gives "0x203 = R W " and a warning
        // for the index 9.
        if (bit >= std::size(lockOptionNames)) {
            dbgWarn(AString().format("The lock option with the index %u has no description", bit));
            break;
        }
        text += lockOptionNames[bit];
    }
    return text;
}

unsigned StorageUtil::openFlagsToLockOptions(unsigned openFlags) {
    // CFile::modeRead is 0 and can't be tested as a bit, so reading is what remains when neither
    // write flag is set.
    if (openFlags & CFile::modeWrite) return LockWrite;
    return openFlags & CFile::modeReadWrite ? LockRead | LockWrite : LockRead;
}

void StorageUtil::journalLastModDate(const AString& path, bool saved) {
    constexpr TCHAR pattern[] = u"%d-%b-%Y %H:%M:%S";
    CFileStatus status;
    SYSTEMTIME date;
    // A time that can't be expressed as a calendar date is passed over like a missing file. The
    // conversion serves only as this check; the text comes from Format, in local time, and
    // FormatGmt.
    if (!CFile::GetStatus(path, status) || !status.m_mtime.GetAsSystemTime(date)) return;
    FYI::fyiComment(AString().format("%s last modification time: %s (UTC: %s)", saved ? "Saved" : "Read",
                                     status.m_mtime.Format(pattern), status.m_mtime.FormatGmt(pattern)));
}

bool StorageUtil::exposeChecksumErrors() { return DebugModes::ExposeChecksumErrors.isSet(); }

HRESULT createFileWithCompleteAccess(const TCHAR* path) {
    const auto fail = [path](const char* call) {
        // Taken before anything else, as the calls that write the journal may change the thread's
        // last error.
        const DWORD error = GetLastError();
        FYI::fyiComment(AString().format("%s Error %u for %s", call, error, path));
        return STG_E_UNKNOWN;
    };
    // CREATE_NEW makes the check for an existing file and the creation one step: of two programs
    // that try at once, one gets the file and the other fails.
    const HANDLE file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, /*sharing=*/0, CREATE_NEW);
    if (file == INVALID_HANDLE_VALUE) return fail("CreateFile");
    // Set after creation, because the process's umask would cut the rights of a mode given when
    // the file is created.
    fchmod(platform::descriptorOf(file), 0666); // refused only by file systems that have no access rights
    if (!CloseHandle(file)) return fail("CloseHandle");
    return S_OK;
}
