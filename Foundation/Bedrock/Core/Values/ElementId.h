// Names an element of a model: `ElementId` within the document that it lives in, -1 for none. An `Identifier`
// is what every element id is made of, and what changes when a document's elements are renumbered; an
// `OriginalElementId` keeps its number then.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"

#include <compare>

class Identifier {
public:
    BEDROCK_PERSISTENT_VALUE(Identifier)

    constexpr Identifier() = default;
    explicit constexpr Identifier(int id) : m_id(id) {}

    constexpr int asInteger() const { return m_id; }
    constexpr Identifier& operator++() { return *this = after(1); }
    constexpr Identifier operator++(int) {
        const Identifier former = *this;
        ++*this;
        return former;
    }
    // Returns the identifier n places further on; wraps around on overflow.
    constexpr Identifier after(unsigned n) const { return Identifier(int(unsigned(m_id) + n)); }
    friend constexpr auto operator<=>(Identifier, Identifier) = default;

private:
    int m_id = -1;
};

// For places that need a type without constructors.
struct POD_DoNotUse_ElementId {
    int m_id;
};

class ElementId {
public:
    BEDROCK_PERSISTENT_VALUE(ElementId)

    constexpr ElementId() = default;
    explicit constexpr ElementId(int id) : m_id(id) {}
    constexpr ElementId(Identifier id) : m_id(id) {}
    constexpr ElementId(POD_DoNotUse_ElementId id) : m_id(id.m_id) {}

    constexpr int asInteger() const { return m_id.asInteger(); }
    constexpr Identifier asIdentifier() const { return m_id; }
    constexpr ElementId& operator++() {
        ++m_id;
        return *this;
    }
    constexpr ElementId operator++(int) { return m_id++; }
    friend constexpr auto operator<=>(ElementId, ElementId) = default;

private:
    Identifier m_id;
};

// Issues consecutive identifiers. Not thread-safe.
class IdentifierSource {
public:
    BEDROCK_PERSISTENT_VALUE(IdentifierSource)

    constexpr IdentifierSource() = default;
    explicit constexpr IdentifierSource(int first) : m_last(Identifier(first).after(~0u)) {}

    constexpr Identifier next() { return ++m_last; }
    // Reserves n identifiers and returns the first.
    constexpr Identifier reserveSequential(unsigned n) {
        const Identifier first = m_last.after(1);
        m_last = m_last.after(n);
        return first;
    }
    constexpr Identifier last() const { return m_last; }

private:
    Identifier m_last;
};

class OriginalElementId {
public:
    BEDROCK_PERSISTENT_VALUE(OriginalElementId)

    constexpr OriginalElementId() = default;
    explicit constexpr OriginalElementId(int id) : m_id(id) {}
    constexpr OriginalElementId(ElementId id) : m_id(id.asInteger()) {}

    constexpr int asInteger() const { return m_id; }
    constexpr ElementId asElementId() const { return ElementId(m_id); }
    friend constexpr auto operator<=>(OriginalElementId, OriginalElementId) = default;

private:
    int m_id = -1;
};
inline constexpr OriginalElementId invalidOriginalElementId;
