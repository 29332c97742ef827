// How the collaboration and cloud services are asked to behave under test.
#pragma once

bool disableCacheCentralModel();
bool enableLocalManagementServiceClient();
bool get1stSaveLocallyException();
bool get2ndSaveLocallyException();
bool getManagementClientRandomExceptions();
bool getReloadLatestException();
bool getSaveToCentralException();
bool getVerboseExceptionJournaling();
bool ignoreLoginOnZKWModels();
bool notUpdateCloudLinksInDownloadCloudModel();
bool regressionTestCloudBasedWorkflow();
bool regressionTestServerBasedWorkflow();
bool shouldAccessUnifiedCollaboration();
bool sliceTaskWait(); // unless the mode turns it off
bool useFakeSSO();
bool useModelRpcService();
bool useTrustedClientUserInsteadOfZephyneUser();

// Whether the ribbon offers collaboration. Once turned on it stays so.
bool enableCollaborationInRibbon();
void turnOnEnableCloudCollaboration();
