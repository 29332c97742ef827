// The name of a user of the application. Names that differ only in the case of A to Z are the same user:
// "Müller" and "MÜLLER" are two.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

class Username {
public:
    BEDROCK_PERSISTENT_VALUE(Username)

    Username() = default;
    Username(const char* name) : m_name(name) {}
    Username(const AString& name) : m_name(name) {}
    void assign(const Username& other) { m_name = other.m_name; }
    AString asAString() const { return m_name; }
    bool isNoOne() const { return m_name.isEmpty(); }

    friend bool operator==(const Username& a, const Username& b) {
        return a.m_name.compareNoCase(b.m_name) == 0;
    }
    friend bool operator<(const Username& a, const Username& b) { return a.m_name < b.m_name; }

private:
    AString m_name;
};

class UsernameSet : public vmk::Set<Username> {
public:
    using vmk::Set<Username>::Set;
    void format(AString* out, const AString& separator) const; // appends the names
};
