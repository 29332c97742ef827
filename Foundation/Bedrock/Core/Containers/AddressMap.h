// A map from addresses to small values, for code that looks up every pointer of a model. It is one flat table with
// open addressing: no allocation for each key, and mostly one cache line for each lookup. Keys are never null and
// cannot be removed. A reference to a value is valid until the next insertion.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

template <class Value> class AddressMap {
public:
    std::size_t size() const { return m_count; }
    bool empty() const { return m_count == 0; }

    // Returns null if the key is absent.
    Value* find(const void* key) {
        if (empty()) return nullptr;
        Slot& slot = slotOf(key);
        return slot.key ? &slot.value : nullptr;
    }

    // Adds the key with `value` unless it is present. Returns its value, and whether it was added.
    std::pair<Value&, bool> insert(const void* key, const Value& value = {}) {
        if (m_count >= m_slots.size() / 2) [[unlikely]]
            grow();
        Slot& slot = slotOf(key);
        if (slot.key) return {slot.value, false};
        slot = {key, value};
        ++m_count;
        return {slot.value, true};
    }

    // Calls visit(key, value) for every key, in no particular order.
    template <class Visit> void forEach(Visit visit) const {
        for (const Slot& slot : m_slots)
            if (slot.key) visit(slot.key, slot.value);
    }

private:
    struct Slot {
        const void* key = nullptr;
        Value value = {};
    };

    // Neighbours in memory stay neighbours in the table, since a model is mostly walked in the order in which it
    // was built. Different regions are scattered.
    Slot& slotOf(const void* key) {
        constexpr int regionBits = 10;
        const auto address = std::uint64_t(reinterpret_cast<std::uintptr_t>(key));
        const std::uint64_t region = (address >> regionBits) * 0x9E3779B97F4A7C15 >> 32;
        const std::size_t mask = m_slots.size() - 1;
        std::size_t index = region + (address >> 4);
        for (std::size_t step = 1;; index += step++) {
            Slot& slot = m_slots[index & mask];
            if (slot.key == key || !slot.key) return slot;
        }
    }

    [[gnu::noinline]] void grow() {
        const std::vector<Slot> former =
            std::exchange(m_slots, std::vector<Slot>(std::max<std::size_t>(16, m_slots.size() * 2)));
        for (const Slot& slot : former)
            if (slot.key) slotOf(slot.key) = slot;
    }

    std::vector<Slot> m_slots; // a power of two of them, at most half in use
    std::size_t m_count = 0;
};
