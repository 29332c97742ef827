// What a model file says about itself, to be read without opening the model: its role in worksharing, who
// saved it, where and with which release. BasicFileInfoStream.h reads and writes it.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Interface/ApplicationEnums.h"
#include "Bedrock/ModelFiles/DocumentVersion.h"
#include "Bedrock/ModelFiles/ModelIdentity.h"

enum class WorksharingState : std::int32_t { Central = 0, Local = 1, InProgress = 2, CreatedLocal = 3 };

class BasicFileInfo {
public:
    static constexpr int CurrentVersion = 13; // of the stream

    BasicFileInfo(); // describes a file that the running product saves
    Owner<BasicFileInfo> copy() const { return makeOwner<BasicFileInfo>(*this); }
    friend bool operator==(const BasicFileInfo&, const BasicFileInfo&) = default;

    // Throws FileArgumentNotFoundException, or InvalidOperationException for a file without a readable
    // record.
    static Owner<BasicFileInfo> extract(const AString& file);

    BasicFileInfo& username(const AString& name) { return set(m_username, name); }
    BasicFileInfo& centralPath(const AString& path) { return set(m_centralPath, path); }
    BasicFileInfo& buildVersion(const AString& text) { return set(m_buildVersion, text); }
    BasicFileInfo& centralIdentity(const ModelIdentity& identity) { return set(m_centralIdentity, identity); }
    BasicFileInfo& isWorkshared(bool workshared) { return set(m_isWorkshared, workshared); }
    BasicFileInfo& localeWhenSaved(const AString& code) { return set(m_localeWhenSaved, code); }
    BasicFileInfo& savedPath(const AString& path) { return set(m_savedPath, path); }
    BasicFileInfo& worksharingState(WorksharingState state) { return set(m_worksharingState, state); }

    AString getUsername() const { return m_username; }
    AString getCentralPath() const { return m_centralPath; }
    AString getFormat() const { return m_format; }
    AString getSavedInVersion() const { return m_productReleaseName; }
    AString getAuthor() const { return m_author; }
    DocumentVersion getDocumentVersion() const { return m_documentVersion; }
    GUIDvalue getModelIdentity() const { return m_modelIdentity.getGUID(); }
    int getLatestCentralVersion() const { return m_latestCentralVersion; }
    GUIDvalue getLatestCentralEpisodeGUID() const { return m_latestCentralEpisodeGUID; }
    bool allLocalChangesSavedToCentral() const { return m_allLocalChangesSavedToCentral; }
    bool isWorkshared() const { return m_isWorkshared; }

    // Only a workshared model or a single-user cloud model has a role.
    bool isCentral() const { return hasRole(WorksharingState::Central); }
    bool isLocal() const { return hasRole(WorksharingState::Local); }
    bool isInProgress() const { return hasRole(WorksharingState::InProgress); }
    bool isCreatedLocal() const { return hasRole(WorksharingState::CreatedLocal); }

    bool isForeign() const; // another application wrote the file
    LanguageType::Enum getLanguageWhenSaved() const;
    bool isSavedInCurrentVersion() const; // a beta or an alpha release counts as another one
    bool isSavedInLaterVersion() const;
    AString debugDump() const; // the fields that a stream of `m_version` has, one a line

    // Between `m_buildVersion`, "name (Build: build)", and its two parts.
    void combineReleaseNameAndVmkVersionToBuildVersion();
    void splitBuildVersionToReleaseNameAndVmkVersion();
    AString releaseYear() const; // four characters from the "20" in the release name, else "2009"

    // The application fills these in before it writes the record.
    bool m_isWorkshared = false;
    bool m_isSingleUserCloudModel = false;
    WorksharingState m_worksharingState = WorksharingState::Local;
    AString m_username;
    ModelIdentity m_centralIdentity;
    ModelIdentity m_modelIdentity;
    AString m_centralPath;
    AString m_buildVersion;
    AString m_productReleaseName;
    AString m_format;     // the release number
    AString m_vmkVersion; // the build
    AString m_savedPath;
    AString m_localeWhenSaved;
    AString m_author;
    int m_version = CurrentVersion; // of the stream that the record was read from
    int m_openWorksetDefault = 3;
    bool m_isProjectKestrelFile = false;
    bool m_allLocalChangesSavedToCentral = false;
    DocumentVersion m_documentVersion;
    // Of the central model, when its changes were last loaded.
    int m_latestCentralVersion = -1;
    GUIDvalue m_latestCentralEpisodeGUID;

private:
    static Owner<BasicFileInfo> extract_(const AString& file);

    template <class T> BasicFileInfo& set(T& member, const T& value) {
        member = value;
        return *this;
    }
    bool hasRole(WorksharingState state) const {
        return (m_isWorkshared || m_isSingleUserCloudModel) && m_worksharingState == state;
    }
};
