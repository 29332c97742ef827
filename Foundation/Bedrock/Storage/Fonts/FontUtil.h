// The installed fonts that the application may use: those with TrueType outlines, and with the debug mode
// "New2016Text_AllowOTF" all with outlines. Names are compared in any letter case; one of 32 characters or
// more is no font's. What is found out about a font is kept, and references to it stay valid. For the main
// thread only.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Storage/Fonts/FontRatio.h"
#include "Platform/Fonts/Font.h"

#include <functional>

class FontUtil {
public:
    // See EnumFontFamiliesExW for the filter. The callback may set `*stop`.
    using FontCallback = std::function<void(const LOGFONTW& font, bool* stop)>;
    static void enumSupportedFonts(const LOGFONTW* filter, const FontCallback& callback);
    static void enumAllFonts(Arr<AString>* fonts, BYTE charSet); // sorted, each once
    static bool isFontAvailable(const AString& name);

    // For a font that is not installed these describe its substitute, with a warning.
    static const AString& getEnglishNameOfFont(const AString& name);
    static const AString& getNameOfFontInCurrentLocale(const AString& name);
    static const Arr<AString>& getAllNamesOfFont(const AString& name);
    static bool isFontASymbolFont(const AString& name);
    static const FontRatio& getFontRatio(const AString& name);

    // Calls back for each UTF-16 unit of the text that must be drawn with another font or character set.
    using SubstituteCallback = std::function<void(int index, const AString& font, BYTE charSet)>;
    static void findCharactersMissingInFont(const AString& font, BYTE charSet, const AString& text,
                                            const SubstituteCallback& callback);
    static AString getSubstituteFontName(TCHAR character);

    // Returns false, with a warning and an empty face name, for a name that is too long.
    static bool initLogFont(LOGFONTW* description, const AString& faceName, LONG height, bool bold = false,
                            bool italic = false, bool underline = false);
};

// Whether the size of a text is the height of its capital M, as it is unless an old journal asks otherwise.
bool useMTextHeight_DEBUG_MODE();
