// Identifies a model across all of its copies and saves.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

class ModelIdentity {
public:
    BEDROCK_PERSISTENT_VALUE(ModelIdentity)

    constexpr ModelIdentity() = default; // invalid
    explicit constexpr ModelIdentity(const GUIDvalue& guid) : m_identityGUID(guid) {}

    GUIDvalue getGUID() const { return m_identityGUID; }
    bool isInvalid() const { return m_identityGUID.isNull(); }
    bool equalTo(const ModelIdentity& other) const { return *this == other; }
    friend bool operator==(const ModelIdentity&, const ModelIdentity&) = default;
    friend bool operator<(const ModelIdentity& a, const ModelIdentity& b) {
        return a.m_identityGUID < b.m_identityGUID;
    }

    static const ModelIdentity invalidIdentity;
    static const ModelIdentity identityForFileBasedModel;
    static const ModelIdentity identityForPre2013Model;

private:
    GUIDvalue m_identityGUID;
};
