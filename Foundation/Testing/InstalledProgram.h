// Lets the program pass for one that is installed in another folder. A test that writes options does so: they
// are kept beside the program, where all tests would share them.
#pragma once

#include "Bedrock/Core/Life/BootstrapInfo.h"

inline void installIn(const AString& folder) {
    static BootstrapInfo info = bootstrapInfo();
    info.installedDirectory = folder;
    publishBootstrapInfo(&info);
}
