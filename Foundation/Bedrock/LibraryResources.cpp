// This library's resource table and the names of its rows. The texts come from the rooms: the build collects
// every `Texts.def` (see Storage/Resources/ResourceSelector.h). Both tables are constant-initialised.
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Platform/System/Resources.h"

extern "C" const Resource platformResources[];
// Every module has a table of this name; in a section of its own, sanitizers don't take that for a mistake.
[[gnu::section(".data.rel.ro.resources")]] constinit const Resource platformResources[] = {
#define TEXT(name, id, text) {RT_STRING, id, text},
#include "AllTexts.def"
#undef TEXT
    {}};

namespace {

constexpr ResourceName names[] = {
    {"IDOK", 1},
    {"IDCANCEL", 2},
    {"IDABORT", 3},
    {"IDRETRY", 4},
    {"IDIGNORE", 5},
    {"IDYES", 6},
    {"IDNO", 7},
    {"IDCLOSE", 8},
    {"IDHELP", 9},
#define TEXT(name, id, text) {#name, id},
#include "AllTexts.def"
#undef TEXT
    {"ID_EXTERNAL_TOOLS", 35011},
    {"ID_FILE_MRU_FIRST", 57616},
    {"ID_FILE_MRU_FILE1", 57616},
    {"ID_RECORD_FIRST", 59648},
    {"ID_RECORD_LAST", 59649},
    {"ID_RECORD_NEXT", 59650},
    {"ID_RECORD_PREV", 59651},
    {nullptr, 0},
};

} // namespace

constinit const ResourceName* const ManageResourceMap::s_coreNames = names;
