#include "Bedrock/Options/Product/UIlessClientUtil.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Folders/FolderName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Platform/Files/Environment.h"

namespace {

struct Worker {
    bool isWorker = false;
    bool isForOstin = false;
    UIlessClientUtil::Client application;
};

Worker& worker() { return sharedInstance<Worker>(); }

// Every process starts as a client. The application must announce its user interface before it asks for a
// folder: `AutoName` keeps the first result.
bool isProduct() { return getManageUI().isUIPresent() || worker().isForOstin; }

UIlessClientUtil::Client client() {
    return worker().isWorker ? worker().application : UIlessClientUtil::s_activeClient();
}

} // namespace

constinit UIlessClientUtil::ClientSource UIlessClientUtil::s_activeClient = nullptr;

void UIlessClientUtil::setWorkerApplicationData(bool isWorkerForOstin, const AString& name,
                                                const AString& ver) {
    worker() = {true, isWorkerForOstin, {name, ver}};
    FYI::fyiComment(AString().format("Worker Application Data: isWorkerForOstin=%d, Name=%s, Ver=%s",
                                     int(isWorkerForOstin), name, ver),
                    true);
}

bool UIlessClientUtil::isOstinWorker() { return worker().isWorker; }
bool UIlessClientUtil::isWorkerForOstin() { return worker().isForOstin; }
AString UIlessClientUtil::getWorkerApplicationName() { return worker().application.name; }
AString UIlessClientUtil::getWorkerApplicationVer() { return worker().application.version; }

AString UIlessClientUtil::getClientKeyName() { return getUniqueProductRootName(false); }

AString UIlessClientUtil::getProductRootName(bool lt) {
    return !isProduct() ? u"Oz" : lt ? u"OstinLT" : u"Ostin";
}

AString UIlessClientUtil::getUniqueProductRootName(bool lt) {
    return isProduct() ? getProductRootName(lt) : u"Oz_" + client().name;
}

AString UIlessClientUtil::getProductReleaseName() {
    if (isProduct()) return AutoName::getProductReleaseName(true);
    const Client names = client();
    return names.name + u" " + names.version;
}

AString UIlessClientUtil::getProductReleaseNumber() {
    return isProduct() ? AutoName::getProductReleaseNumber(true) : client().version;
}

AString UIlessClientUtil::getProductTLAAndNumber() {
    return isProduct() ? AutoName::getProductTLA() + u" " + AutoName::getProductReleaseNumber(true)
                       : getProductReleaseName();
}

AString UIlessClientUtil::getJournalsFolder() {
    if (isProduct()) return bootstrapInfo().journalsFolder;
    return specialFolders().getFolderPath({CSIDL_LOCAL_APPDATA, FolderSpec::NoOverride}) + u"\\Corvanta\\" +
           getProductRootName(false) + u"\\" + asFolderName(getProductReleaseName()) + u"\\Journals";
}
