// The product's language and the user's region, and what follows from them.
//
// A language has a three-letter code, written XXX in the names below ("DEU"), a numeric id, NNNN (1031), and
// a locale name, YYYY ("de-DE"), after which the folders with its files are named. At its start the
// application calls
//
//     National::lineUpXXXs();
//     AString code;
//     if (const HMODULE module = National::loadOstinXXX(code)) {
//         AfxSetResourceHandle(module);
//         National::setActualXXX(code, /*remember=*/1);
//     }
//
// on the main thread, before other threads ask. Until then the language is American English.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/ApplicationEnums.h"
#include "Bedrock/Interface/FormatEnums.h"

class National {
public:
    // Pairs of a code and a locale name, the most wanted first.
    using Codes = Arr<std::pair<AString, AString>>;

    // Both warn of a language that the product does not have, and return the empty string or Unknown. Codes
    // may be in any letter case.
    static AString convertLanguageTypeToXXX(LanguageType::Enum language);
    static LanguageType::Enum convertLanguageXXXToType(const AString& code);

    // --- The product's language

    // Lists the languages by preference: the application's choice, the user's setting, the user's locale and
    // the same language of other countries, that of the last run, and English. Does nothing if there is a
    // list.
    static void lineUpXXXs();
    // Puts the language first. Unless `remember` is 0, it is stored as that of the last run.
    static void setActualXXX(const AString& code, int remember);

    static AString getOstinXXX();
    // Takes the user's setting, a code or "current" for the product's language, and returns a code. Before
    // the languages are lined up, "current" is the user's language. If the installation has no settings for
    // it, those of English or of another language take their place.
    static AString resolveSelectedXXX(const AString& selected);
    static unsigned short getOstinNNNN(); // the user's id if the system does not know the language
    static AString getOstinLanguageName();
    static bool isLanguageEnglish();

    // --- What follows from it. The references stay valid; their values are reset when the language changes.

    // The language's own choice, until `StockFont` latches a font that is installed.
    static Latch<AString>& getDrawingFontFaceName();
    static AString getLocalizedDrawingFontFaceName(); // may be empty
    static bool useAsianBehavior();
    static Latch<UnitSystem::Enum>& getUnits();

    // --- The user's locale

    static AString getUserXXX();
    static unsigned short getUserNNNN();
    static AString getCountryXXX(); // "USA"
    static bool isUserAmerican() { return isUserFrom(u"USA"); }
    static bool isUserBritish() { return isUserFrom(u"GBR"); }
    static bool isUserCanadian() { return isUserFrom(u"CAN"); }
    static bool isUserSingaporean() { return isUserFrom(u"SGP"); }
    static AString getLayerMappingStandard();

    // --- Files that exist once for each language

    // Returns "folder\de-DE\name.extension" for the most wanted language, if it exists. Otherwise it returns
    // the file of that name below `folder` whose language comes first in the list; the same language of
    // another country counts too. If no language fits it returns any such file, and if there is none, the
    // path that was wanted.
    static AString selectLanguageCodeFile(const AString& folder, const AString& name,
                                          const AString& extension);
    static AString selectLanguageCodeFile(const AString& folder, const AString& name,
                                          const AString& extension, const Codes& codes);
    static AString selectLanguageCodeFile(const AString& folder, const AString& name,
                                          const AString& extension, LanguageType::Enum language);
    static AString selectLanguageCodeDirectory(const AString& folder, const AString& name);

    static AString extractYYYYFromPath(const AString& path); // the name of the folder that holds it
    static AString getXXXFromPath(const AString& path);      // empty unless it is one of the listed languages

    // Loads the application's resource library in the best language; null if that fails. `code` is set either
    // way.
    static HMODULE loadOstinXXX(AString& code);

private:
    static Codes preferredCodes(); // never empty
    static std::pair<AString, AString> withLocaleName(const AString& code);
    static unsigned short getOstinNNNN(const AString& code);
    static AString getOstinLanguageName(const AString& code);
    static AString getLanguageName(unsigned short langId);
    static bool isUserFrom(const TCHAR* country) { return getCountryXXX().compareNoCase(country) == 0; }
};
