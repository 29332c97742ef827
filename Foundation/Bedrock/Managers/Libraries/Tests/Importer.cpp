// A module with one object, which needs another module for its own load-time objects.
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkObjectHolder.h"
#include "Bedrock/Managers/Libraries/ExportedFunctionTable.h"
#include "Bedrock/Managers/Life/PreDocLoadCallback.h"

namespace {

// Loads its library while this module is itself being loaded and frees it during unloading, so one
// load runs inside another.
struct Needed : ADynamicLinkLibrary {
    Needed() { loadLibrary("Loadable.dll", true); }
    ~Needed() { freeLibrary(); }
} const g_needed;

struct Kept {
    AString text = u"made by a module";
};

} // namespace

extern "C" {
ADynamicLinkObject* oznInit();
void makeSingleton();
void registerCallback();
void publishFunction();
}
// Without Loadable.dll the result is null, and the holder is left without an object.
ADynamicLinkObject* oznInit() { return g_needed.isLoaded() ? new ADynamicLinkObject : nullptr; }
// The singleton outlives the call, and its class is known only here, so the module has to stay.
void makeSingleton() { sharedInstance<Kept>(); }
void registerCallback() {
    RegisterPreDocLoadCallback([] {});
}
void publishFunction() {
    // The empty braces stand for number 0.
    ExportedFunctionTable::getStaticExportedFunctionTableForWrite().initCrossDllFunc({}, [] {});
}
