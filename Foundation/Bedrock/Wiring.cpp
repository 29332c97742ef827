// Fills the hooks through which lower rooms reach services of higher ones. Every hook between rooms is filled
// here, before the bootstrap and all ordinary load-time objects.
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/PairSerialization.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"
#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/AddIns/ClientApplicationId.h"
#include "Bedrock/Cloud/SignOn/ManageSSO.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Exchange/Objects/VorloPropertySetTypes.h"
#include "Bedrock/ExtensibleStorage/ESBlob.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Managers/Settings/Hook.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Mux/Objects/ThreadSafeChannelAccess.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Raster/BitmapFiles.h"
#include "Bedrock/Raster/ObsoleteImages.h"
#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Files/DamagedFile.h"

namespace {

void wireCloud() {
    // The name starts empty and is returned as it is if getAddInData does not fill it in.
    CoreId::s_addInName = [](CoreId command) {
        AString name;
        getAddInRecordManager()->getAddInData(command, &name, nullptr);
        return name;
    };
    // The client is looked up on each call of the hook, not when the hook is filled, so a change
    // of the active client shows at once.
    UIlessClientUtil::s_activeClient = [] {
        const ClientApplicationId client = ClientApplicationId::getActiveClientApplicationId();
        return UIlessClientUtil::Client{client.getClientApplicationName(), client.getClientApplicationVer()};
    };
    // The login is tested on each call. An empty optional means that nobody is signed in, which
    // callers can tell from a user with an empty name.
    Options::s_signedInUserId = []() -> std::optional<AString> {
        if (!manageSSO().IsLoginValid()) return std::nullopt;
        return manageSSO().LoginUserId();
    };
}

void wireExtensibleStorage() {
    ARuntimeClass::setSchemaObjectFactory(ESBlob::createForDD);
    // The table is replaced as a whole, so a hook left out of this list would fall back to its
    // default. The designators must keep the order in which the structure declares its members.
    Archive::SchemaClasses::s_hooks = {
        .blobClass = ESBlob::s_GetARunTimeClass,
        .guidOf = [](const ESSchema& schema) { return schema.getGUID(); },
        .ownIdOf = [](const ESSchema& schema) { return getSchemaManager().ownIdOf(schema); },
        .findClass =
            [](const GUIDvalue& guid, const DataAccessTokenBase& token) {
                // An unknown GUID gives a null schema, which must be passed on as a null class and
                // not dereferenced.
                const ESSchema* const schema = getSchemaManager().lookupForLoad(guid, token);
                return schema ? schema->getImpl() : nullptr;
            },
        .findClassInDocument =
            [](const GUIDvalue& guid, ADocument* document) {
                const ESSchema* const schema = getSchemaManager().lookupForLoad(guid, document);
                return schema ? schema->getImpl() : nullptr;
            },
        .convertForLoad =
            [](const ESSchema& schema, ADocument* document) {
                return getSchemaManager().convertForLoad(schema, document);
            },
        .unshareBlock =
            [](void** blockPointer) { reinterpret_cast<COWPtr<ESBlob>*>(blockPointer)->unshare(); },
        .nameOf = [](const ESSchema& schema) { return schema.getSchemaName(); },
        .areAlike =
            [](const ESSchema& schema, const ESSchema& other) {
                // One GUID is not enough: two schemas that share it but differ in their fields are
                // not alike.
                return schema.getGUID() == other.getGUID() && schema.hasSameFields(other);
            }};
}

void wireMultiplexing() {
    // The caller gets an owner without a type. The access object lives until the last copy of the
    // pointer goes, and its own destructor still runs then, because make_shared remembers the
    // type.
    g_openChannelAccess = []() -> std::shared_ptr<void> {
        return std::make_shared<Mux::ThreadSafeChannelAccess>();
    };
    Hook::s_dropPendingExceptions = ManageMultiplexing::onTerminateProgram;
    MainThreadInfo::s_hasMultiplexingState = [] { return ManageMultiplexing::stateIfExists() != nullptr; };
    Mux::ChannelSwitchingTask::s_enterMainChannel = [] {
        ManageMultiplexing& manager = manageMultiplexing();
        // The result of local() is dropped; the call is made for its effect, and only if there is
        // a main channel. The channel is then asked for again to be returned.
        if (manager.mainChannel()) manager.local();
        return manager.mainChannel();
    };
    ManageTasking::s_threadLocalEp = []() -> std::shared_ptr<ExceptionPropagation> {
        // The state may not exist, and asking in this way allows for that; the hook then returns
        // null.
        const MultiplexingState* const state = ManageMultiplexing::stateIfExists();
        return state ? state->exceptions : nullptr;
    };
}

void wirePropertySets() {
    PropertySetRendering::s_hooks = {.renderField = OstinDD2VorloPS::renderField,
                                     .generateTemplate = generatePropertySetsTemplate,
                                     .dumpSubset = OstinDD2VorloPS::dumpDDVorloSubset};
    PropertyTemplate::s_getProperName = OstinDD2VorloPS::getProperName;
    PairSerialization::setPropertySetNamer(OstinDD2VorloPS::getPairName);
}

// The constructor fills the hooks and the destructor takes back only those of the platform layer.
// A new hook belongs in the constructor, and in the destructor too if its owner can outlive this
// module.
struct Wiring {
    Wiring() {
        wireCloud();
        wireExtensibleStorage();
        wireMultiplexing();
        wirePropertySets();
        ExceptionCache::s_fileNameOf = [](const AArchive& archive) -> AString {
            return archive.getFileName();
        };
        A3Party::ArchiveMgr::setFinder(A3Party::ObsoleteImageArchiveMgr::instance);
        platform::imageCodecs = {.load = Raster::loadBitmapFile, .save = Raster::saveBitmapFile};
        platform::DamagedFile::report = [](const CString& path, const CString& keptAs) {
            dbgWarn(AString().format("%s cannot be read. It is kept as %s.", path, keptAs));
        };
    }
    ~Wiring() { // the platform layer may stay loaded
        // If these stayed set after this module was unloaded, the next image or damaged file would
        // call into code that is gone.
        platform::imageCodecs = {};
        platform::DamagedFile::report = nullptr;
    }
};

// 101 is the first priority open to programs, as lower ones are reserved. Objects without a
// priority are built later and destroyed earlier, so they find the hooks filled all their life. In
// return, what the constructor calls must not rely on a global object that is itself built at load
// time.
[[gnu::init_priority(101)]] const Wiring g_wiring;

} // namespace
