#include "Bedrock/Core/Life/BootstrapInfo.h"

namespace {
constinit const BootstrapInfo* g_info = nullptr;
}

const AString& BootstrapInfo::configurationFolder() const {
    return !journalFolderArg.isEmpty()      ? journalFolderArg
           : !testConfigFolderArg.isEmpty() ? testConfigFolderArg
                                            : startDirectory;
}

const BootstrapInfo& bootstrapInfo() {
    static const BootstrapInfo& none = *new BootstrapInfo;
    return g_info ? *g_info : none;
}

void publishBootstrapInfo(const BootstrapInfo* info) { g_info = info; }
