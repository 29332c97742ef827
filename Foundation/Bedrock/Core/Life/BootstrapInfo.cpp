#include "Bedrock/Core/Life/BootstrapInfo.h"

#include "Platform/Base/NeverDestroyed.h"

namespace {
constinit const BootstrapInfo* g_info = nullptr;
}

const AString& BootstrapInfo::configurationFolder() const {
    return !journalFolderArg.isEmpty()      ? journalFolderArg
           : !testConfigFolderArg.isEmpty() ? testConfigFolderArg
                                            : startDirectory;
}

const BootstrapInfo& bootstrapInfo() {
    if (g_info) return *g_info;
    static const NeverDestroyed<BootstrapInfo> none;
    return *none;
}

void publishBootstrapInfo(const BootstrapInfo* info) { g_info = info; }
