// The user's options. They are loaded once at the start (see SettingsFileLocationManager.h) from the
// application's profile, the file "Ostin.ini"; a key that is missing there has its default. There is no
// saving: each setter writes its key at once, and returns whether that succeeded. The new value holds for
// this run either way.
//
//     if (getOptions()->getSaveReminderMinutes() > 60) getOptionsForWrite()->setSaveReminderMinutes(60);
//
// Most options, with their getters and setters, are rows of OptionKeys.def. Load the options before other
// threads use them, and change them on the main thread; any thread may read them meanwhile.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/Username.h"
#include "Bedrock/Options/Product/ManageProductDisciplines.h"
#include "Bedrock/Options/Settings/NamedPaths.h"
#include "Bedrock/Options/Settings/OptionsBundle.h"
#include "Bedrock/Options/Settings/OptionTypes.h"
#include "Bedrock/Options/Settings/OptionValue.h"

#include <array>
#include <concepts>
#include <optional>

class Options : public AObject {
public:
    BEDROCK_RUNTIME_CLASS(Options, AObject)

    Options();
    ~Options() override;
    const ARuntimeClass* getRuntimeClass() const { return getRuntimeClass_(); }

    // --- The profile: that of the application object, or in a program without one the product's ini file.
    // These are thread-safe, and several processes may write at once.

    static int getProfileInt(const TCHAR* section, const TCHAR* key, int defaultValue);
    static AString getProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* defaultValue);
    static bool writeProfileInt(const TCHAR* section, const TCHAR* key, int value);
    // Refuses a text with a line break or a null character. Null removes the key.
    static bool writeProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* value);
    template <std::same_as<AString> Text>
    static bool writeProfileString(const TCHAR* section, const TCHAR* key, const Text& value) {
        return int(wcslen(value)) == value.getLength() && writeProfileString(section, key, value.astr());
    }
    // Reads a number that an administrator has set in the registry.
    static int getCadManagerInt(const TCHAR* section, const TCHAR* entry, int defaultValue);

    // --- Starting

    // Makes the file at `path`, or for null the product's ini file, the profile. Returns false if `path`
    // names no file; the application object then has no profile.
    static bool setUseIniFile(const AString* path);
    // Clears the file's read-only mark and converts it to UTF-16, as far as that is possible.
    static void makeIniFileWritable();
    void loadOptions();

    // Lets the bundle read its keys, and takes it over.
    void acquireOptionsBundle(Owner<OptionsBundle>& bundle);
    OptionsBundle* getOptionsBundle(OptionsBundleType type) const; // null if there is none

    // --- The accessors of the table

private:
    template <class T> using Argument = std::conditional_t<std::is_class_v<T>, const T&, T>;
    template <class T> using Field = std::conditional_t<std::is_class_v<T>, OptionValue<T>, T>;
    using Text = OptionValue<AString>;

    // The writers. Each stores the value in its field, and but for one returns the result of the write.
    template <class T> bool store(Field<T>& field, const T& value, const TCHAR* section, const TCHAR* key) {
        field = value;
        if constexpr (std::is_class_v<T>)
            return writeProfileString(section, key, value);
        else
            return writeProfileInt(section, key, int(value));
    }
    template <class T> void storeSilently(T& field, T value, const TCHAR* section, const TCHAR* key) {
        store(field, value, section, key);
    }
    bool storeIfChanged(Text& field, const AString& value, const TCHAR* section, const TCHAR* key);
    bool storeRelativePath(Text& field, const AString& path, const TCHAR* section, const TCHAR* key);
    bool storeUnlessPlaying(bool& field, bool value, const TCHAR* section, const TCHAR* key);

public:
#define OPTION_GETTER(type, field, ...) __VA_OPT__(type __VA_ARGS__() const { return field; })
#define OPTION_SETTER(section, key, type, field, writer, ...)                                                \
    __VA_OPT__(auto __VA_ARGS__(Argument<type> value) { return writer(field, value, section, key); })
#define SPECIAL_OPTION(section, key, type, field, value, getter, setter, initial, rule, writer)              \
    OPTION_GETTER(type, field, getter)                                                                       \
    OPTION_SETTER(section, key, type, field, writer, setter)
#define SMALL_OBJECT_SIZE(key, field, fallback, place, getter, setter, defaultGetter)                        \
    OPTION_GETTER(int, field, getter)                                                                        \
    OPTION_SETTER(u"Graphics", key, int, field, store, setter)                                               \
    static int defaultGetter() { return getDefaultSmallObjectSize(key, fallback); }
#include "Bedrock/Options/Settings/OptionKeys.def"
#undef OPTION_GETTER
#undef OPTION_SETTER

    // --- Graphics and colors

    HardwareMode getUseGraphicsHardware() const; // always Hardware in a playback or a regression run
    bool setUseGraphicsHardware(HardwareMode mode, bool persist);
    bool setUseSoftwareMode(bool on); // false changes nothing

    // Slots count from 0 to 15. Any other reads as white, and setting it changes nothing but returns true.
    DWORD getCustomColor(int slot) const;
    bool setCustomColor(int slot, DWORD color);

    // Both come from a private profile.
    static bool getUseSmallObjectsSettingsDialog();
    static bool getDefaultSuppressFCDetection();
    bool suppressFCDetection() const { return m_suppressFCDetection; }

    // --- The material library, as it was found by the load

    AString getMaterialLibraryFile() const { return m_materialLibraryFile; }
    const Arr<AString>& getMaterialLibraryPaths() const { return m_materialLibraryPaths; }
    bool getMaterialLibraryVersion(AString& version) const; // reads the profile; false if it is empty
    AString getMorielTexturePath() const { return m_texturePath; }
    void setMorielTexturePath(const AString& folder) { m_texturePath = folder; } // for this run only

    // --- Templates, libraries and other paths

    // The profile's sections for the language, such as "DirectoriesENU".
    AString getDirectoriesLanguage() const { return m_directoriesSection; }
    AString getSamplesLanguage() const { return m_samplesSection; }

    // Those that have a name and exist, or after `setDefaultTemplates` its list as it was given. While a
    // journal is played, the ones it was recorded with.
    const NamedPaths& getDefaultTemplates() const;
    AString getFirstDefaultTemplate() const;
    NamedPaths getLanguageSpecificSamples() const;
    AString getDataLibraryLocations() const { return m_dataLibraryLocations; }
    void getDataLibraryLocations(NamedPaths& libraries) const;
    // The forms that take a list store nothing, and return false, unless `canJoinPairList` holds.
    bool setDefaultTemplates(const NamedPaths& templates);
    bool setDataLibraryLocations(const NamedPaths& libraries);
    bool setDataLibraryLocations(const AString& text);
    bool setAdditionalRenderAppPaths(const Arr<AString>& folders);
    // `AutoName` returns the new folder from now on, unless it is one that the next start would replace.
    bool setDefaultPathForUserFiles(const AString& folder);
    bool setRootPathForPointClouds(const AString& folder);

    AString getLookupTablesPath() const { return m_pipeLookupPath; }
    AString getConduitSizeLookupPath() const { return m_conduitLookupPath; }
    AString getWorkflowDirectory() const { return u"Workflows"; }

    // A folder is valid if it or its drive exists.
    static bool validDataLibraryPath(const AString& folder);
    static bool validDefaultPathForUserFiles(const AString& folder) { return validDataLibraryPath(folder); }
    static bool validFamilyTemplatePath(const AString& folder) { return validDataLibraryPath(folder); }
    static bool validDefaultTemplate(const AString& path);

    // --- Disciplines, and what depends on the edition

    int getDisciplineOption() const;          // bits of DisciplineOption; all outside the full edition
    AString getDefaultViewDiscipline() const; // while a journal is played, the one it was recorded with
    bool setDefaultViewDiscipline(const AString& name);
    // Counts Architecture, Structure, Mechanical, Electrical, Plumbing and Coordination from 0; 6 for any
    // other. The setter returns false for the index that is set already.
    int getDefaultViewDisciplineIndex() const;
    bool setDefaultViewDisciplineIndex(int index);

    bool getDontUpdateAnalyticalSupportInfo() const; // true without the structural tools
    bool getEnableDesignOptions() const;             // can be off only in the light edition
    bool getShowDesignOptionOnStatusBar() const;

    // Both warn, and return false, for a category that TagsOnPlacement.def does not list.
    bool getTagOnPlacement(int category) const;
    bool setTagOnPlacement(int category, bool on);

    // --- The user

    Username getUsername() const; // warns if it is empty, as it is before the load
    AString getUsernameAsAString() const { return getUsername().asAString(); }
    // Refuses an empty name. Also takes over the id of a user who is signed in.
    bool setUsername(const Username& name);
    AString getUserId() const; // of the user who is signed in, or who was the last one

    // Returns the id of the user who is signed in to the cloud services, if one is.
    using SignedInUserId = std::optional<AString> (*)();
    static SignedInUserId s_signedInUserId;

    // The profile holds it encrypted for this user. If that is not possible, nothing is written.
    AString getCEAPassword() const { return m_ceaPassword; }
    bool setCEAPassword(const AString& password);

    void setWorksharingDisplayUpdateFrequency(int seconds); // clamped; see WorksharingFrequencyThresholds
    bool shouldUpdateWorksharingViewMode() const {
        return m_worksharingDisplayUpdateFrequency != WorksharingFrequencyThresholds::Never;
    }

    // --- Help. An empty setting gives the product's own value.

    AString getHelpFileLocation() const;
    AString getOnlineHelpLocale() const;
    AString getOnlineHelpServer() const;
    bool setOnlineHelpServer(const AString& address, bool persist);
    AString getOnlineHelpServerPath() const; // "/OZN/2019/ENU"
    bool getUseOnlineHelpServer() const;     // also tests the connection, which may block

    // --- Others

    bool getLogSystemInventory() const; // a debug mode may forbid it
    bool deleteCorruptedOnOpen() const; // whether a wrong checksum ends a load instead of only being reported

    // The key is written but never read: the flag is true again at each start.
    bool getShowDynamicViewDialogIn2D() const { return m_showDynamicViewDialogIn2D; }
    bool setShowDynamicViewDialogIn2D(bool show) {
        return store(m_showDynamicViewDialogIn2D, show, u"DynamicView", u"ShowDialogIn2DViews");
    }

    // --- Journals. A hint records an option, and while that journal is played the getter returns the
    // recorded value.

    void writeDefaultTemplateJournalHint() const;
    void writeDefaultViewDisciplineJournalHint() const;
    void writeDefaultTemplateAndViewDisciplineJournalHint() const;
    void setDefaultTemplateForPlayback(const AString& text);
    void setDefaultViewDisciplineForPlayback(const AString& name) { m_playedViewDiscipline = name; }

private:
    static constexpr int customColorCount = 16;
    static constexpr DWORD white = 0xFFFFFF;
    struct TagOnPlacement {
        int category;
        const TCHAR* name;
        const TCHAR* key;
        bool byDefault, byOldDefault;
    };
    static constexpr TagOnPlacement tagsOnPlacement[] = {
#define TAG(...) {__VA_ARGS__},
#include "Bedrock/Options/Settings/TagsOnPlacement.def"
#undef TAG
    };

    static AString customColorKey(int slot) { return AString().format("CustomColor%d", slot + 1); }
    static int getDefaultSmallObjectSize(const TCHAR* key, int fallback);
    AString getDefaultTemplatesString() const;
    bool setDefaultTemplatesString(const AString& text);
    bool setUserId(const AString& id) { return store(m_userId, id, u"Partitions", u"UserId"); }

    void loadBundles();
    void loadSmallObjectSizes();
#define LOAD_STEP(function) void function();
#define SPECIAL_OPTION(section, key, type, field, value, getter, setter, initial, rule, writer)              \
    Field<type> field{initial};
#define SMALL_OBJECT_SIZE(key, field, fallback, place, getter, setter, defaultGetter) int field = fallback;
#include "Bedrock/Options/Settings/OptionKeys.def"

    HardwareMode m_hardwareMode = HardwareMode::Hardware;
    std::array<DWORD, customColorCount> m_customColors;
    vmk::Map<int, bool> m_tagOnPlacement;
    Text m_username;
    Text m_ceaPassword;
    bool m_showDynamicViewDialogIn2D = true;
    bool m_suppressFCDetection = false;

    AString m_directoriesSection;
    AString m_samplesSection;
    AString m_templatePath;
    Text m_dataLibraryLocations;
    AString m_pipeLookupPath;
    AString m_conduitLookupPath;
    AString m_materialLibraryFile;
    Arr<AString> m_materialLibraryPaths;
    Text m_texturePath;

    Text m_playedTemplatesText;
    Text m_playedViewDiscipline;
    struct Templates {
        AString source; // the text that they were parsed from
        NamedPaths paths;
        friend bool operator==(const Templates&, const Templates&) = default;
    };
    mutable OptionValue<Templates> m_templates;

    vmk::Set<AString> m_unwrittenKeys; // of `storeIfChanged`, whose last write failed
    OwnerArr<OptionsBundle> m_bundles;
    bool m_areBundlesCreated = false;
};

// The process's options. Never null; before the load they have their initial values.
const Options* getOptions();
Options* getOptionsForWrite();

// The name of a file without its folder and extension.
AString getShortFileName(const AString& path);
