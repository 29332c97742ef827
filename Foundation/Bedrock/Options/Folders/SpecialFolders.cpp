/*
 * Answers where a special folder lies, from one of two sources: the root set by
 * configurePathOverriding, or the Windows shell. getSpecialFolderPath tries the root first and
 * falls back to the shell, while getFolderPath asks the shell alone. Between these steps the empty
 * string is the sign that no replacement applies.
 */
#include "Bedrock/Options/Folders/SpecialFolders.h"

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Platform/Files/Environment.h"

namespace {

AString getPathFromSystem(FolderSpec spec) {
    CString path;
    if (SHGetSpecialFolderPathW(path, spec.csidl, spec.flags & FolderSpec::CreateIfNeeded)) return path;
    // Only a failed shell call gets here; the empty result then stands for the failure.
    if (spec.flags & FolderSpec::FailureAllowed) return {};
    throw InternalException(FunctionId(u"SpecialFolders", __LINE__, __PRETTY_FUNCTION__),
                            "SHGetSpecialFolderPath");
}

} // namespace

void SpecialFolders::establishPrecursors() {
    BroadcastType::addReceiver<&SpecialFolders::processBroadcastManagerStateChange>();
}

unsigned SpecialFolders::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    return broadcast.state() == ManagerState::InitManagers;
}

void SpecialFolders::configurePathOverriding(bool enable, const AString& root) {
    m_isOverriding = enable;
    m_overrideRoot = root;
}

AString SpecialFolders::getOverridingPath(FolderSpec spec) const {
    if (!m_isOverriding || (spec.flags & FolderSpec::NoOverride)) return {};
    switch (spec.csidl) {
    case CSIDL_APPDATA:
        return m_overrideRoot + u"\\LocalAppData";
    case CSIDL_LOCAL_APPDATA:
        return m_overrideRoot + u"\\LocalNonRoamingAppData";
    case CSIDL_COMMON_APPDATA:
        return m_overrideRoot + u"\\LocalAllUsersAppData";
    // Other folders stay with the system even while overriding is on, for example CSIDL_PERSONAL.
    default:
        return {};
    }
}

AString SpecialFolders::getSpecialFolderPath(FolderSpec spec, bool* overridden) const {
    const AString path = getOverridingPath(spec);
    // A replaced path ends in a fixed name, so it is not empty even if the root is; that makes
    // emptiness a sound test.
    if (overridden) *overridden = !path.isEmpty();
    return path.isEmpty() ? getPathFromSystem(spec) : path;
}

AString SpecialFolders::getFolderPath(FolderSpec spec) const {
    if (spec.flags & FolderSpec::CreateIfNeeded)
        throw ArgumentException(FunctionId(u"SpecialFolders", __LINE__, __PRETTY_FUNCTION__),
                                "CreateIfNeeded", "invalid for SpecialFolders::getFolderPath");
    return getPathFromSystem(spec);
}
