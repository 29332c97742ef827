// The record that holds one multiplexed object: its identity, its links to other owners, and the lists of the
// owners that link to it. Links are set at any time; the lists follow them in the next sweep.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Mux/Objects/MuxObject.h"
#include "Bedrock/Mux/Objects/TypeGraph.h"

#include <map>
#include <vector>

namespace Mux {

class MuxSeeder;

struct MuxLink : LinkTemplate {
    MuxOwner* target = nullptr;
};

// Rebuilt in every pass of a sweep, without copying for as long as the children register in their former
// order.
class MuxList : public LinkTemplate {
public:
    explicit MuxList(LinkTemplate layout) : LinkTemplate(layout) {}

    // During a pass, still those from before it.
    const Arr<MuxOwner*>& children() const { return m_children; }

    void beginPass();
    void add(MuxOwner& child);
    void endPass();
    // Closes the list, if it is open, with its former children.
    void cancelPass() noexcept;

private:
    Arr<MuxOwner*> m_children;
    Arr<MuxOwner*> m_rebuilt; // empty unless the running pass differs from m_children
    int m_confirmed = 0;      // leading children that have registered again
    bool m_isOpen = false;
};

class MuxOwner {
public:
    static constexpr Int64 NewUnique = -1;
    static constexpr UINT SlotLimit = 256; // slot counts are below it

    explicit MuxOwner(Int64 unique = NewUnique) : m_unique(unique == NewUnique ? drawUnique() : unique) {}
    MuxOwner(const MuxOwner&) = delete;
    MuxOwner& operator=(const MuxOwner&) = delete;
    ~MuxOwner() { release(); }

    static Int64 drawUnique(); // thread-safe; the first is 1

    Int64 unique() const { return m_unique; }
    const MuxSeeder* seeder() const { return m_seeder; }
    TypeId typeId() const;
    SubType subType() const { return m_subType; }
    MuxObject* object() const { return m_object.get(); }
    // The next sweep erases an owner that is not occupied.
    bool isOccupied() const { return m_isOccupied; }
    void setOccupied(bool occupied) { m_isOccupied = occupied; }
    UINT templateSlot() const { return m_templateSlot; }
    void setTemplateSlot(UINT slot) { m_templateSlot = slot; }
    UINT slotCount() const { return m_slotCount; }

    void bindSeeder(const MuxSeeder& seeder, SubType subType);
    // Makes the seeder's links and lists, all empty.
    void layOut(const MuxSeeder& seeder);
    void layOutSlots(UINT slotCount);
    // Deletes the object held before. The new one must exist and have no owner.
    void adopt(Owner<MuxObject>&& object);
    // Gives up the object, and is no longer occupied.
    Owner<MuxObject> release() noexcept;

    // A seed that the type does not have, or a slot beyond the count, is a fatal diagnostic.
    MuxOwner* linkTarget(MuxLinkSeed seed) const { return m_links[linkIndex(seed)].target; }
    void setLink(MuxLinkSeed seed, const MuxOwner& target);
    const MuxList& list(MuxListSeed seed) const { return m_lists[listIndex(seed)]; }
    const MuxList& slottedList(UINT slot) const { return m_lists[slotIndex(slot)]; }
    const std::vector<MuxLink>& links() const { return m_links; }
    const std::vector<MuxList>& lists() const { return m_lists; } // the slotted ones last

    // --- For the sweeper

    void beginListPass();
    void registerChild(MuxOwner& child, MuxLinkSeed seed);
    void endListPass();
    void cancelListPass() noexcept;
    void clearLinksToUnoccupied();
    // Returns false if the walk with this number has been here before.
    bool markVisited(UInt64 walk) { return std::exchange(m_lastWalk, walk) != walk; }

private:
    std::size_t linkIndex(MuxLinkSeed seed) const;
    std::size_t listIndex(MuxListSeed seed) const;
    std::size_t slotIndex(UINT slot) const;

    const Int64 m_unique;
    const MuxSeeder* m_seeder = nullptr;
    SubType m_subType{};
    bool m_isOccupied = false;
    Owner<MuxObject> m_object;
    UINT m_slotCount = 0;
    UINT m_templateSlot = 0;
    UInt64 m_lastWalk = 0;
    std::vector<MuxLink> m_links;
    std::vector<MuxList> m_lists;
};

// By unique. An owner keeps its address until it is erased.
using MuxOwnerSet = std::map<Int64, MuxOwner>;

// Deletes the objects of all owners, the oldest first. But instances go before the rest, and data spaces
// after it, since an instance and its parts may use what is older than themselves.
void releaseAll(MuxOwnerSet& owners);

} // namespace Mux
