/*
 * Loads each text on the first call into a function-local static that is not destroyed, so the
 * returned references stay valid until the process ends.
 */
#include "Bedrock/Options/Folders/SplashName.h"

#include "Bedrock/Core/Values/ResourceId.h"
#include "Platform/Base/NeverDestroyed.h"

const AString& SplashName::getCopyRight() {
    static const NeverDestroyed<AString> text(AString().loadStr(ResourceId(u"IDS_SPLASH_COPYRIGHT", 11971)));
    return *text;
}

const AString& SplashName::getAllRight() {
    static const NeverDestroyed<AString> text(AString().loadStr(ResourceId(u"IDS_SPLASH_ALL_RIGHTS", 11972)));
    return *text;
}
