// Names a resource of the application: its symbol and its number. Texts are loaded with
// `AString::loadString`.
#pragma once

#include "Bedrock/Core/Text/AString.h"

// The form for static tables.
struct AConstResourceId {
    const TCHAR* name = u"";
    int id = -1;
};

class ResourceId {
public:
    ResourceId() = default;
    ResourceId(const AString& name, int id) : m_name(name), m_id(id) {}
    ResourceId(const AConstResourceId& id) : m_name(id.name), m_id(id.id) {}

    const AString& name() const { return m_name; }
    int id() const { return m_id; }
    bool isValid() const { return m_id > 0; }
    // Returns a text such as "{IDS_UST_FT-10161}".
    AString toString() const { return AString().format("{%s-%d}", m_name, m_id); }

    friend bool operator==(const ResourceId& a, const ResourceId& b) = default;
    friend bool operator<(const ResourceId& a, const ResourceId& b) {
        const int order = a.m_name.compare(b.m_name);
        return order ? order < 0 : a.m_id < b.m_id;
    }

    // Orders the two ids as `ResourceSelector::safeCompare` does.
    int compareCoreId(const CoreId& other) const;

private:
    AString m_name;
    int m_id = -1;
};
