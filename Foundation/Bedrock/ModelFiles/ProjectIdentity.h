// Identifies a project, to which several models may belong.
#pragma once

#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

// Weak links stay with the object: a copy has none.
class ProjectIdentity : public ReferenceableClass {
public:
    BEDROCK_PERSISTENT_VALUE(ProjectIdentity)

    ProjectIdentity() = default; // invalid
    explicit ProjectIdentity(const GUIDvalue& guid) : m_guid(guid) {}

    GUIDvalue getGUID() const { return m_guid; }
    bool isEqual(const ProjectIdentity& other) const { return *this == other; }
    bool operator==(const ProjectIdentity& other) const { return m_guid == other.m_guid; }
    // By the bytes in memory, not by the text.
    bool operator<(const ProjectIdentity& other) const { return m_guid < other.m_guid; }

private:
    GUIDvalue m_guid;
};
