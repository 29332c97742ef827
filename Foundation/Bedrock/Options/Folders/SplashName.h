// The legal lines of the splash screen, loaded once from the resources of the application's language.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class SplashName {
public:
    static const AString& getCopyRight();
    static const AString& getAllRight();
};
