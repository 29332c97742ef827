// The installed product: its names, its web pages, what kind of installation it is and the system it runs on.
// It also starts the programs that come with it, such as the sender of crash reports.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Options/Product/CrashReportCommand.h"
#include "Bedrock/Options/Product/ProductConfiguration.h"
#include "Bedrock/Options/Product/SystemSettings.h"

#include <mutex>
#include <optional>

class BroadcastManagerStateChange;

class ManageProduct : public Published<ManageProduct, Manage> {
public:
    ManageProduct();
    const char* getManagerName() const override { return "ManageProduct"; }
    static void establishPrecursors();
    // When the managers start, notes the system's settings in the journal and prepares the crash report.
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

    // --- Names. Without a valid edition they are empty, and asking for any but the release name is fatal.

    const ProductConfiguration& configuration() const { return m_configuration; }
    // Replaces the installation's configuration. Folders and registry keys that have been named keep their
    // names.
    void configure(const ProductConfiguration& configuration) { m_configuration = configuration; }
    AccessProduct configuredProduct() const { return m_configuration.product; }
    bool isPreRelease() const { return m_configuration.isPreRelease; }

    AString getProductInternalName() const; // "Ostin" or "OstinLT"
    AString getProductMarketingName() const { return getProductInternalName(); }
    AString getPackageReleaseName() const; // the released form, also of a prototype
    // A pre-release has names of its own, unless the released form is asked for.
    AString getProductReleaseName(bool releasedForm) const;
    AString getProductReleaseNumber(bool releasedForm) const;
    AString getProductReleaseSubNumber() const;
    AString getProductTLA() const;                   // three letters
    AString getContentSearchProdID() const;          // "Corvanta:Ostin:2019"
    static AString removeVerticalName(AString text); // "Corvanta Ostin LT 2019" becomes "Corvanta Ostin 2019"

    // --- Web pages, from the section "Addresses" of the deployment settings

    AString getProductURL() const;
    AString getProductSupportURL() const;
    AString getProductCommunityURL() const;
    AString getProductEssentialSkillsURL() const;
    AString getProductGraphicsHardwareURL() const;
    AString getProductWebContentLibraryURL() const;
    AString getCorvantaBuildingSolutionsURL() const;
    AString getProductStructuralSubscriptionExtensionsURL() const;
    AString getProductThirdPartyLearningContentURL() const;

    // --- The installation

    bool isRealInstall() const;       // it has the file "Identity.ini"
    bool isRealUIlessInstall() const; // it has the file "OzClient.ini"
    bool isInstalled() const { return isRealInstall() || isRealUIlessInstall(); }
    bool isHostedEnvironment() const;
    AString getBinaryName() const;
    AString getDeskWardenControlRegistryPath() const;
    AString getServicePackID() const; // of the latest one; empty if there is none
    // Appends "section: description" for each hot fix that is not superseded. Returns the size of the list.
    int getInstalledHotFixes(Arr<AString>* list) const;

    // --- Identities in usage data. Only the first call of each setter counts.

    void setZQHSessionId(const AString& id);
    void setZQHUserId(const AString& id);
    AString getZQHSessionId() const { return m_usageSessionId.get(); }
    AString getZQHUserId() const { return m_usageUserId.get(); }

    // --- The system, as it was at the first of these calls. Thread-safe.

    WindowsVersion vmkGetWindowsVersion() const { return systemSettings().windowsVersion; }
    AString getMicrosoftWindowsPlatform() const { return SystemSettings::nameOf(vmkGetWindowsVersion()); }
    bool isDotNetInstalled() const { return systemSettings().isDotNetInstalled; }
    AString dotNetInstalledVersionString() const { return systemSettings().dotNetVersion; }
    bool isUACOn() const { return systemSettings().isUACOn; }
    bool isWin2000orNewer() const { return systemSettings().isWin2000orNewer; }
    unsigned multiCoreCharacteristic() const { return unsigned(systemSettings().usableProcessors); }
    AString windowsDirectory() const { return systemSettings().windowsDirectory; }
    AString systemDirectory() const { return systemSettings().systemDirectory; }
    bool isProcessUserModeExceptionPolicyDisabledForCallbackFilter() const {
        return systemSettings().isCallbackFilterDisabled;
    }

    // --- Other programs

    // Quote a path that has blanks. A program without an absolute path is taken from the installation folder,
    // and never searched for. Returns whether it started and, with `wait`, did not end with an exit code
    // other than 0. The window system decides by itself what to show.
    bool launchExecutable(const AString& commandLine, bool show, bool wait) const;

    // Prepares the crash report's switches. Force it after the language or the report server has changed.
    void recomputeDorrelStringsIfNeeded(bool force);
    // Counts a crash and hands its dump to the sender; see `CrashReportCommand::compose` and
    // `launchExecutable`.
    bool sendMiniDump(const AString& dumpPath, const Arr<AString>& extraFiles, bool wait,
                      AString* productName);

private:
    const SystemSettings& systemSettings() const;
    void noteSystemSettings() const;

    ProductConfiguration m_configuration;
    mutable std::once_flag m_systemSettingsRead;
    mutable std::optional<SystemSettings> m_systemSettings;
    Latch<AString> m_usageSessionId;
    Latch<AString> m_usageUserId;
    DorrelStrings m_crashReportSwitches;
};

inline ManageProduct& product() { return ManageProduct::singleton(); }
inline ManageProduct* manageProduct() { return &product(); }
