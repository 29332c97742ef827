// A table of pointers whose entries keep their index while others come and go. It owns nothing but its lock,
// which a caller takes for as long as it walks the table.
#pragma once

#include "Pictor/Session/Locks.h"

#include <algorithm>
#include <vector>

namespace Pictor {

template <class T> class SlotTable : public Light_Mutex {
public:
    // The slot freed last is used again first, then any free one.
    int add(T* object) {
        const auto isFree = [](T* slot) { return !slot; };
        auto slot =
            m_lastFreed < m_slots.size() && !m_slots[m_lastFreed]
                ? m_slots.begin() + std::ptrdiff_t(m_lastFreed)
                : (m_freeCount ? std::find_if(m_slots.begin(), m_slots.end(), isFree) : m_slots.end());
        if (slot == m_slots.end()) {
            m_slots.push_back(object);
            return int(m_slots.size()) - 1;
        }
        *slot = object;
        --m_freeCount;
        return int(slot - m_slots.begin());
    }
    void removeAt(int index) {
        if (index < 0 || std::size_t(index) >= m_slots.size() || !m_slots[std::size_t(index)]) return;
        m_slots[std::size_t(index)] = nullptr;
        m_lastFreed = std::size_t(index);
        ++m_freeCount;
    }
    void remove(T* object) {
        const auto slot = std::find(m_slots.begin(), m_slots.end(), object);
        if (slot != m_slots.end()) removeAt(int(slot - m_slots.begin()));
    }
    T* at(int index) const {
        return std::size_t(index) < m_slots.size() ? m_slots[std::size_t(index)] : nullptr;
    }
    int liveCount() const { return int(m_slots.size()) - m_freeCount; }
    T* liveAt(int position) const {
        for (T* object : m_slots)
            if (object && position-- == 0) return object;
        return nullptr;
    }
    template <class Visit> void forEach(Visit visit) const {
        for (std::size_t i = 0; i < m_slots.size(); ++i)
            if (T* const object = m_slots[i]) visit(*object);
    }

private:
    std::vector<T*> m_slots;
    std::size_t m_lastFreed = 0;
    int m_freeCount = 0;
};

} // namespace Pictor
