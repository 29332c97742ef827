/*
 * Exercises the font helpers against the fonts of the machine it runs on, with DejaVu as the known
 * reference. The fixture skips its tests where that family is missing and records warnings, so a
 * test can demand that there be none or name the ones it provokes. The expected proportions come
 * from the font's own metrics, hence the tolerances for rounding. The last test changes the
 * language's drawing font, which is shared state, and its steps depend on their order.
 */
#include "Bedrock/Storage/Fonts/FontUtil.h"

#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Storage/Fonts/OldFontUtil.h"
#include "Bedrock/Storage/Fonts/StockFont.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <algorithm>

// fontconfig keeps its configuration through offsets, in which the leak checker sees no pointers.
extern "C" const char* __lsan_default_suppressions();
const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

namespace {

constexpr TCHAR sans[] = u"DejaVu Sans";

// The odd letter case in SetUp also shows that font names are matched without regard to case.
// TearDown demands that each test has released the GDI objects it made.
class WithDejaVu : public testing::Test {
    void SetUp() override {
        if (!FontUtil::isFontAvailable(u"dejavu SANS")) GTEST_SKIP() << "the DejaVu fonts are not installed";
    }
    void TearDown() override { EXPECT_EQ(platform::liveGdiObjectCount(), 0); }

protected:
    const ReportRecorder reports;
};

TEST_F(WithDejaVu, ListsAndNamesTheInstalledFonts) {
    // The stale entry must be gone afterwards: the list is replaced, not extended, or the sort
    // check below would fail.
    Arr<AString> fonts{u"stale"};
    FontUtil::enumAllFonts(&fonts, DEFAULT_CHARSET);
    EXPECT_EQ(std::ranges::count(fonts, AString(sans)), 1);
    const AString condensed = u"DejaVu Sans Condensed"; // whose faces are of the family "DejaVu Sans", too
    // The condensed family may or may not be installed, so the count must equal the answer
    // converted to 0 or 1. This catches a duplicate as well as a missing entry.
    EXPECT_EQ(std::ranges::count(fonts, condensed), FontUtil::isFontAvailable(condensed));
    EXPECT_TRUE(std::is_sorted(fonts.begin(), fonts.end()));
    FontUtil::enumAllFonts(&fonts, SYMBOL_CHARSET);
    EXPECT_EQ(std::ranges::count(fonts, AString(sans)), 0);
    EXPECT_EQ(FontUtil::getEnglishNameOfFont(sans), sans);
    EXPECT_EQ(FontUtil::getAllNamesOfFont(u"@DejaVu Serif"), Arr<AString>{u"@DejaVu Serif"});
    EXPECT_FALSE(FontUtil::isFontASymbolFont(sans));
    EXPECT_TRUE(reports.warnings.empty());
}

TEST_F(WithDejaVu, AMissingFontIsSubstitutedButAnOverlongNameIsNot) {
    EXPECT_FALSE(FontUtil::isFontAvailable(u"No Such Font"));
    EXPECT_FALSE(FontUtil::getFontRatio(u"No Such Font").m_usesDefaults);
    EXPECT_EQ(reports.warnings, std::vector<AString>{u"OSTIN-54908: Did not get the font we asked for."});
    // A LOGFONTW face name has room for 32 characters including the terminator, so 31 is the
    // longest that fits and 32 is the first length to be refused.
    const AString tooLong(u'x', 32);
    EXPECT_FALSE(FontUtil::isFontAvailable(tooLong));
    EXPECT_EQ(FontUtil::getEnglishNameOfFont(tooLong), u"");
    EXPECT_EQ(FontUtil::getFontRatio(tooLong).getDivisor(FontRatio::Divisor::CharacterHeight), 14664);
    // An ascent of 0 gives the full 16383 instead of dividing by zero.
    EXPECT_EQ((FontRatio{.m_ascent = 0}.getDivisor(FontRatio::Divisor::Ascent)), 16383);
}

// In the font's own units, 2048 to the em: the cell is 1901 + 483, the M 1493, the typographic ascent 1556.
TEST_F(WithDejaVu, MeasuresProportions) {
    const FontRatio& ratio = FontUtil::getFontRatio(sans);
    EXPECT_EQ(ratio.getDivisor(FontRatio::Divisor::CellHeight), 16383);
    // About 13064, the ascent's share of a cell scaled to 16383.
    EXPECT_NEAR(ratio.m_ascent, 16383 * 1901.0 / 2384, 1);
    EXPECT_NEAR(ratio.m_capMHeight / ratio.getDivisor(FontRatio::Divisor::CharacterHeight), 1493.0 / 2048,
                1e-3);
    EXPECT_GT(ratio.m_superscriptOffset, ratio.m_subscriptOffset);
    EXPECT_NEAR(OldFontUtil::getCapMHeightToAscentRatio(sans), 1493.0 / 1556, 0.01);
    double heightToAscent = 0;
    EXPECT_EQ(
        OldFontUtil::calculateFontHeightToAscentRatio(sans, 3.0, false, false, false, false, &heightToAscent),
        Err::Success);
    EXPECT_NEAR(heightToAscent, 2048.0 / 1556, 0.02);
    LOGFONTW description;
    OldFontUtil::populateLogFontStructure(sans, /*bold=*/true, /*italic=*/false, /*underline=*/false, 3.0,
                                          description);
    EXPECT_EQ(description.lfHeight, 102);
    EXPECT_TRUE(reports.warnings.empty());
}

TEST_F(WithDejaVu, NamesAFontForEachMissingCharacter) {
    AString calls;
    // Index 1 is reported with the same font but character set 0, so the font has that letter and
    // only the requested set 128 lacks it. Index 2 gets another font. The tab, the private-use
    // character and the surrogate pair produce no call.
    FontUtil::findCharactersMissingInFont(sans, 128, u"a\u00E9\u2FE0\t\uE123\U0001F600",
                                          [&](int index, const AString& font, BYTE charSet) {
                                              calls += AString().format("%d %s %d; ", index, font, charSet);
                                          });
    EXPECT_EQ(calls, u"1 DejaVu Sans 0; 2 Microsoft YaHei 128; ");
    EXPECT_EQ(reports.warnings.size(), 3u);
    // 0x052F and 0x0530 are neighbours on either side of a range limit, so an error of one in the
    // lookup shows here.
    EXPECT_EQ(FontUtil::getSubstituteFontName(0x052F), u"Arial");
    EXPECT_EQ(FontUtil::getSubstituteFontName(0x0530), u"Tahoma");
    EXPECT_EQ(FontUtil::getSubstituteFontName(0xFFFF), u"Tahoma");
}

// DejaVu Sans has this Arabic letter. DejaVu Sans Mono, which replaces the Courier New of the table, has not.
TEST_F(WithDejaVu, NamesAnInstalledFontThatHasTheCharacter) {
    AString named;
    FontUtil::findCharactersMissingInFont(u"DejaVu Sans Mono", 178, u"\uFB82",
                                          [&](int, const AString& font, BYTE) { named = font; });
    EXPECT_TRUE(FontUtil::isFontAvailable(named));
}

TEST_F(WithDejaVu, TheDrawingFontIsTheLanguagesIfThatIsInstalled) {
    National::getDrawingFontFaceName().get() = u"No Such Font";
    EXPECT_EQ(StockFont::getStockDrawingFontFaceName(), StockFont::getStockFontFaceName(FontRole_DefaultGUI));
    EXPECT_TRUE(StockFont::s_bStockDrawingFontIsDefaultGuiFont);

    // The first choice fell on the default font. After a whole new Latch is assigned the choice is
    // made again, as the journal below expects.
    National::getDrawingFontFaceName() = Latch<AString>(u"DejaVu Serif");
    const CommentRecorder journal;
    FYI::g_FyiFilter |= FYI::VerboseNotes;
    StockFont font;
    // The font is created twice but the journal expects its two lines once, so the second creation
    // must add no line.
    EXPECT_TRUE(font.createStockFont(FontRole_Drawing) && font.createStockFont(FontRole_Drawing));
    // 5 lies just past FontRole_Var, the last role. It must fail without an entry in the journal,
    // which is compared afterwards.
    EXPECT_FALSE(font.createStockFont(WhichFontRole(5)));
    EXPECT_EQ(journal.comments, (std::vector<AString>{u"StockFont: DrawingFontFaceName = DejaVu Serif",
                                                      u"StockFont: FontRole_Drawing = DejaVu Serif -11"}));
    EXPECT_TRUE(font.createStockFont(FontRole_Icon) &&
                font.createStockFontByNonClientMetrics(NonClientFontRole_Menu));
}

} // namespace
