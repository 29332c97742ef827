// A store or a walk looks up the target of every pointer in a table that is far larger than the processor's
// caches. It knows from its queue which objects come next, so it can have those entries, and the characters
// of their strings, fetched while it works on earlier objects.
#pragma once

#include "Bedrock/Core/Containers/AddressMap.h"

class ARuntimeClass;

class LookAhead {
public:
    // How many places ahead to call `announce`. The object itself should be fetched twice as far ahead.
    static constexpr std::size_t s_distance = 8;

    // Calls table.prefetch(target) for the pointers that lie directly in the object.
    template <class Table> void announce(const void* object, const ARuntimeClass* cls, const Table& table) {
        if (cls != m_class) select(cls);
        const auto pointerAt = [&](int offset) {
            return *reinterpret_cast<const void* const*>(static_cast<const std::byte*>(object) + offset);
        };
        for (const int offset : m_offsets->ofPointers)
            if (const void* const target = pointerAt(offset)) table.prefetch(target);
        for (const int offset : m_offsets->ofStrings) __builtin_prefetch(pointerAt(offset));
    }

private:
    struct Offsets {
        std::vector<int> ofPointers;
        std::vector<int> ofStrings;
    };

    void select(const ARuntimeClass* cls);

    AddressMap<Offsets> m_offsetsByClass;
    const ARuntimeClass* m_class = nullptr;
    const Offsets* m_offsets = nullptr; // of m_class
};
