// The types of multiplexed objects, and the links between them. Indentation is ownership; "uses" keeps a
// resource alive for as long as it has a user.
//
//     Channel
//       DataPlex
//         StoragePlex
//           Instance        listed by template slot; a document, for example
//             CoPart        uses a Composition
//         CoPart            made to share a composition; uses it
//         Composition
//           Roster          uses a DataSpace
//         DataSpace
#pragma once

#include "Platform/Base/Types.h"

namespace Mux {

enum class TypeId : UINT {
    None = 0xFFFFFFFF,
    Channel = 1,
    Composition = 2,
    CoPart = 3,
    DataPlex = 4,
    DataSpace = 5,
    Instance = 6,
    Pickler = 7, // abstract: the base of Composition and CoPart
    Roster = 8,
    StoragePlex = 9,
};

// The type id times 256, plus an index. There are seven indexes for co-parts, two for instances and one for
// the other types; those without a name here are the application's.
enum class SubType : UINT {
    Channel = 256,
    Composition = 512,
    InstanceCoPart = 773,
    DataPlex = 1024,
    DataSpace = 1280,
    Roster = 2048,
    StoragePlex = 2304,
};

constexpr SubType subTypeOf(TypeId type, BYTE index) { return SubType(UINT(type) * 256 + index); }
constexpr BYTE indexOf(SubType subType) { return BYTE(subType); }

enum class MuxLinkSeed : int {
    None = -1,
    RootInstance = 0,
    CompositionInDataPlex = 1,
    CoPartInDataPlex = 2,
    CoPartInInstance = 3,
    ResourceComposition = 4,
    DataPlexInChannel = 5,
    DataSpaceInDataPlex = 6,
    InstanceInStoragePlex = 7,
    RootComposition = 8,
    StoragePlexInDataPlex = 9,
    ResourceDataSpace = 10,
    RosterInComposition = 11,
};
// A link puts its source into the target's list of the same seed.
using MuxListSeed = MuxLinkSeed;

enum class LinkKind : int {
    None = 0,
    Owning = 1,    // the target is the parent
    Reference = 2, // the target is a resource
    Cached = 3,    // a shortcut that is set again after every sweep; the target has no list for it
};

struct LinkTemplate {
    MuxLinkSeed seed = MuxLinkSeed::None;
    LinkKind kind = LinkKind::None;

    bool operator==(const LinkTemplate&) const = default;
};

// Gives every seeder the links and lists of its type, replacing those that it had.
void layOutTypeGraph();

} // namespace Mux
