// The family names in the table 'name' of a TrueType or OpenType font. All numbers are big-endian, of 16
// bits.
//
//   header  offset             record, from offset 6 on  offset
//                0  format, 0                                 0  platform; 3 has UTF-16 text
//                2  number of records                         2  encoding
//                4  offset of the texts                       4  language id
//                                                             6  name id; 1 is the family
//                                                             8  length of the text, in bytes
//                                                            10  its offset among the texts
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <span>

struct FontFamilyNames {
    AString english;
    AString local;
    Arr<AString> all; // in the order of the table
};

namespace FontNameTable {

inline constexpr DWORD Tag = 0x656D616E;

// `localeId` says which language is local; `prefix` is put before each name. A record whose text is not
// inside the table is skipped, and a table that is damaged otherwise gives no names.
FontFamilyNames readFamilyNames(std::span<const BYTE> table, DWORD localeId, const AString& prefix);

} // namespace FontNameTable
