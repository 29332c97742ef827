#include "Bedrock/Cloud/AddIns/OstinAPILinkBinder.h"

#include "Bedrock/Cloud/AddIns/AddInId.h"
#include "Bedrock/Cloud/AddIns/APIRegDll.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/Files/Registry.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class APILink : public testing::Test, EventObserver<ConstEventPolicy> {
protected:
    APILink() {
        EXPECT_TRUE(CopyFileW(built + u"\\APILinkDouble.dll", installation + u"\\OstinAPILink.dll", true));
        installIn(installation);
    }
    ~APILink() override { manageManagers().exitAll(); }

    void startManagers() { // they find out what the system has
        manageManagers().initAll();
        APIStartupCompleted::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(),
                                                                    this);
    }

    const AString built = AutoName::installedDirectory();
    const AString installation = GetTempPathW().TrimRight(u"\\");
    std::vector<bool> events;

private:
    AString getObserverName() const override { return "APILink"; }
    void handleEvent(const ConstEvent& event) override {
        events.push_back(static_cast<const APIStartupCompleted&>(event).isAPIEnabled());
    }
};

TEST_F(APILink, IsNotAvailableWithoutItsLibrary) {
    DeleteFileW(installation + u"\\OstinAPILink.dll");
    startManagers();
    OstinAPILinkBinder::ostinAPIDBAppStartup(nullptr);
    EXPECT_FALSE(OstinAPILinkBinder::hasAPIStarted());
    EXPECT_THAT(events, ElementsAre(false));
}

TEST_F(APILink, StartsThoughTheMacrosDoNotLoadAndStopsForGood) {
    startManagers();
    writeContent(installation + u"\\OstinAPIMacrosInterop.dll", "no library");
    const ReportRecorder reports;
    const CommentRecorder journal;
    const AddInId addIn((GUIDvalue(GUIDconstructNew)));
    const auto* const document = reinterpret_cast<const ADocument*>(this);

    OstinAPILinkBinder::ostinAPIDBAppStartup(nullptr);
    EXPECT_TRUE(OstinAPILinkBinder::hasAPIStarted());
    EXPECT_TRUE(OstinAPILinkBinder::isMacrosAPIEnabled());
    EXPECT_EQ(addIn.getAddInNameFromDocument(document), u"From the document");
    refusalOf([] {
        InvalidOperationException exception({}, "");
        OstinAPILinkBinder::raiseAPITypedException(exception);
    });

    OstinAPILinkBinder::ostinAPIDBAppShutdown();
    OstinAPILinkBinder::ostinAPIDBAppStartup(nullptr);
    EXPECT_FALSE(OstinAPILinkBinder::hasAPIStarted());
    EXPECT_EQ(addIn.getAddInNameFromDocument(document), u"Unknown");
    EXPECT_THAT(events, ElementsAre(true, false));
    EXPECT_EQ(std::ranges::count(journal.comments, AString("link started")), 1);
    EXPECT_EQ(std::ranges::count(journal.comments, AString("link stopped")), 1);
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("Could not locate 'raiseTypedManagedApplicationException' "
                                    "function in OstinAPILink")));
    EXPECT_TRUE(reports.crashes.empty());
}

TEST_F(APILink, RegistersAComLibraryForTheUser) {
    startManagers();
    const auto exists = [](HKEY root, const TCHAR* path) {
        HKEY key = nullptr;
        return RegOpenKeyExW(root, path, KEY_READ, &key) == ERROR_SUCCESS &&
               RegCloseKey(key) == ERROR_SUCCESS;
    };
    EXPECT_FALSE(apiRegDll(built + u"\\Missing.dll"));
    EXPECT_FALSE(apiRegDll(built + u"\\Loadable.dll"));
    EXPECT_TRUE(apiRegDll(built + u"\\APILinkDouble.dll"));
    EXPECT_TRUE(exists(HKEY_CURRENT_USER, u"Software\\Classes\\Stairs.Command"));
    EXPECT_FALSE(exists(HKEY_CLASSES_ROOT, u"Stairs.Command"));

    const ReportRecorder reports;
    EXPECT_THROW(apiRegDll(u".\\APILinkDouble.dll"), DbgCrashException);
}

} // namespace
