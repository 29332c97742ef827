// The classes of the elements of maps. Each is made on first demand, has the fields "first" and "second", and
// is stored under the name "std::pair< K, V >". For a pair of C++ types, see `getPairClass` in FieldTraits.h.
#pragma once

#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Containers/Arr.h"

#include <string_view>

namespace PairSerialization {

// Whether a class has the name of a pair.
bool isPairName(std::string_view className);

using EntryMaker = ADDEntry (*)(const AString& name, int offset);

// Returns the one class of the two types. A new class keeps the caller's module loaded. Returns null instead
// of making one once the dictionary has been analysed, and after a fatal diagnostic if the name would be too
// long for a file. Thread-safe.
const ARuntimeClass* getOrCreateClass(const char* first, const char* second, EntryMaker makeFirst,
                                      EntryMaker makeSecond, int firstOffset, int secondOffset,
                                      std::size_t alignment, int size, ARuntimeClass::CreateFn create,
                                      ARuntimeClass::DestroyFn destroy);

// Names are returned with their terminating zero.
void getPersistentName(const char* first, const char* second, Arr<char>* out);
// Returns true, and the present name, if a pair class of older files has another name today.
bool translatePersistentName(const char* storedName, Arr<char>* out);
// The present name of a member type of such a pair; null if it is unchanged.
const char* normalizeTypeName(const char* typeName);

// Installs what turns the name of a pair class into the name of its property-set type.
void setPropertySetNamer(AString (*getPairName)(const AString& className));

} // namespace PairSerialization
