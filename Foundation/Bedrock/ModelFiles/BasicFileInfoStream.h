// The stream "BasicFileInfo" in the root of a model's compound file; in the flat form, a file with the same
// bytes.
//
// Numbers are little-endian. A flag is one byte. A string is its length in 32 bits, at most 260, and that
// many UTF-16 units. A GUID is a string of its 36 characters.
//
//   since  field
//       0  version, 32 bits
//       0  workshared, a flag; the WorksharingState, one byte
//       0  user name, central path
//       0  up to version 11 the build version; from 12 on the format and the build
//       1  last save path
//       3  open workset default, 32 bits
//       4  Kestrel project, a flag
//       5  central model's identity, a GUID
//       6  locale
//       7  all local changes saved to central, a flag
//       8  latest central version, 32 bits; latest central episode, a GUID
//       9  document version: a GUID, and the number of saves as a decimal string
//      10  model identity, a GUID
//      11  single-user cloud model, a flag
//      13  author
//
// Then come, for people only, the bytes 13 and 10, the units of `debugDump()`, and the bytes 13 and 10 again.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class BasicFileInfo;
class IStorage;
class MyArchive;

// Always writes the current version. A text that is too long for readers is stored empty, with a warning.
void writeBasicFileInfo(MyArchive* archive, const BasicFileInfo& info);
// Members that the stream's version lacks keep their values. Returns false, with a warning and the record
// partly read, for a stream that is newer or damaged. Throws CArchiveException* when it ends inside a number.
bool readBasicFileInfo(MyArchive* archive, BasicFileInfo& info);

// Also false when there is no such stream. Passes on what the reading throws.
bool extractBasicFileInfo_RootStorage(IStorage** root, BasicFileInfo& info);
// Works on a file that is open elsewhere, and throws nothing.
bool extractBasicFileInfo_FilePath(const TCHAR* path, BasicFileInfo& info);

AString getFlatBasicFileInfoFileName(int revision); // "basicfileinfo.0003.dat"
