// The product's language, and what follows from it. So far the language is always American English.
#pragma once

#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/ApplicationEnums.h"

class National {
public:
    // Takes a code such as "DEU", in any letter case. Warns and returns Unknown for any other text.
    static LanguageType::Enum convertLanguageXXXToType(const AString& code);

    // The language's own choice, until `StockFont` latches a font that is installed.
    static Latch<AString>& getDrawingFontFaceName();
    static AString getLocalizedDrawingFontFaceName(); // may be empty
};
