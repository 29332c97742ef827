// Stands in for the link library, and for an add-in's COM library.
#include "Bedrock/Cloud/AddIns/AddInId.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Files/Registry.h"

#pragma GCC diagnostic ignored "-Wmissing-declarations"

extern "C" {

void ostinAPIDBAppStartup(void*) { FYI::fyiComment("link started"); }
void ostinAPIDBAppShutdown() { FYI::fyiComment("link stopped"); }

bool getAddInNameFromDoc(const ADocument*, AddInId id, AString* name) {
    *name = "From the document";
    return id.isValid();
}

HRESULT DllRegisterServer() {
    HKEY key = nullptr;
    if (RegCreateKeyExW(HKEY_CLASSES_ROOT, u"Stairs.Command", KEY_WRITE, &key) != ERROR_SUCCESS)
        return E_FAIL;
    RegCloseKey(key);
    return S_OK;
}
}
