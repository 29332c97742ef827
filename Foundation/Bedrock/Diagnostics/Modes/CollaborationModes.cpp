/*
 * Answers yes-or-no questions about collaboration from the debug modes, so that callers need not
 * know the mode table. The state is read at each call, so a mode that is switched later counts
 * from the next call on. The ribbon's answer does not come from a mode but from a flag kept here.
 */
#include "Bedrock/Diagnostics/Modes/CollaborationModes.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"

using namespace DebugModes;

namespace {
// Initialized at compile time, so it can be read or set while other static objects are still being
// constructed.
constinit std::atomic<bool> g_isCollaborationInRibbon = false;
}

bool disableCacheCentralModel() { return DisableCacheCentralModel.isSet(); }
bool enableLocalManagementServiceClient() { return EnableLocalManagementServiceClient.isSet(); }
bool get1stSaveLocallyException() { return RaiseExceptionIn1stLocalSave.isSet(); }
bool get2ndSaveLocallyException() { return RaiseExceptionIn2ndLocalSave.isSet(); }
bool getManagementClientRandomExceptions() { return ManagementClientRandomExceptions.isSet(); }
bool getReloadLatestException() { return RaiseExceptionInReloadLatest.isSet(); }
bool getSaveToCentralException() { return RaiseExceptionInSaveToCentral.isSet(); }
bool getVerboseExceptionJournaling() { return VerboseExceptionJournaling.isSet(); }
bool ignoreLoginOnZKWModels() { return IgnoreLoginOnZKWModels.isSet(); }
bool notUpdateCloudLinksInDownloadCloudModel() { return NotUpdateCloudLinksInDownloadCloudModel.isSet(); }
bool regressionTestCloudBasedWorkflow() { return RegressionTestCloudBasedWorkflow.isSet(); }
bool regressionTestServerBasedWorkflow() { return RegressionTestServerBasedWorkflow.isSet(); }
bool shouldAccessUnifiedCollaboration() { return AccessUnifiedCollaboration.isSet(); }
// The one answer here that is the reverse of its mode: while the mode is off, waits are sliced.
bool sliceTaskWait() { return !DisableSliceTaskWait.isSet(); }
bool useFakeSSO() { return UseFakeSSO.isSet(); }
bool useModelRpcService() { return UseModelRpcService.isSet(); }
bool useTrustedClientUserInsteadOfZephyneUser() {
    return UseTrustedClientUserInsteadOfZephyneUserWhenPlayback.isSet();
}

bool enableCollaborationInRibbon() { return g_isCollaborationInRibbon; }
// Has no counterpart that clears the flag. The flag is atomic, so the call may come from any
// thread.
void turnOnEnableCloudCollaboration() { g_isCollaborationInRibbon = true; }
