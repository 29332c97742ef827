#include "Bedrock/Cloud/AddIns/APIRegDll.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Platform/Files/Registry.h"
#include "Platform/System/Modules.h"

#include <memory>
#include <unistd.h>

namespace {

bool isAbsolute(const TCHAR* path) {
    if (iswalpha(path[0]) && path[1] == u':') path += 2;
    return *path == u'\\' || *path == u'/';
}

// Directs HKEY_CLASSES_ROOT to the machine's or the user's classes until the end of the scope.
class ClassRootOverride {
public:
    ClassRootOverride() {
        const bool isElevated = product().isUACOn() && geteuid() == 0;
        HKEY classes = nullptr;
        // A new registry has no such key yet.
        if (RegCreateKeyExW(isElevated ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER, u"Software\\Classes",
                            KEY_READ | KEY_WRITE, &classes) != ERROR_SUCCESS)
            return;
        m_isActive = RegOverridePredefKey(HKEY_CLASSES_ROOT, classes) == ERROR_SUCCESS;
        RegCloseKey(classes);
    }
    ClassRootOverride(const ClassRootOverride&) = delete;
    ~ClassRootOverride() {
        if (m_isActive) RegOverridePredefKey(HKEY_CLASSES_ROOT, nullptr);
    }

    bool isActive() const { return m_isActive; }

private:
    bool m_isActive = false;
};

} // namespace

bool apiRegDll(const AString& path) {
    if (!isAbsolute(path)) {
        dbgAssertionFailed();
        return false;
    }
    const std::unique_ptr<ModuleRecord, BOOL (*)(HMODULE)> library(LoadLibraryW(path), FreeLibrary);
    if (!library) return false;
    const FARPROC registerServer = GetProcAddress(library.get(), "DllRegisterServer");
    if (!registerServer) return false;
    const ClassRootOverride classRoot;
    return classRoot.isActive() && reinterpret_cast<HRESULT (*)()>(registerServer)() >= 0;
}
