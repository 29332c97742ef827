// One saved state of a model: the GUID of its last save, and how often it has been saved.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

class DocumentVersion {
public:
    BEDROCK_PERSISTENT_VALUE(DocumentVersion)
    static constexpr const char* hasPersistentName(int*) { return "UniqueDocumentVersionIdentifierNew"; }

    DocumentVersion() = default; // not valid
    DocumentVersion(GUIDvalue versionGUID, int numberOfSaves)
        : m_lastEpisodeGUID(versionGUID), m_numIncrements(numberOfSaves) {}
    // The caller owns the copy; null when there is no memory for it.
    DocumentVersion* __cloneForAPIOnly() const;

    GUIDvalue getVersionGUID() const { return m_lastEpisodeGUID; }
    int getNumberOfSaves() const { return m_numIncrements; }
    bool isValid() const { return !m_lastEpisodeGUID.isNull() || m_numIncrements > 0; }
    bool isEqual(const DocumentVersion& other) const { return *this == other; }
    friend bool operator==(const DocumentVersion&, const DocumentVersion&) = default;
    AString toString() const; // the GUID, "_" and the number of saves

private:
    GUIDvalue m_lastEpisodeGUID;
    int m_numIncrements = 0;
};
static_assert(sizeof(DocumentVersion) == 20);
