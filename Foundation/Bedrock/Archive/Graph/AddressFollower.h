// Keeps addresses right while upgrades run, which may move and destroy whatever they like: a variable that it
// follows gets the new address, or null. Only changes by its own thread count.
#pragma once

#include "Bedrock/Core/Containers/MemoryWatch.h"

#include <map>
#include <vector>

class AddressFollower final : MemoryWatch {
public:
    // The variable must outlive the follower, and stay where it is.
    void follow(void*& address) { m_unmoved.push_back({static_cast<std::byte*>(address), &address}); }

private:
    struct Followed {
        std::byte* address; // as it was
        void** variable;    // null once it has changed
    };

    void onMove(const void* from, std::size_t size, void* to) override;

    std::vector<Followed> m_unmoved;
    bool m_isSorted = false;
    std::multimap<std::byte*, void**> m_moved; // by their present address
};
