// The objects whose records are still to be written, read or walked, first in, first out. A model may queue
// millions at once, and neighbours mostly have the same class and owner, so such a `Context` is kept once for
// each run.
#pragma once

#include "Bedrock/Archive/Graph/NativeDeque.h"

template <class Object, class Context> class ObjectQueue {
public:
    struct Item {
        Object* object;
        Context context;
    };

    bool empty() const { return m_objects.empty(); }
    std::size_t size() const { return m_objects.size(); }

    void push(const Item& item) {
        if (m_runs.empty() || !(m_runs.back().context == item.context)) m_runs.push_back({item.context, 0});
        m_objects.push_back(item.object);
        ++m_runs.back().length;
    }

    Item pop() {
        const Item item = {m_objects.front(), m_runs.front().context};
        m_objects.pop_front();
        if (--m_runs.front().length == 0) m_runs.pop_front();
        if (m_objects.size() > s_lookAhead) __builtin_prefetch(m_objects[s_lookAhead]);
        return item;
    }

    // Returns the item that `distance` others precede; its object is null if there is none.
    Item peek(std::size_t distance) const {
        if (distance >= m_objects.size()) return {};
        auto run = m_runs.begin();
        for (std::size_t passed = run->length; passed <= distance; passed += run->length) ++run;
        return {m_objects[distance], run->context};
    }

private:
    struct Run {
        Context context;
        std::size_t length;
    };
    static constexpr std::size_t s_lookAhead = 16;

    NativeDeque<Object*> m_objects;
    NativeDeque<Run> m_runs;
};
