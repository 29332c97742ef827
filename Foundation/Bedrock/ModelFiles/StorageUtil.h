// For the code that stores a model's streams: copies with checksum, and the names of streams and of the files
// that hold them in a model's flat form.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/ModelFiles/StreamIdentifier.h"
#include "Bedrock/Storage/Files/FileVersionNumbers.h"

class CFile;

namespace StorageUtil {

// These read from the source's position to its end, and pass on whatever either file throws. The checksum is
// Adler-32.
std::uint32_t computeChecksum(CFile* source);
void copyFileToFile(CFile* source, CFile* destination);
// Works on another thread, and writes into the journal when a drive takes its time.
std::uint32_t copyFileAndChecksum(CFile* source, CFile* destination);

// Empty for a value that has no name.
AString getStreamName(StreamIdentifier stream);
AString getStorageName(SubStorageIdentifier storage);

// A value that has no counterpart or no name is a fatal diagnostic.
WhichFlatFileLock getWhichFlatFileLock(StreamIdentifier stream);
StreamIdentifier getStreamIdentifierByFlatFileLock(WhichFlatFileLock kind);
AString gtFlatFileNameExcludeRevisionAndExt(WhichFlatFileLock kind);
AString gtFlatFileNameExcludeRevisionAndExt(StreamIdentifier stream);
// "users.dat", "global.0012.dat", "contents.0003.0007.dat".
AString getFlatFileName(WhichFlatFileLock kind, FileVersionNumbers revision);
int longestFlatFileName(); // while revisions have four digits

bool isNonElementStream(WhichFlatFileLock kind);
bool isPermissionsFile(WhichFlatFileLock kind);
bool isStreamFile(WhichFlatFileLock kind);

enum LockOption : unsigned {
    LockRead = 0x1,
    LockWrite = 0x2,
    LockPriority = 0x4,
    LockDestroyOld = 0x8,
    LockDeleteOnFail = 0x10,
    LockImpatient = 0x20,
    LockQuiet = 0x40,
    LockNonExclusiveReadOrWrite = 0x80,
    LockUntransacted = 0x100,
};
AString describeLockOptions(unsigned options);       // "0x3 = R W "
unsigned openFlagsToLockOptions(unsigned openFlags); // takes CFile::OpenFlags

// Notes when the file was last written, as "Saved" or "Read"; nothing for a missing file.
void journalLastModDate(const AString& path, bool saved);
bool exposeChecksumErrors(); // the debug mode

} // namespace StorageUtil

// Creates an empty file that every user may read and write, as the lock files of a shared model must be.
// Returns S_OK, or STG_E_UNKNOWN with a note in the journal, also when the file exists.
HRESULT createFileWithCompleteAccess(const TCHAR* path);
