// Gives a test private settings, as a file "debug.ini" would before the application starts.
#pragma once

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Testing/FileContent.h"

inline void setPrivateSettings(const std::string& text) {
    const CString path = inTestFolder(u"settings.ini");
    writeContent(path, text);
    const TemporaryValueSetter<bool> startingUp(managePrivateProfiles().isStartingUp(), true);
    managePrivateProfiles().loadProfile(path);
}
