// The schemas that the library itself defines.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

class ESSystemSchemas {
public:
    // The vendor of these schemas and of all generated ones.
    static constexpr const TCHAR* s_vendorId = u"CRVN";

    static constexpr GUID s_familyBrowserSchema = {
        0x99445e32, 0x4a81, 0x441e, {0x98, 0x79, 0x4d, 0x4c, 0xfd, 0xef, 0x7a, 0xaa}};
    // The application GUID under which the family browser identifies itself to the access hook. Models store
    // it.
    static constexpr GUID s_familyBrowserApplication = {
        0x5c1d7e0b, 0x93a4, 0x4f6e, {0xb2, 0x58, 0x1e, 0x07, 0xc6, 0x4d, 0x8a, 0x39}};

    // Registers the schema "FamilyBrowserStatus", which only the family browser may read and write. Throws as
    // `ESSchemaBuilder::finish` does; calling it again changes nothing.
    static void buildFamilyBrowserSchema();
};
