// Fills the hooks through which lower rooms reach services of higher ones. Every hook between rooms is filled
// here, before the bootstrap and all ordinary load-time objects.
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/AddIns/ClientApplicationId.h"
#include "Bedrock/Cloud/SignOn/ManageSSO.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Raster/BitmapFiles.h"
#include "Bedrock/Raster/ObsoleteImages.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

namespace {

void wireCloud() {
    CoreId::s_addInName = [](CoreId command) {
        AString name;
        getAddInRecordManager()->getAddInData(command, &name, nullptr);
        return name;
    };
    UIlessClientUtil::s_activeClient = [] {
        const ClientApplicationId client = ClientApplicationId::getActiveClientApplicationId();
        return UIlessClientUtil::Client{client.getClientApplicationName(), client.getClientApplicationVer()};
    };
    Options::s_signedInUserId = []() -> std::optional<AString> {
        if (!manageSSO().IsLoginValid()) return std::nullopt;
        return manageSSO().LoginUserId();
    };
}

struct Wiring {
    Wiring() {
        wireCloud();
        ExceptionCache::s_fileNameOf = [](const AArchive& archive) -> AString {
            return archive.getFileName();
        };
        A3Party::ArchiveMgr::setFinder(A3Party::ObsoleteImageArchiveMgr::instance);
        platform::imageCodecs = {.load = Raster::loadBitmapFile, .save = Raster::saveBitmapFile};
    }
    ~Wiring() { platform::imageCodecs = {}; } // the platform layer may stay loaded
};

[[gnu::init_priority(101)]] const Wiring g_wiring;

} // namespace
