#include "Bedrock/Mux/Objects/MuxOwner.h"

#include "Bedrock/Mux/Objects/MuxSeeder.h"

#include <algorithm>
#include <atomic>

namespace Mux {
namespace {

constinit std::atomic<Int64> g_lastUnique = 0;

template <class Entries> std::size_t indexOfSeed(const Entries& entries, MuxLinkSeed seed) {
    const auto found = std::ranges::find(entries, seed, &LinkTemplate::seed);
    require(found != entries.end());
    return found - entries.begin();
}

} // namespace

void MuxList::beginPass() {
    require(!m_isOpen);
    m_isOpen = true;
}

void MuxList::add(MuxOwner& child) {
    require(m_isOpen);
    if (m_rebuilt.empty()) {
        if (m_confirmed < m_children.size() && m_children[m_confirmed] == &child) {
            ++m_confirmed;
            return;
        }
        if (m_confirmed > 0) m_rebuilt.append(m_children.data(), m_confirmed);
    }
    m_rebuilt.push_back(&child);
}

void MuxList::endPass() {
    require(m_isOpen);
    if (m_rebuilt.empty())
        m_children.shrink(m_confirmed);
    else
        m_children.swap(m_rebuilt);
    cancelPass();
}

void MuxList::cancelPass() noexcept {
    m_rebuilt.clear();
    m_confirmed = 0;
    m_isOpen = false;
}

Int64 MuxOwner::drawUnique() { return ++g_lastUnique; }

TypeId MuxOwner::typeId() const { return m_seeder ? m_seeder->typeId() : TypeId::None; }

void MuxOwner::bindSeeder(const MuxSeeder& seeder, SubType subType) {
    m_seeder = &seeder;
    m_subType = subType;
}

void MuxOwner::layOut(const MuxSeeder& seeder) {
    m_links.clear();
    m_lists.clear();
    m_slotCount = 0;
    for (const LinkTemplate& link : seeder.linkTemplate()) m_links.push_back({link});
    for (const LinkTemplate& list : seeder.listTemplate()) m_lists.emplace_back(list);
}

void MuxOwner::layOutSlots(UINT slotCount) {
    require(m_seeder && m_seeder->slottedListSeed() != MuxListSeed::None && slotCount < SlotLimit);
    m_lists.resize(m_lists.size() - m_slotCount + slotCount,
                   MuxList({m_seeder->slottedListSeed(), LinkKind::Owning}));
    m_slotCount = slotCount;
}

void MuxOwner::adopt(Owner<MuxObject>&& object) {
    require(object && !object->m_selfOwner);
    release();
    object->m_selfOwner = this;
    m_object = std::move(object);
    m_isOccupied = true;
}

Owner<MuxObject> MuxOwner::release() noexcept {
    m_isOccupied = false;
    if (m_object) m_object->m_selfOwner = nullptr;
    return std::move(m_object);
}

std::size_t MuxOwner::linkIndex(MuxLinkSeed seed) const { return indexOfSeed(m_links, seed); }
std::size_t MuxOwner::listIndex(MuxListSeed seed) const { return indexOfSeed(m_lists, seed); }

std::size_t MuxOwner::slotIndex(UINT slot) const {
    require(slot < m_slotCount);
    return m_lists.size() - m_slotCount + slot;
}

void MuxOwner::setLink(MuxLinkSeed seed, const MuxOwner& target) {
    // Only the sweeper changes a target through a link, and owners are never constant objects.
    m_links[linkIndex(seed)].target = const_cast<MuxOwner*>(&target);
}

void MuxOwner::beginListPass() {
    for (MuxList& list : m_lists) list.beginPass();
}

void MuxOwner::registerChild(MuxOwner& child, MuxLinkSeed seed) {
    const bool isSlotted = required(m_seeder).slottedListSeed() != MuxListSeed::None;
    m_lists[isSlotted ? slotIndex(child.m_templateSlot) : listIndex(seed)].add(child);
}

void MuxOwner::endListPass() {
    for (MuxList& list : m_lists) list.endPass();
}

void MuxOwner::cancelListPass() noexcept {
    for (MuxList& list : m_lists) list.cancelPass();
}

void MuxOwner::clearLinksToUnoccupied() {
    for (MuxLink& link : m_links)
        if (link.target && !link.target->m_isOccupied) link.target = nullptr;
}

void releaseAll(MuxOwnerSet& owners) {
    for (auto& [unique, owner] : owners)
        if (owner.typeId() == TypeId::Instance) owner.release();
    for (auto& [unique, owner] : owners)
        if (owner.typeId() != TypeId::DataSpace) owner.release();
    for (auto& [unique, owner] : owners) owner.release();
}

} // namespace Mux
