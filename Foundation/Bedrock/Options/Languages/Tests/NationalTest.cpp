/*
 * Checks how the list of preferred languages is built, what follows from the language and the
 * region, and which file or folder is selected for them. The tests feed the code through
 * environment variables, the options and files in a test folder, then compare codes and paths.
 * Those that load the Ostin library put plain text in its place, so they judge the selected path
 * and its code, not a loaded module. The last test covers the nesting of resource scopes.
 */
#include "Bedrock/Options/Languages/National.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Languages/ResourceScope.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/System/Modules.h"
#include "Platform/System/Resources.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ReportRecorder.h"
#include "Testing/TestInstallation.h"

TEST(National, LinesUpTheLanguagesOnce) {
    install();
    setenv("LC_ALL", "en_GB.UTF-8", 1);
    // Each source names a different language, so the journal shows their order: the preferred one
    // (DEU), Select (FRA), the environment (ENG), Last (ITA), and ENU at the end.
    loadOptions("[Language]\nSelect=FRA\nLast=ITA\n");
    managePreferredLanguage()->setPreferredLanguage(LanguageType::German);
    DebugModes::DebugModeManager::getInstance().setMode("FYILanguageCodes", true);
    EXPECT_EQ(National::getOstinXXX(), u"ENU");

    const CommentRecorder journal;
    National::lineUpXXXs();
    // The second call must add nothing: the journal below holds the list once.
    National::lineUpXXXs();
    EXPECT_EQ(journal.comments,
              (std::vector<AString>{u"Preferred language codes:\n", u"XXX=DEU, YY-YY=de-DE\n",
                                    u"XXX=FRA, YY-YY=fr-FR\n", u"XXX=ENG, YY-YY=en-GB\n",
                                    u"XXX=ITA, YY-YY=it-IT\n", u"XXX=ENU, YY-YY=en-US\n", u"end\n"}));
    // 1031 is the Windows locale identifier of de-DE, the first language of the list.
    EXPECT_EQ(National::getOstinNNNN(), 1031);
    EXPECT_EQ(National::getUnits().get(), UnitSystem::Metric);
}

TEST(National, TakesFontAndUnitsFromTheActualLanguage) {
    install();
    Latch<AString>& font = National::getDrawingFontFaceName();
    const struct {
        const TCHAR *code, *font;
        // The defaults suit the Asian rows, so the other rows name only what differs.
        bool isAsian = true;
        UnitSystem::Enum units = UnitSystem::Metric;
    } cases[] = {
        {.code = u"CHT", .font = u"MingLiU"},
        {.code = u"chs", .font = u"SimSun"},
        {.code = u"JPN", .font = u"MS UI Gothic"},
        {.code = u"ENG", .font = u"Arial", .isAsian = false},
        {.code = u"ENU", .font = u"Arial", .isAsian = false, .units = UnitSystem::Imperial},
    };
    for (const auto& test : cases) {
        // A font is latched first, so that the checks below prove that a change of language
        // replaces it and opens the latch again.
        font.latch(u"Installed");
        National::setActualXXX(test.code, /*remember=*/1);
        EXPECT_EQ(font.get(), test.font);
        EXPECT_FALSE(font.isLatched());
        EXPECT_EQ(National::useAsianBehavior(), test.isAsian);
        EXPECT_EQ(National::getUnits().get(), test.units);
        EXPECT_EQ(Options::getProfileString(u"Language", u"Last", u""), test.code);
    }
}

TEST(National, KnowsTheUsersRegion) {
    // The rows cover an encoding suffix, a modifier such as "@euro", and regions with a code of
    // their own, such as FRC for Canada. "C" and the malformed "../x_y" both fall back to ENU and
    // AIA.
    const struct {
        const char* locale;
        const TCHAR *code, *layerStandard;
    } cases[] = {
        {"C.UTF-8", u"ENU", u"AIA"},        {"fr_CA", u"FRC", u"AIA"},
        {"en_SG.UTF-8", u"ENE", u"CP83"},   {"de_AT@euro", u"DEA", u"ISO13567"},
        {"cy_GB.UTF-8", u"CYM", u"BS1192"}, {"../x_y", u"ENU", u"AIA"},
    };
    for (const auto& [locale, code, layerStandard] : cases) {
        setenv("LC_ALL", locale, 1);
        EXPECT_EQ(National::getUserXXX(), code) << locale;
        EXPECT_EQ(National::getLayerMappingStandard(), layerStandard) << locale;
    }
    // LC_ALL overrides the other locale variables, so it has to go before they can show. The
    // user's language then comes from LANG and the country from LC_MEASUREMENT.
    unsetenv("LC_ALL");
    setenv("LANG", "en_US.UTF-8", 1);
    setenv("LC_MEASUREMENT", "de_DE.UTF-8", 1);
    EXPECT_EQ(National::getUserXXX() + u" " + National::getCountryXXX(), u"ENU DEU");
}

TEST(National, WarnsOfUnknownLanguages) {
    const ReportRecorder reports;
    EXPECT_EQ(National::convertLanguageXXXToType(u"chs"), LanguageType::Chinese_Simplified);
    EXPECT_EQ(National::convertLanguageXXXToType(u"XYZ"), LanguageType::Unknown);
    EXPECT_EQ(National::convertLanguageTypeToXXX(LanguageType::Unknown), u"");
    // The two warnings belong to "XYZ" and to LanguageType::Unknown; the lower-case "chs" is
    // accepted silently.
    EXPECT_EQ(reports.warnings.size(), 2u);
}

TEST(National, SelectsTheFileOfTheEarliestLanguage) {
    const National::Codes codes = {{u"JPN", u"ja-JP"}, {u"DEU", u"de-DE"}, {u"ENU", u"en-US"}};
    const auto select = [&] {
        return National::selectLanguageCodeFile(testPath(u"Help"), u"a", u"txt", codes);
    };
    // No file exists yet, so the ideal path for the first language comes back.
    EXPECT_EQ(select(), testPath(u"Help\\ja-JP\\a.txt"));
    // The folders go from worst to best, and each new file must beat those before it. With three
    // codes the ranks are {3, None} for fr-FR, {2, WholeLocale} for en-US, {1, LanguageOnly} for
    // de-AT and {1, WholeLocale} for de-DE; ja-JP is the ideal path itself.
    for (const TCHAR* better : {u"fr-FR", u"en-US", u"de-AT", u"de-DE", u"ja-JP"}) {
        const AString path = makeFile(testPath(u"Help\\") + better + u"\\a.txt");
        EXPECT_EQ(select(), path);
    }
    EXPECT_EQ(National::selectLanguageCodeFile(testPath(u"Help"), u"a", u".txt", LanguageType::French),
              testPath(u"Help\\fr-FR\\a.txt"));
    // This is the only folder named Pictures, so it is selected whatever the preferred languages
    // are.
    FileUtil::createDirectory(testPath(u"Help\\en-GB\\Pictures"));
    EXPECT_EQ(National::selectLanguageCodeDirectory(testPath(u"Help"), u"Pictures"),
              testPath(u"Help\\en-GB\\Pictures"));
}

TEST(National, NamesTheLanguageOfALibraryThatDoesNotLoad) {
    install();
    // LoadLibraryW fails on this text. The code must still be ENU, after the folder that was found
    // and not after the preferred German.
    makeFile(testPath(u"Program\\en-US\\Ostin.dll"), "no library");
    managePreferredLanguage()->setPreferredLanguage(LanguageType::German);
    National::lineUpXXXs();
    AString code;
    EXPECT_EQ(National::loadOstinXXX(code), nullptr);
    EXPECT_EQ(code, u"ENU");
}

TEST(National, HasTheLanguageOfAUserFromAnotherCountry) {
    install();
    setenv("LC_ALL", "de_AT.UTF-8", 1);
    // There is no folder for de-AT, so the two letters "de" have to lead to this one rather than
    // to en-US.
    makeFile(testPath(u"Program\\de-DE\\Ostin.dll"), "no library");
    makeFile(testPath(u"Program\\en-US\\Ostin.dll"), "no library");
    National::lineUpXXXs();
    AString code;
    National::loadOstinXXX(code);
    EXPECT_EQ(code, u"DEU");
}

TEST(National, HasTraditionalChineseForAUserFromHongKong) {
    install();
    setenv("LC_ALL", "zh_HK.UTF-8", 1);
    // Both folders begin with "zh". If zh-HK were the first Chinese entry of the list, they would
    // rank alike and the listing order would decide, so the list has to lead to zh-TW by itself.
    makeFile(testPath(u"Program\\zh-CN\\Ostin.dll"), "no library");
    makeFile(testPath(u"Program\\zh-TW\\Ostin.dll"), "no library");
    National::lineUpXXXs();
    AString code;
    National::loadOstinXXX(code);
    EXPECT_EQ(code, u"CHT");
}

TEST(National, HasTheOnlyLanguageThatIsInstalled) {
    install();
    setenv("LC_ALL", "en_US.UTF-8", 1);
    National::lineUpXXXs();
    for (const auto& [folder, expected] : {std::pair(u"en-GB", u"ENG"), std::pair(u"de-DE", u"DEU")}) {
        const AString path = makeFile(testPath(u"Program\\") + folder + u"\\Ostin.dll", "no library");
        AString code;
        National::loadOstinXXX(code);
        EXPECT_EQ(code, expected);
        // The next round must find its own file only. An en-GB file left behind would share "en"
        // with the user's locale and beat de-DE.
        DeleteFileW(path);
    }
}

TEST(SatelliteScope, PutsThePreviousModuleBack) {
    const HMODULE program = AfxGetResourceHandle(), library = GetModuleHandleW(u"Bedrock");
    {
        // The null scope is the inner one: it must leave the handle of the outer one in place,
        // both while it lives and when it ends.
        const SatelliteScope outer(library), none(nullptr);
        EXPECT_EQ(AfxGetResourceHandle(), library);
    }
    EXPECT_EQ(AfxGetResourceHandle(), program);
}
