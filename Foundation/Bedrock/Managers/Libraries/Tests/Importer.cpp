// A module with one object, which needs another module for its own load-time objects.
#include "Bedrock/Managers/Libraries/ADynamicLinkObjectHolder.h"

namespace {

struct Needed : ADynamicLinkLibrary {
    Needed() { loadLibrary("Loadable.dll", true); }
    ~Needed() { freeLibrary(); }
} const g_needed;

} // namespace

extern "C" ADynamicLinkObject* oznInit();
ADynamicLinkObject* oznInit() { return g_needed.isLoaded() ? new ADynamicLinkObject : nullptr; }
