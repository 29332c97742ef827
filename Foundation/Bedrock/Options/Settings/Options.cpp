// The getters and setters of `Options` that do more than a row of the table can say.
#include "Bedrock/Options/Settings/Options.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/CollaborationModes.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/System/DataProtection.h"

#include <algorithm>

BEDROCK_DEFINE_RUNTIME_CLASS(Options);

// Constant initialization puts the null in place before any code runs, so an assignment made while
// other modules load is not overwritten later.
constinit Options::SignedInUserId Options::s_signedInUserId = nullptr;

namespace {

// The position is the index that callers see, and the text is what the profile stores. A renamed
// entry no longer matches names already stored, and a moved one changes what an index means.
constexpr const TCHAR* viewDisciplines[] = {u"Architecture", u"Structure", u"Mechanical",
                                            u"Electrical",   u"Plumbing",  u"Coordination"};

// Returns a reference to one of its arguments, so both must outlive the result. An empty `played`
// counts as nothing recorded, and the stored value then applies even in a playback.
const AString& playedOr(const AString& played, const AString& stored) {
    return FYI::filePlaying() && !played.isEmpty() ? played : stored;
}

bool isLT() { return getManageProductDisciplines().isLT(); }

} // namespace

const Options* getOptions() { return getOptionsForWrite(); }
Options* getOptionsForWrite() { return &sharedInstance<Options>(); }

AString getShortFileName(const AString& path) { return FileUtil::Split(path).name; }

Options::Options() { m_customColors.fill(white); }
Options::~Options() = default;

// The bundle reads its keys before it joins the list, so `getOptionsBundle` does not find one
// without its values.
void Options::acquireOptionsBundle(Owner<OptionsBundle>& bundle) {
    if (!bundle) return;
    bundle->readProfileData();
    m_bundles.appendOne(std::move(bundle));
}

// The first match wins if two bundles share a type. An entry can be null, because
// `createAllBundles` appends even the null result of a creator.
OptionsBundle* Options::getOptionsBundle(OptionsBundleType type) const {
    for (const Owner<OptionsBundle>& bundle : m_bundles)
        if (bundle && bundle->getBundleType() == type) return bundle.get();
    return nullptr;
}

// --- Writers

bool Options::storeIfChanged(Text& field, const AString& value, const TCHAR* section, const TCHAR* key) {
    // A failed write leaves the new value in the field, so setting it again would look like no
    // change. The remembered key forces another attempt: after "A" fails, a second "A" equals the
    // field but is still written.
    const bool wasUnwritten = m_unwrittenKeys.erase(AString(key)) > 0;
    if (field == value && !wasUnwritten) return true;
    if (store(field, value, section, key)) return true;
    m_unwrittenKeys.insert(key);
    return false;
}

// The field keeps the path as given, while the profile gets its relative form. An empty path is
// written as it is.
bool Options::storeRelativePath(Text& field, const AString& path, const TCHAR* section, const TCHAR* key) {
    field = path;
    return writeProfileString(section, key, path.isEmpty() ? path : AutoName::relativizePath(path));
}

bool Options::storeUnlessPlaying(bool& field, bool value, const TCHAR* section, const TCHAR* key) {
    field = value;
    return FYI::filePlaying() || writeProfileInt(section, key, value);
}

// --- Graphics and colors

HardwareMode Options::getUseGraphicsHardware() const {
    return FYI::isInRegressionOrPlayback() ? HardwareMode::Hardware : m_hardwareMode;
}

// `m_hardwareMode` is the mode of this run, and `m_persistentHardwareMode` the one written to the
// profile. Without `persist` the two may differ, and the result is true.
bool Options::setUseGraphicsHardware(HardwareMode mode, bool persist) {
    m_hardwareMode = mode;
    return !persist || store(m_persistentHardwareMode, mode, u"Graphics", u"UseGraphicsHardware");
}

bool Options::setUseSoftwareMode(bool on) {
    return !on || setUseGraphicsHardware(HardwareMode::Software, /*persist=*/true);
}

DWORD Options::getCustomColor(int slot) const {
    // The cast makes a negative slot huge: -1 becomes 4294967295, so one comparison refuses both
    // ends.
    return unsigned(slot) < m_customColors.size() ? m_customColors[unsigned(slot)] : white;
}

bool Options::setCustomColor(int slot, DWORD color) {
    if (unsigned(slot) >= m_customColors.size()) return true;
    if (color > white) {
        dbgWarn("Invalid color");
        color = white;
    }
    m_customColors[unsigned(slot)] = color;
    // 0xFF in slot 0 becomes "0000ff" under the key "CustomColor1".
    return writeProfileString(u"Colors", customColorKey(slot), AString().format("%06x", color));
}

// --- Templates, libraries and other paths

AString Options::getDefaultTemplatesString() const {
    return playedOr(m_playedTemplatesText, m_defaultTemplatesText);
}

// Parses again when the text differs from the one behind the cached list, so a playback that
// switches the text needs no notification. The returned reference survives later changes because
// `OptionValue` keeps former versions.
const NamedPaths& Options::getDefaultTemplates() const {
    const AString text = getDefaultTemplatesString();
    // An empty list is never taken from the cache, so a template file that appears later is found
    // by the next call. A list with entries is not checked again while the text stays the same.
    if (const Templates& known = *m_templates; !known.paths.empty() && known.source == text)
        return known.paths;
    Templates templates{text, {}};
    for (auto& [name, path] : parsePairList(text, PathForm::Absolute))
        if (!name.trim().isEmpty() && validDefaultTemplate(path)) templates.paths.appendOne({name, path});
    // Assigning an equal value adds no version, so repeated parses that find nothing do not pile
    // up memory.
    m_templates = std::move(templates);
    return m_templates->paths;
}

AString Options::getFirstDefaultTemplate() const {
    const NamedPaths& templates = getDefaultTemplates();
    return templates.empty() ? AString() : templates[0].second;
}

bool Options::setDefaultTemplates(const NamedPaths& templates) {
    if (!canJoinPairList(templates, PathForm::Relative)) return false;
    const AString text = joinPairList(templates, PathForm::Relative);
    // The cached source is the very text stored next, so `getDefaultTemplates` returns this list
    // without dropping paths that do not exist.
    m_templates = Templates{text, templates};
    return setDefaultTemplatesString(text);
}

bool Options::setDefaultTemplatesString(const AString& text) {
    // Without this, a change made during a playback would stay hidden behind the recorded text.
    m_playedTemplatesText = text;
    return store(m_defaultTemplatesText, text, m_directoriesSection, u"DefaultTemplate");
}

void Options::setDefaultTemplateForPlayback(const AString& text) {
    // A list from `setDefaultTemplates` may be cached under this same text without its files
    // having been tested; clearing it makes the next read parse anew.
    m_templates = Templates();
    m_playedTemplatesText = text;
}

NamedPaths Options::getLanguageSpecificSamples() const {
    NamedPaths samples = parsePairList(m_defaultSamplesText, PathForm::Unchanged);
    for (auto& [name, path] : samples) name.trim();
    return samples;
}

void Options::getDataLibraryLocations(NamedPaths& libraries) const {
    libraries = parsePairList(m_dataLibraryLocations, PathForm::Absolute);
}

bool Options::setDataLibraryLocations(const NamedPaths& libraries) {
    return canJoinPairList(libraries, PathForm::Relative) &&
           setDataLibraryLocations(joinPairList(libraries, PathForm::Relative));
}

bool Options::setDataLibraryLocations(const AString& text) {
    // Compared before the store replaces the field. A repeated value leaves no comment, even if
    // `storeIfChanged` writes it again after a failure.
    if (text != m_dataLibraryLocations) FYI::fyiComment(AString().format("setDataLibraryLocations=%s", text));
    return storeIfChanged(m_dataLibraryLocations, text, m_directoriesSection, u"DataLibraryLocations");
}

bool Options::setAdditionalRenderAppPaths(const Arr<AString>& folders) {
    AString text;
    StringUtil::combineArrayToStrings(folders, text, u'|', /*maxLength=*/0);
    return setAdditionalRenderAppPaths(text);
}

bool Options::setDefaultPathForUserFiles(const AString& folder) {
    // A folder that fails the test is still stored and written; only the call to `AutoName` is
    // skipped.
    if (validDefaultPathForUserFiles(folder)) AutoName::setPathForUserFiles(folder);
    return store(m_defaultPathForUserFiles, folder, u"Directories", u"ProjectPath");
}

bool Options::setRootPathForPointClouds(const AString& folder) {
    if (!FileUtil::Split(folder).isRelative()) AutoName::setPathForPointCloudFiles(folder);
    return store(m_rootPathForPointClouds, folder, u"Directories", u"RootPathForPointClouds");
}

bool Options::validDataLibraryPath(const AString& folder) {
    return !folder.isEmpty() &&
           (FileUtil::dirExists(folder) || FileUtil::driveExists(FileUtil::Split(folder).drive));
}

bool Options::validDefaultTemplate(const AString& path) {
    return !path.isEmpty() && FileUtil::fileExists(path);
}

// --- Disciplines

int Options::getDisciplineOption() const {
    return getManageProductDisciplines().isOneBox() ? m_disciplineOption : DisciplineOption::All;
}

AString Options::getDefaultViewDiscipline() const {
    return playedOr(m_playedViewDiscipline, m_defaultViewDiscipline);
}

bool Options::setDefaultViewDiscipline(const AString& name) {
    m_playedViewDiscipline = name;
    return store(m_defaultViewDiscipline, name, u"ViewOptions", u"DefaultViewDiscipline");
}

int Options::getDefaultViewDisciplineIndex() const {
    const AString name = getDefaultViewDiscipline();
    return int(std::ranges::find_if(viewDisciplines, [&name](const TCHAR* known) { return name == known; }) -
               viewDisciplines);
}

bool Options::setDefaultViewDisciplineIndex(int index) {
    if (unsigned(index) >= std::size(viewDisciplines) || index == getDefaultViewDisciplineIndex())
        return false;
    return setDefaultViewDiscipline(viewDisciplines[index]);
}

bool Options::getDontUpdateAnalyticalSupportInfo() const {
    return m_dontUpdateAnalyticalSupportInfo || !getManageProductDisciplines().structuralToolsEnabled();
}

bool Options::getEnableDesignOptions() const { return !isLT() || m_enableDesignOptions; }

bool Options::getShowDesignOptionOnStatusBar() const {
    // Where `isLT` holds, the status bar follows the design options themselves, and the separate
    // setting is ignored.
    return isLT() ? m_enableDesignOptions : m_showDesignOptionOnStatusBar;
}

bool Options::getTagOnPlacement(int category) const {
    if (const auto found = m_tagOnPlacement.find(category); found != m_tagOnPlacement.end())
        return found->second;
    dbgWarn("Looking up Tag On Placement settings for an unhandled element category.");
    return false;
}

bool Options::setTagOnPlacement(int category, bool on) {
    for (const TagOnPlacement& tag : tagsOnPlacement)
        if (tag.category == category)
            return store(m_tagOnPlacement[category], on, u"TagOnPlacement", tag.key);
    dbgWarn("Trying to write Tag On Placement settings for an unhandled category of element.");
    return false;
}

// --- The user

Username Options::getUsername() const {
    const AString& name = m_username;
    if (name.isEmpty()) dbgWarn("User name should not be empty.");
    return name;
}

bool Options::setUsername(const Username& name) {
    if (name.isNoOne()) return false;
    m_username = name.asAString();
    const bool isWritten = writeProfileString(u"Partitions", u"Username", name.asAString());
    if (const std::optional<AString> id = s_signedInUserId()) setUserId(*id);
    return isWritten;
}

AString Options::getUserId() const {
    if (FYI::isInRegressionOrPlayback() && regressionTestCloudBasedWorkflow()) return m_userId;
    const std::optional<AString> id = s_signedInUserId();
    // Reading can write: the id of a newly signed-in user goes to the field and the profile, so
    // that it is still known after signing out. The comparison keeps ordinary reads from writing.
    if (id && !id->isEmpty() && *id != *m_userId) const_cast<Options*>(this)->setUserId(*id);
    return m_userId;
}

bool Options::setCEAPassword(const AString& password) {
    m_ceaPassword = password;
    // An empty password skips the encryption and is written as an empty text, which replaces the
    // stored one. If the encryption fails, the field above has changed already but the profile has
    // not.
    const std::optional<CString> stored =
        password.isEmpty() ? CString() : platform::protectForUser(password.astr());
    return stored && writeProfileString(u"Misc", u"CEAPassword", *stored);
}

void Options::setWorksharingDisplayUpdateFrequency(int seconds) {
    using Limits = WorksharingFrequencyThresholds;
    // 2 becomes 5, and 1000 becomes 61, which is `Never` and so switches the updating off.
    store(m_worksharingDisplayUpdateFrequency, std::clamp(seconds, Limits::MostFrequent, Limits::Never),
          u"Partitions", u"WorksharingDisplayFrequency");
}

// --- Help

AString Options::getHelpFileLocation() const {
    return m_helpFileLocation->isEmpty() ? AutoName::getHelpDirectory() + u"\\WBH\\index.html"
                                         : *m_helpFileLocation;
}

AString Options::getOnlineHelpLocale() const {
    return m_onlineHelpLocale->isEmpty() ? National::getOstinXXX() : *m_onlineHelpLocale;
}

AString Options::getOnlineHelpServer() const {
    if (!m_onlineHelpServer->isEmpty()) return m_onlineHelpServer;
    AString address = DeploymentSettings().getAddress(u"OnlineHelp", u"https://help%s.corvanta.example");
    // A pre-release product turns "help%s" into "help-beta", any other into "help". An address
    // from the deployment settings without the placeholder stays as it is.
    address.replace(u"%s", product().isPreRelease() ? u"-beta" : u"");
    return address;
}

bool Options::setOnlineHelpServer(const AString& address, bool persist) {
    m_onlineHelpServer = address;
    return !persist || writeProfileString(u"Documentation", u"OnlineHelpServer", address);
}

AString Options::getOnlineHelpServerPath() const {
    return AString().format("%s%s/%s", isLT() ? u"/OZNLT/" : u"/OZN/",
                            product().getProductReleaseNumber(/*releasedForm=*/true), getOnlineHelpLocale());
}

bool Options::getUseOnlineHelpServer() const {
    // The setting is tested first, so no connection is tried when it is off. Without an address
    // for the test the answer is false, whatever the setting says.
    if (!m_useOnlineHelpServer) return false;
    const AString address = DeploymentSettings().getAddress(u"ConnectionTest", u"");
    return !address.isEmpty() && FileUtil::checkURLConnection(address, /*allowRedirect=*/true);
}

// --- Others

bool Options::getLogSystemInventory() const {
    return m_logSystemInventory && !DebugModes::DoNotLogInventory.isSet();
}

bool Options::deleteCorruptedOnOpen() const {
    return m_purgeTaintedOnOpen || DebugModes::DeleteTaintedElements.isSet();
}
