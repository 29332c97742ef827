/*
 * Turns a core number into a resource id and leaves the loading to the resource classes. Names of
 * add-in commands come from the function in s_addInName instead, which must be installed before
 * such a name is asked for.
 */
#include "Bedrock/Core/Values/CoreId.h"

#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

// Set at compile time, so no initializer at start-up can overwrite a function already installed.
constinit CoreId::AddInName CoreId::s_addInName = nullptr;

ResourceId CoreId::getCoreResourceId() const { return ResourceSelector::safeFromUInt(coreUInt()); }

AString CoreId::getCoreString() const { return AString::textOf(getCoreResourceId()); }

AString CoreId::getCoreDescriptor() const { return ResourceSelector(getCoreResourceId()).getDescriptor(); }

bool CoreId::loadCoreBitmap(CBitmap* bitmap) const {
    return ResourceSelector::loadBitmap(getCoreResourceId(), bitmap);
}

bool CoreId::loadCoreTransparentBitmap(CBitmap* bitmap) const {
    return ResourceSelector::loadTransparentBitmap(getCoreResourceId(), bitmap);
}

bool CoreId::loadVirtualCoreString(CString* text) const {
    // Other ids leave before the thread check and do not touch the text.
    if (!isExternalCommand() && !isCustomMenu() && !isAPIToolbar()) return false;
    getMainThreadInfo().assertMainThread("CoreId");
    *text = s_addInName(*this).astr();
    return true;
}
