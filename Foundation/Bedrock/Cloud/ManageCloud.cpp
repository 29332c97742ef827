#include "Bedrock/Cloud/ManageCloud.h"

#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/Collaboration/Quennet.h"
#include "Bedrock/Cloud/SignOn/CvWebServicesBase.h"
#include "Bedrock/Cloud/SignOn/ManageSSOFakeImpl.h"
#include "Bedrock/Cloud/SignOn/ManageSSOImpl.h"
#include "Bedrock/Cloud/SignOn/WebServicesObservers.h"
#include "Bedrock/Managers/Life/Broadcasts.h"

void ManageCloud::establishPrecursors() {
    getAddInRecordManager();
    ManageSSOImpl::singleton();
    ManageSSOFakeImpl::singleton();
    ManageSSOLocalImpl::singleton();
    BroadcastType::addReceiver<&ManageCloud::processBroadcastManagerStateChange>();
}

unsigned ManageCloud::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::ExitManagers) return 0;
    Quennet::unregisterClient();
    observers_impl::NativeWebServicesObserver::instance().removeAll();
    sharedInstance<CvWebServicesBase>().unregisterSignRequestCallback();
    return 1;
}
