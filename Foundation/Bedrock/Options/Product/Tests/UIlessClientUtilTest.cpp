#include "Bedrock/Options/Product/UIlessClientUtil.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Platform/Files/Environment.h"
#include "Testing/PrintText.h"

namespace {

void expectNames(const TCHAR* key, const TCHAR* root, const TCHAR* release, const TCHAR* number,
                 const TCHAR* threeLetters) {
    EXPECT_EQ(UIlessClientUtil::getClientKeyName(), key);
    EXPECT_EQ(UIlessClientUtil::getProductRootName(true), root);
    EXPECT_EQ(UIlessClientUtil::getProductReleaseName(), release);
    EXPECT_EQ(UIlessClientUtil::getProductReleaseNumber(), number);
    EXPECT_EQ(UIlessClientUtil::getProductTLAAndNumber(), threeLetters);
}

void expectJournalsBelowClients(const TCHAR* folder) {
    const AString local = specialFolders().getFolderPath({CSIDL_LOCAL_APPDATA});
    EXPECT_EQ(UIlessClientUtil::getJournalsFolder(), local + u"\\Corvanta\\Oz\\" + folder + u"\\Journals");
}

} // namespace

TEST(UIlessClientUtil, NamesTheProductTheWorkerOrTheClient) {
    UIlessClientUtil::s_activeClient = [] { return UIlessClientUtil::Client{u"Viewer", u"7"}; };
    expectNames(u"Oz_Viewer", u"Oz", u"Viewer 7", u"7", u"Viewer 7");
    UIlessClientUtil::setWorkerApplicationData(false, u"W", u"1");
    expectNames(u"Oz_W", u"Oz", u"W 1", u"1", u"W 1");
    expectJournalsBelowClients(u"W 1");
    UIlessClientUtil::setWorkerApplicationData(true, u"W", u"1");
    expectNames(u"Ostin", u"OstinLT", u"Corvanta Ostin 2019", u"2019", u"OZN 2019");
    UIlessClientUtil::setWorkerApplicationData(false, u"W", u"1");
    getManageUI().onApplicationOpen(true);
    expectNames(u"Ostin", u"OstinLT", u"Corvanta Ostin 2019", u"2019", u"OZN 2019");
    EXPECT_EQ(UIlessClientUtil::getJournalsFolder(), bootstrapInfo().journalsFolder);
}

TEST(UIlessClientUtil, KeepsJournalsBelowTheirFolderWhateverTheName) {
    UIlessClientUtil::setWorkerApplicationData(false, u"..\\..\\x", u"1/2");
    expectJournalsBelowClients(u".._.._x 1_2");
    UIlessClientUtil::setWorkerApplicationData(false, u"..", u"");
    expectJournalsBelowClients(u"_");
}
