/*
 * Each reported move or release gathers the followed variables whose recorded address lies in the
 * block, and rewrites them by their offset in it. Unmoved entries wait in a vector that is sorted
 * once, so every follow must precede the first move; moved ones are filed under their new address,
 * where a later move finds them.
 */
#include "Bedrock/Archive/Graph/AddressFollower.h"

#include <algorithm>
#include <utility>

// Most upgrades neither free nor move anything, so the addresses are not sorted before one does.
void AddressFollower::onMove(const void* from, std::size_t size, void* to) {
    if (!std::exchange(m_isSorted, true)) std::ranges::sort(m_unmoved, {}, &Followed::address);
    std::byte* const first = static_cast<std::byte*>(const_cast<void*>(from));
    std::byte* const last = first + size;

    // Gathered before anything is rewritten: a block may move onto an overlapping range, where
    // refiled entries would be found twice.
    std::vector<Followed> found;
    for (auto each = std::ranges::lower_bound(m_unmoved, first, {}, &Followed::address);
         each != m_unmoved.end() && each->address < last; ++each)
        if (void** const variable = std::exchange(each->variable, nullptr))
            found.push_back({each->address, variable});
    for (auto each = m_moved.lower_bound(first); each != m_moved.end() && each->first < last;
         each = m_moved.erase(each))
        found.push_back({each->first, each->second});

    for (const auto& [address, variable] : found) {
        if (!*variable) continue; // nobody needs it any more
        *variable = to ? static_cast<std::byte*>(to) + (address - first) : nullptr;
        if (to) m_moved.emplace(static_cast<std::byte*>(*variable), variable);
    }
}
