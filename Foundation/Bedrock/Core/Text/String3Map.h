// Strings indexed by a pair of case-insensitive keys, with a cursor that visits them in key order.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

class String3Map {
public:
    String3Map() { initNext(); }
    String3Map(const String3Map& other) : m_map(other.m_map) { initNext(); }
    String3Map& operator=(const String3Map& other);

    void insert(const AString& key1, const AString& key2, const AString& value);
    bool lookup(const AString& key1, const AString& key2,
                AString* value) const; // leaves `value` alone when there is none
    void clear();

    void initNext();
    // Returns false at the end. Any output may be null.
    bool getNext(AString* key1, AString* key2, AString* value);

private:
    using Inner = vmk::Map<AString, AString>;
    using Outer = vmk::Map<AString, Inner>;
    Outer m_map;
    Outer::iterator m_outer;
    Inner::iterator m_inner;
};
