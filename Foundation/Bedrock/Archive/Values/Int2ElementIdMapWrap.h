// A map from integers to element ids as a persistent class of its own.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"

template <class Key, class Value> class MapWrap {
public:
    using Map = vmk::Map<Key, Value>;

    MapWrap() = default;
    MapWrap(Map map) : m_map(std::move(map)) {}

    // Inserts a default value if the key has none.
    Value& operator[](const Key& key) { return m_map[key]; }
    Map& map() { return m_map; }
    const Map& map() const { return m_map; }
    operator Map&() { return m_map; }
    operator const Map&() const { return m_map; }

protected:
    Map m_map;
};

class Int2ElementIdMapWrap : public MapWrap<int, ElementId> {
public:
    BEDROCK_PERSISTENT_VALUE(Int2ElementIdMapWrap)

    using MapWrap::MapWrap;
};

namespace PairSerialization {

// The class of the elements of a `vmk::Map<int, ElementId>`.
const ARuntimeClass* getIntElementIdPairClass();

} // namespace PairSerialization
