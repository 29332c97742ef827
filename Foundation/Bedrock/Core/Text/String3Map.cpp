/*
 * Keeps a map of maps and one cursor made of two iterators, which is reset whenever the contents
 * are replaced or cleared. `insert` fills each inner map as it creates it, so none is empty and
 * `getNext` can read `m_inner` unchecked.
 */
#include "Bedrock/Core/Text/String3Map.h"

String3Map& String3Map::operator=(const String3Map& other) {
    m_map = other.m_map;
    initNext();
    return *this;
}

void String3Map::insert(const AString& key1, const AString& key2, const AString& value) {
    m_map[key1][key2] = value;
}

bool String3Map::lookup(const AString& key1, const AString& key2, AString* value) const {
    const auto outer = m_map.find(key1);
    if (outer == m_map.end()) return false;
    const auto inner = outer->second.find(key2);
    if (inner == outer->second.end()) return false;
    *value = inner->second;
    return true;
}

void String3Map::clear() {
    m_map.clear();
    initNext();
}

void String3Map::initNext() {
    m_outer = m_map.begin();
    if (m_outer != m_map.end()) m_inner = m_outer->second.begin();
}

bool String3Map::getNext(AString* key1, AString* key2, AString* value) {
    if (m_outer == m_map.end()) return false;
    if (key1) *key1 = m_outer->first;
    if (key2) *key2 = m_inner->first;
    if (value) *value = m_inner->second;
    // After the last outer key `m_inner` is stale; `m_outer` alone marks the end.
    if (++m_inner == m_outer->second.end() && ++m_outer != m_map.end()) m_inner = m_outer->second.begin();
    return true;
}
