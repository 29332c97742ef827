// Where the product keeps its files, and how it names new ones.
//
// Most folders are looked up once and stay as they were found; that is thread-safe. The setters, and what
// comes from the options or the language, are for the main thread. Unless its comment says otherwise, a
// function throws InternalException if the system cannot give the special folder that it builds on.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Storage/Files/FileVersionNumbers.h"
#include "Bedrock/Storage/Files/PathKind.h"

#include <mutex>
#include <optional>

class BroadcastManagerStateChange;

class AutoName : public Published<AutoName, Manage> {
public:
    const char* getManagerName() const override { return "AutoName"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

    // --- Names and versions; see `ManageProduct`

    static const AString& getProductExecutableName();
    static const AString& getProductExecutablePath();
    static const AString& vmkVersionString();
    static const AString& vmkBranchString();
    static AString getCorvanta(); // the maker's name
    static AString getProductInternalName();
    static AString getProductMarketingName();
    static AString getProductReleaseName(bool releasedForm);
    static AString getCorvantaProductReleaseName(bool releasedForm); // without the maker's name
    static AString getProductReleaseNumber(bool releasedForm);
    static AString getProductReleaseSubNumber();
    static AString getProductTLA();
    static AString getDotx64String() { return u".x64"; }
    static AString getSpacex64String() { return u" x64"; }

    // --- Registry paths, below a root of the caller's choice

    static AString getWow6432RegistryRootPath() { return u"Software\\Wow6432Node"; }
    static AString getMaterialLibraryRegistryPath();
    static AString getMaterialLibraryRegistryKey() { return u"LibraryPaths"; }
    static AString getTextureLibraryRegistryPath();
    static AString getProductReleaseRegistryRelativePath();

    // --- The installation

    static const AString& installedDirectory();
    static AString samplesDirectory();
    static AString getInternalAddinsDedicatedPath();
    static AString getConceptualEnergyAnalysisLibPath();
    static AString getFamilyDumpDirectory();
    // The folder of the product's language, else the one of "en-US", else the installation folder.
    static AString getLanguageResourceDirectory();
    static AString getHelpDirectory();

    // --- Folders beside the installation; empty if they were missing at the first call

    static AString getProjectsTopDir(); // "Journals", else the current folder
    static AString getMacrosTopDir();
    static AString getDataTopDir();
    static AString getRegressionTopDir();
    static AString getLegacyDataTopDir(); // below the regression folder, even if that is empty
    static AString macrosDirectory();     // the macros folder, else the current folder
    static AString getQATestDataTopDir(); // OSTINQATESTDATAPATH, else a network share

    // --- Folders of all users

    static AString allUsersAppDataDirectory();           // creates it, or throws CFileException*
    static AString allUsersAppDataDirectoryIfPossible(); // empty instead of any exception
    static AString getAllUsersAddinsDedicatedPath();     // creates it, or warns
    static AString getMacroPath();
    static AString getSystemDataPath();
    static AString getCorvantaSharedDirectory();
    static AString getOstinSharedDirectory();
    static AString getSystemDirectory();
    static AString getWindowsDirectory();

    // --- The user's data folder and what lies in it. These paths are empty if the user has no such folder,
    // as with a read-only home folder.

    static AString getCurrentUsersDataFilePath();
    static void createCurrentUsersDataFolder(); // if possible
    static AString getCurrentUsersAddinsDataFilePath();
    static AString getWebServicesCache(); // ends in '\'
    static AString getKeyboardShortcutsFile();
    static AString getUIStateFilename(); // creates its folder, which is named after the language
    static AString getConceptualEnergyAnalysisDataPath();

    // --- Files that lie there for an installed product, and in the installation of a development build

    static AString getMaterialUIConfigFile();
    static AString getOmniClassTaxonomyFilename();
    static AString getUniformatClassificationsSerializedFilename();
    static AString getZqfFontmapFilename();
    // With forced journaling paths, an ini file in the configuration folder comes first.
    static AString getOstinIniFilename();
    static AString getDebugIniFilename();
    // Returns false, and changes nothing, if there is no such file.
    static bool overrideOstinIniFilename(const AString& path);

    // --- Other folders of the user

    static AString getCurrentUserAddinsDedicatedPath(); // creates it, or warns
    static AString myDocumentsDirectory();
    static AString getCloudSharedLocalFolderName();
    static AString getPathForCloudSharedLocalFiles(); // one for each account
    static AString tempDirectory();
    static AString tempFileName();
    static AString getUniqueTempFolderName();

    // --- Folders from the options. The two setters hold for this run only.

    static AString getPathForUserFiles();
    static void setPathForUserFiles(const AString& folder);
    static AString getPathForPointCloudFiles();
    static void setPathForPointCloudFiles(const AString& folder);
    static AString templatesDirectory();
    static AString detailTemplatesDirectory() { return templatesDirectory(); }
    static AString profileTemplatesDirectory() { return templatesDirectory(); }
    static AString annotationSymbolTemplatesDirectory();
    static AString conceptModelsTemplatesDirectory();
    static AString titleblockTemplatesDirectory();
    static AString getPathKindPath(PathKind kind); // empty for an unknown kind

    // --- Journals

    // The folder of the journal that is being played back, if one is; `home` asks for the folder of this
    // session's own journal. Empty before journaling starts.
    static AString journalDirectory(bool home);
    static void setJournalHomeDirectory(const AString& folder);
    // For what diagnostics write: beside the journal, and before there is one where the user's journals go,
    // or the temporary folder if that one is missing.
    static AString dumpDirectory();
    // Forced journaling keeps to the current folder.
    static void onStartJournaling(bool force);
    static bool forceJournalingPaths();
    static AString recordingJournalName(); // empty while none is recorded
    // The path of this session's journal, after which dump files are named; empty when there is none.
    static AString getMiniDumpJournalName();

    // --- The account of the energy-analysis service

    // Each comes from the options, else from the deployment settings. Returns true.
    static bool getSubscriptionCredentials(AString& user, AString& password);
    // Only tells the user that this is not possible; use the options' setters.
    static void setSubscriptionCredentials(const AString& user, const AString& password);

    // --- Paths that hold on other machines too

    // Returns the path with a token in the place of a well-known folder, as in "$Data\walls.ozn". A path
    // below `base`, or below no such folder, is made relative to `base`.
    static AString journalizePath(const AString& path, const AString& base);
    static AString unjournalizePath(const AString& path, const AString& base);
    // Relative to the installation folder, and back. What lies neither there nor in the folder "Data" beside
    // it stays absolute.
    static AString relativizePath(const AString& path);
    static AString unrelativizePath(const AString& path);
    // Unjournalizes the path and names its 64-bit variant, "name.x64.ext".
    static AString resolvePathByOstinVersionThreadSafe(const AString& path);

    // --- Numbered files: "name.0007.ext", or "name.0002.0007.ext" with a first number

    // Appends the numbers of such files and sorts the array. Returns false if the folder may not be listed.
    static bool findNumberedFiles(const AString& folder, const AString& name, const AString& extension,
                                  Arr<FileVersionNumbers>* numbers);
    // Counts the files with one number. `lowest` and `highest` may be null; without such files they receive
    // 0.
    static unsigned numSinglyNumberedFiles(const AString& folder, const AString& name,
                                           const AString& extension, unsigned* lowest, unsigned* highest);
    // The path for a new file; without a number, the one after the highest in the folder. Nothing is created:
    // open it with `modeNew`, since another session may take the same name, and ask again when it did.
    static AString newFile(const AString& folder, const AString& name, const AString& extension,
                           int number = -1, int firstNumber = -1);

private:
    using Cache = std::optional<AString>;

    // Returns the remembered path, or calls `find` and remembers what it returns. The first does not remember
    // an empty result.
    template <class Find> static AString cached(Cache AutoName::* cache, Find find);
    template <class Find> static AString cachedEvenIfEmpty(Cache AutoName::* cache, Find find);
    static Cache recall(Cache AutoName::* cache);
    static void remember(Cache AutoName::* cache, const AString& path);

    static AString findIniFile(Cache AutoName::* cache, const TCHAR* name);
    static AString contentDirectory();
    friend struct PathTokens;

    AString m_journalHome;
    bool m_forceJournalingPaths = false;

    std::mutex m_mutex; // guards all that follows
    Cache m_productIni, m_debugIni;
    Cache m_userFiles, m_pointClouds, m_myDocuments;
    Cache m_allUsersData, m_currentUsersData;
    Cache m_allUsersAddins, m_currentUsersAddins, m_macros, m_makerShared, m_content;
    Cache m_journalsTop, m_macrosTop, m_dataTop, m_regressionTop, m_testDataTop;
};

inline AutoName& autoName() { return AutoName::singleton(); }
