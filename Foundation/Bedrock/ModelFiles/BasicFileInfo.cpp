#include "Bedrock/ModelFiles/BasicFileInfo.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/ModelFiles/BasicFileInfoStream.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Storage/Files/FileUtil.h"

namespace {

constexpr TCHAR ownAuthor[] = u"Corvanta Ostin";
constexpr TCHAR unknownLocale[] = u"???";

AString runningReleaseName() { return AutoName::getProductReleaseName(/*releasedForm=*/true); }
AString runningReleaseNumber() { return AutoName::getProductReleaseNumber(/*releasedForm=*/true); }

// "Beta 2" of "Corvanta Ostin 2019 Beta 2".
AString preReleaseTailOf(const AString& name) {
    for (const TCHAR* const marker : {u"Alpha", u"Beta"})
        if (const int start = name.find(marker); start >= 0) return name.mid(start);
    return {};
}

const char* nameOf(WorksharingState state) {
    switch (state) {
    case WorksharingState::Central:
        return "Central";
    case WorksharingState::Local:
        return "Local";
    case WorksharingState::InProgress:
        return "In progress";
    case WorksharingState::CreatedLocal:
        return "Created Local";
    }
    dbgWarn("BasicFileInfo WorksharingState unknown");
    return "Unknown";
}

} // namespace

BasicFileInfo::BasicFileInfo()
    : m_productReleaseName(runningReleaseName()), m_format(runningReleaseNumber()),
      m_vmkVersion(AutoName::vmkVersionString()), m_localeWhenSaved(unknownLocale),
      m_author(DebugModes::PretendFileForeign.isSet() ? u"FOREIGN" : ownAuthor) {
    combineReleaseNameAndVmkVersionToBuildVersion();
}

Owner<BasicFileInfo> BasicFileInfo::extract(const AString& file) { return TRANSLATED(extract_(file)); }

Owner<BasicFileInfo> BasicFileInfo::extract_(const AString& file) {
    CHECK(FileUtil::fileExists(file), FileArgumentNotFoundException, "file", "File does not exist.");
    Owner<BasicFileInfo> info = makeOwner<BasicFileInfo>();
    const bool isRead =
        !DebugModes::CrashSoftOnExtractBasicFileInfo.isSet() && extractBasicFileInfo_FilePath(file, *info);
    CHECK_STATE(
        isRead,
        "The file is a newer format file where the structure of the BasicFileInfo storage has changed, or "
        "the file is saved in very old version of Ostin without basic file data.");
    return info;
}

bool BasicFileInfo::isForeign() const { return !m_author.isEmpty() && m_author != ownAuthor; }

LanguageType::Enum BasicFileInfo::getLanguageWhenSaved() const {
    for (const TCHAR* const unknown : {u"", unknownLocale, u"00000000-0000-0000-0000-000000000000"})
        if (m_localeWhenSaved == unknown) return LanguageType::Unknown;
    return National::convertLanguageXXXToType(m_localeWhenSaved);
}

bool BasicFileInfo::isSavedInCurrentVersion() const {
    return !m_productReleaseName.isEmpty() && m_productReleaseName.find(runningReleaseNumber()) >= 0 &&
           preReleaseTailOf(m_productReleaseName) == preReleaseTailOf(runningReleaseName());
}

bool BasicFileInfo::isSavedInLaterVersion() const {
    int saved = 0, running = 0;
    return !m_productReleaseName.isEmpty() && releaseYear().toInt(&saved) &&
           runningReleaseNumber().toInt(&running) && saved > running;
}

AString BasicFileInfo::releaseYear() const {
    const int start = m_productReleaseName.find(u"20");
    return start < 0 ? AString(u"2009") : m_productReleaseName.mid(start, 4);
}

void BasicFileInfo::combineReleaseNameAndVmkVersionToBuildVersion() {
    m_buildVersion = AString();
    if (m_productReleaseName.isEmpty() || m_vmkVersion.isEmpty())
        return dbgWarn(
            "Can't initialize m_buildVersion before m_productReleaseName and m_vmkVersion are initialized.");
    m_buildVersion.format("%s (Build: %s)", m_productReleaseName, m_vmkVersion);
}

void BasicFileInfo::splitBuildVersionToReleaseNameAndVmkVersion() {
    m_productReleaseName = m_vmkVersion = AString();
    if (m_buildVersion.isEmpty())
        return dbgWarn(
            "Can't initialize m_productReleaseName and m_vmkVersion before m_buildVersion is initialized.");
    const int opening = m_buildVersion.find(u'(');
    if (opening < 0) return;
    m_productReleaseName = m_buildVersion.left(opening - 1);
    const int colon = m_buildVersion.find(u':'), closing = m_buildVersion.reverseFind(u')');
    const int start = colon + 2;
    if (colon >= 0 && closing > start) m_vmkVersion = m_buildVersion.mid(start, closing - start);
}

AString BasicFileInfo::debugDump() const {
    AString text = AString(u"Worksharing: ") + (m_isWorkshared ? nameOf(m_worksharingState) : "Not enabled");
    const auto add = [&](int firstVersion, const char* label, const auto& value) {
        if (m_version >= firstVersion) text.append(u"\r\n").append(label).append(u": ").append(value);
    };
    add(0, "Username", m_username);
    add(0, "Central Model Path", m_centralPath);
    add(12, "Format", m_format);
    add(12, "Build", m_vmkVersion);
    add(1, "Last Save Path", m_savedPath);
    add(3, "Open Workset Default", m_openWorksetDefault);
    add(4, "Project Kestrel File", int(m_isProjectKestrelFile));
    add(5, "Central Model Identity", m_centralIdentity.getGUID().asAString());
    add(6, "Locale when saved", m_localeWhenSaved);
    add(7, "All Local Changes Saved To Central", int(m_allLocalChangesSavedToCentral));
    add(8, "Central model's version number corresponding to the last reload latest", m_latestCentralVersion);
    add(8, "Central model's episode GUID corresponding to the last reload latest",
        m_latestCentralEpisodeGUID.asAString());
    add(9, "Unique Document GUID", m_documentVersion.getVersionGUID().asAString());
    add(9, "Unique Document Increments", m_documentVersion.getNumberOfSaves());
    add(10, "Model Identity", m_modelIdentity.getGUID().asAString());
    add(11, "IsSingleUserCloudModel", m_isSingleUserCloudModel ? "True" : "False");
    add(13, "Author", m_author);
    return text;
}
