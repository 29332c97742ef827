// A map from addresses to small values, for code that looks up every pointer of a model. It is one flat table
// with open addressing: no allocation for each key, and mostly one cache line for each lookup. Keys are never
// null and cannot be removed. A reference to a value is valid until the next insertion.
#pragma once

#include "Platform/System/Memory.h"

#include <algorithm>
#include <bit>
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
    const Value* find(const void* key) const { return const_cast<AddressMap*>(this)->find(key); }

    // Adds the key with `value` unless it is present. Returns its value, and whether it was added.
    std::pair<Value&, bool> insert(const void* key, const Value& value = {}) {
        reserveMore(1);
        Slot& slot = slotOf(key);
        if (slot.key) return {slot.value, false};
        slot = {key, value};
        ++m_count;
        return {slot.value, true};
    }

    void reserveMore(std::size_t count) {
        if (m_count + count > m_slots.size() / 2) [[unlikely]]
            growFor(m_count + count);
    }

    // Announces a lookup in a map that is not empty.
    void prefetch(const void* key) const {
        __builtin_prefetch(&m_slots[probeOf(key).index & (m_slots.size() - 1)]);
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

    struct Probe {
        std::size_t index;
        std::size_t step;
    };

    // Pages are scattered over the table, but the objects of one page stay neighbours, also when they have to
    // move on: a model is mostly walked in the order in which it was built.
    Probe probeOf(const void* key) const {
        const auto address = std::uint64_t(reinterpret_cast<std::uintptr_t>(key));
        const std::uint64_t page = (address >> 12) * 0x9E3779B97F4A7C15;
        return {(page >> m_hashShift) + (address >> 6 & 63), ((page >> 20) + (address & 63) * 0x9E37) | 1};
    }

    Slot& slotOf(const void* key) {
        const std::size_t mask = m_slots.size() - 1;
        for (auto [index, step] = probeOf(key);; index += step) {
            Slot& slot = m_slots[index & mask];
            if (slot.key == key || !slot.key) return slot;
        }
    }

    [[gnu::noinline]] void growFor(std::size_t count) {
        const std::size_t size = std::bit_ceil(std::max<std::size_t>(2 * count, 16));
        std::vector<Slot> table;
        table.reserve(size);
        platform::preferLargePages(table.data(), size * sizeof(Slot));
        table.resize(size);
        const std::vector<Slot> former = std::exchange(m_slots, std::move(table));
        m_hashShift = 64 - std::countr_zero(size);
        for (const Slot& slot : former)
            if (slot.key) slotOf(slot.key) = slot;
    }

    std::vector<Slot> m_slots; // a power of two of them, at most half in use
    int m_hashShift = 0;       // leaves as many top bits of a hash as an index has
    std::size_t m_count = 0;
};
