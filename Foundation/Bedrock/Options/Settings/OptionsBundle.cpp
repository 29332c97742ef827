/*
 * Gathers the creators of options bundles as modules register them, and makes the bundles when the
 * options are loaded. The list and the loaded flag are shared without a lock, so they belong to
 * the main thread. After `setOptionsLoaded`, a registration in a process with an application
 * object bypasses the list and hands its bundle straight to `Options`.
 */
#include "Bedrock/Options/Settings/OptionsBundle.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/System/Application.h"

#include <algorithm>
#include <bit>

BEDROCK_DEFINE_RUNTIME_CLASS(OptionsBundle);

namespace {

struct Registrations {
    Arr<RegisterOptionsBundle::Creator> creators;
    bool areOptionsLoaded = false;
};

Registrations& registrations() { return sharedInstance<Registrations>(); }

} // namespace

RegisterOptionsBundle::RegisterOptionsBundle(Creator creator) {
    if (!creator) return;
    // The creator and the virtual methods of its bundle are code in that module, and both are
    // called later.
    keepModuleLoaded(std::bit_cast<const void*>(creator));
    Arr<Creator>& creators = registrations().creators;
    if (AfxGetApp() && registrations().areOptionsLoaded) {
        Owner<OptionsBundle> bundle(creator());
        getOptionsForWrite()->acquireOptionsBundle(bundle);
    } else if (std::ranges::find(creators, creator) == creators.end()) {
        creators.appendOne(creator);
    }
}

void RegisterOptionsBundle::createAllBundles(OwnerArr<OptionsBundle>& bundles) {
    const Arr<Creator>& creators = registrations().creators;
    for (int i = 0; i < creators.size(); ++i) // a creator may load a module that registers another one
        bundles.appendOne(Owner<OptionsBundle>(creators[i]()));
}

void RegisterOptionsBundle::setOptionsLoaded() { registrations().areOptionsLoaded = true; }
