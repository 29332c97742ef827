/*
 * Holds the graph of types as one table of links and derives from it what each seeder needs.
 * Laying out goes through the seeders, collects the links that start at the seeder's type and the
 * lists for those that end there, and hands over the result as a whole. Calling it again therefore
 * gives the same layout.
 */
#include "Bedrock/Mux/Objects/TypeGraph.h"

#include "Bedrock/Mux/Objects/MuxSeeder.h"

namespace Mux {
namespace {

struct Edge {
    LinkKind kind;
    TypeId source;
    MuxLinkSeed seed;
    TypeId target;
};

// The order of the rows is the order of the links and lists in a layout. A cached link has the
// target None, which matches no seeder's type, so no list arises for it.
constexpr Edge g_edges[] = {
    {LinkKind::Cached, TypeId::Composition, MuxLinkSeed::RootInstance, TypeId::None},
    {LinkKind::Owning, TypeId::Composition, MuxLinkSeed::CompositionInDataPlex, TypeId::DataPlex},
    {LinkKind::Owning, TypeId::CoPart, MuxLinkSeed::CoPartInDataPlex, TypeId::DataPlex},
    {LinkKind::Owning, TypeId::CoPart, MuxLinkSeed::CoPartInInstance, TypeId::Instance},
    {LinkKind::Reference, TypeId::CoPart, MuxLinkSeed::ResourceComposition, TypeId::Composition},
    {LinkKind::Owning, TypeId::DataPlex, MuxLinkSeed::DataPlexInChannel, TypeId::Channel},
    {LinkKind::Owning, TypeId::DataSpace, MuxLinkSeed::DataSpaceInDataPlex, TypeId::DataPlex},
    {LinkKind::Owning, TypeId::Instance, MuxLinkSeed::InstanceInStoragePlex, TypeId::StoragePlex},
    {LinkKind::Cached, TypeId::Pickler, MuxLinkSeed::RootComposition, TypeId::None},
    {LinkKind::Owning, TypeId::Roster, MuxLinkSeed::RosterInComposition, TypeId::Composition},
    {LinkKind::Reference, TypeId::Roster, MuxLinkSeed::ResourceDataSpace, TypeId::DataSpace},
    {LinkKind::Owning, TypeId::StoragePlex, MuxLinkSeed::StoragePlexInDataPlex, TypeId::DataPlex},
};

void appendEdgesOf(TypeId type, MuxSeeder::Layout& layout) {
    // The links of the abstract base come first. A CoPart thus gets RootComposition, then its two
    // owning links, then ResourceComposition.
    if (type == TypeId::Composition || type == TypeId::CoPart) appendEdgesOf(TypeId::Pickler, layout);
    for (const Edge& edge : g_edges) {
        if (edge.source == type) layout.links.push_back({edge.seed, edge.kind});
        // The list takes the seed and kind of the link, so that a source and its target agree on
        // where the source is registered.
        if (edge.target == type) layout.lists.push_back({edge.seed, edge.kind});
    }
}

} // namespace

void layOutTypeGraph() {
    for (MuxSeeder* const seeder : allSeeders()) {
        const TypeId type = seeder->typeId();
        MuxSeeder::Layout layout;
        layout.isSessionWide = type == TypeId::DataSpace || type == TypeId::Instance;
        // The storage plex also keeps its instances by template slot; this names the list that is
        // divided so.
        if (type == TypeId::StoragePlex) layout.slottedListSeed = MuxListSeed::InstanceInStoragePlex;
        appendEdgesOf(type, layout);
        seeder->setLayout(std::move(layout));
    }
}

} // namespace Mux
