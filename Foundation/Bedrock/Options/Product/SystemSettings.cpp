#include "Bedrock/Options/Product/SystemSettings.h"

#include "Bedrock/Storage/Registry/RegistryAccess.h"
#include "Platform/Files/Environment.h"
#include "Platform/System/Modules.h"
#include "Platform/System/System.h"

#include <algorithm>
#include <bit>

namespace {

enum : DWORD { Platform9x = 1, PlatformNT = 2 };

constexpr struct {
    WindowsVersion version;
    DWORD platform, major, minor;
    const TCHAR* name;
} versions[] = {
    {WindowsVersion::Windows95, Platform9x, 4, 0, u"Microsoft Windows 95"},
    {WindowsVersion::Windows98, Platform9x, 4, 10, u"Microsoft Windows 98"},
    {WindowsVersion::WindowsMe, Platform9x, 4, 90, u"Microsoft Windows Me"},
    {WindowsVersion::WindowsNT351, PlatformNT, 3, 51, u"Microsoft Windows NT"},
    {WindowsVersion::WindowsNT4, PlatformNT, 4, 0, u"Microsoft Windows NT"},
    {WindowsVersion::Windows2000, PlatformNT, 5, 0, u"Microsoft Windows 2000"},
    {WindowsVersion::WindowsXP, PlatformNT, 5, 1, u"Microsoft Windows XP"},
    {WindowsVersion::WindowsServer2003, PlatformNT, 5, 2, u"Microsoft Windows Server 2003"},
    {WindowsVersion::WindowsVista, PlatformNT, 6, 0, u"Microsoft Windows Vista"},
    {WindowsVersion::Windows7, PlatformNT, 6, 1, u"Microsoft Windows 7"},
    {WindowsVersion::Windows8, PlatformNT, 6, 2, u"Microsoft Windows 8"},
    {WindowsVersion::Windows81, PlatformNT, 6, 3, u"Microsoft Windows 8.1"},
    {WindowsVersion::Windows10, PlatformNT, 10, 0, u"Microsoft Windows 10"},
};

bool findDotNet(AString& description) {
    constexpr DWORD oldestUsableRelease = 379893;
    const RegistryAccess key(HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\NET Framework Setup\\NDP\\v4",
                             u"Full");
    if (!key.isOpen()) {
        description = u".NET Registry Key not found";
        return false;
    }
    DWORD release = 0;
    if (!key.readDWord(u"Release", &release)) {
        description = u"Pre-4.5 (Release value not present)";
        return false;
    }
    AString version;
    key.readString(u"Version", &version);
    description.format("%s(%lu)", version, release);
    return release >= oldestUsableRelease;
}

bool isUserAccountControlOn() {
    const RegistryAccess key(HKEY_LOCAL_MACHINE, u"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies",
                             u"System");
    DWORD value = 0;
    return key.isOpen() && key.readDWord(u"EnableLUA", &value) && value == 1;
}

// The filter swallows exceptions that leave a window procedure, so that crashes would go unnoticed.
bool disableCallbackFilter() {
    constexpr DWORD callbackFilter = 1;
    const HMODULE kernel = GetModuleHandleW(u"kernel32.dll");
    if (!kernel) return false;
    const auto getPolicy =
        std::bit_cast<BOOL (*)(DWORD*)>(GetProcAddress(kernel, "GetProcessUserModeExceptionPolicy"));
    const auto setPolicy =
        std::bit_cast<BOOL (*)(DWORD)>(GetProcAddress(kernel, "SetProcessUserModeExceptionPolicy"));
    DWORD flags = 0;
    return getPolicy && setPolicy && getPolicy(&flags) && setPolicy(flags & ~callbackFilter);
}

} // namespace

SystemSettings::SystemSettings() {
    isDotNetInstalled = findDotNet(dotNetVersion);
    OSVERSIONINFOW system = {};
    system.dwOSVersionInfoSize = sizeof system;
    if (GetVersionExW(&system)) {
        windowsVersion = versionOf(system);
        isWin2000orNewer = system.dwPlatformId == PlatformNT && system.dwMajorVersion >= 5;
    }
    isUACOn = isUserAccountControlOn();
    usableProcessors = getUsableProcessorCount();
    windowsDirectory = GetWindowsDirectoryW();
    systemDirectory = GetSystemDirectoryW();
    isCallbackFilterDisabled = disableCallbackFilter();
}

WindowsVersion SystemSettings::versionOf(const OSVERSIONINFOW& system) {
    for (const auto& row : versions)
        if (row.platform == system.dwPlatformId && row.major == system.dwMajorVersion &&
            row.minor == system.dwMinorVersion)
            return row.version;
    return WindowsVersion::Unknown;
}

AString SystemSettings::nameOf(WindowsVersion version) {
    for (const auto& row : versions)
        if (row.version == version) return row.name;
    return u"Microsoft Windows";
}

int getUsableProcessorCount() {
    constexpr int most = 16;
    UInt64 usable, all;
    if (GetProcessAffinityMask(&usable, &all) && usable) return std::min(std::popcount(usable), most);
    SYSTEM_INFO system; // also for a process that runs only on processors beyond the mask's 64
    GetSystemInfo(&system);
    return std::clamp(int(system.dwNumberOfProcessors), 1, most);
}
