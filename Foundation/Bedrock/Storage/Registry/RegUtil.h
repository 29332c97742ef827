// The registry through handles that the caller closes with RegCloseKey; `RegistryAccess` does that by itself.
// A verbose journal gets a note of each value that is read or written. A sub-key may be empty, except
// in `deleteRegKey`.
#pragma once

#include "Bedrock/Core/Containers/VisitingContinuation.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/Registry.h"

#include <functional>

namespace RegUtil {

bool openRegKey(HKEY root, const AString& path, const AString& subKey, HKEY* key);
bool openRegKeyForWrite(HKEY root, const AString& path, const AString& subKey, HKEY* key); // creates it

// These take a value of any type that fits. On failure the output stays as it was.
bool readRegDword(HKEY key, const AString& name, DWORD* value);
bool readRegQword(HKEY key, const AString& name, Int64* value);
bool readRegString(HKEY key, const AString& name, int mostBytes, AString* value);

bool writeRegDword(HKEY key, const AString& name, DWORD value);
bool writeRegQword(HKEY key, const AString& name, Int64 value);
bool writeRegString(HKEY key, const AString& name, const AString& value);

bool deleteRegKey(HKEY root, const AString& path, const AString& subKey); // not one that has keys of its own
bool deleteRegValue(HKEY root, const AString& path, const AString& name);

// The visitor gets each sub-key, open for querying values during the call, and its name. Returns StopVisiting
// when the visitor stopped or a key could not be read.
using SubKeyVisitor = std::function<VisitingContinuation(HKEY key, const AString& name)>;
VisitingContinuation visitRegSubKeys(HKEY root, const AString& path, const AString& subKey,
                                     const SubKeyVisitor& visitor);

AString textOf(const std::string& data); // of a value, up to its first zero

} // namespace RegUtil
