/*
 * Pins down edge cases of three small managers: rounding and a zero divisor in the display scale,
 * folders that differ only in case, and the reading and extending of the list of silenced files.
 */
#include "Bedrock/Options/Switches/ManageCustomAddinFolders.h"
#include "Bedrock/Options/Switches/ManageDPISettings.h"
#include "Bedrock/Options/Switches/ManageForeignFileNotificationSuppression.h"
#include "Testing/TestInstallation.h"

TEST(ManageDPISettings, RoundsHalvesAwayFromZero) {
    ManageDPISettings& settings = manageDPISettings();
    // 144 of 96 is 150 percent, so 1 becomes 1.5 and is rounded to 2, and 15 goes back to 10.
    settings.setScale(144, 96);
    EXPECT_EQ(settings.scale(1), 2);
    EXPECT_EQ(settings.unscale(15), 10);
    // MulDiv returns -1 for a zero divisor, and this becomes the factor.
    settings.setScale(144, 0);
    EXPECT_EQ(settings.getScaleFactor(), -1);
}

TEST(ManageCustomAddinFolders, KeepsTheFirstSpelling) {
    manageCustomAddinFolders()->addCustomAddinFolders(Arr<AString>{u"C:\\Tools", u"c:\\tools"});
    EXPECT_THAT(manageCustomAddinFolders()->getCustomAddinFolders(),
                testing::ElementsAre(AString(u"C:\\Tools")));
}

TEST(ForeignFileNotificationSuppression, SilencesExactlyTheNamesItWasGiven) {
    install();
    loadOptions("[FileNotificationSuppression]\nFilenames=a.ozn , , b.ozn\n");
    ManageForeignFileNotificationSuppression& list = foreignFileNotificationSuppression();
    EXPECT_TRUE(list.isSuppressed(u"a.ozn"));
    EXPECT_FALSE(list.isSuppressed(u"A.ozn"));
    // Only c.ozn is added; the comma and the leading blank rule out the others.
    for (const TCHAR* name : {u"c.ozn", u"x,d.ozn", u" e.ozn"}) list.suppress(name);
    EXPECT_EQ(Options::getProfileString(u"FileNotificationSuppression", u"Filenames", u""),
              u"a.ozn,b.ozn,c.ozn");
}
