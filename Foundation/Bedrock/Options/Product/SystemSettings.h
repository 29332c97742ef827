// A snapshot of the system that the product runs on. What cannot be found out reads as absent or off.
#pragma once

#include "Bedrock/Core/Text/AString.h"

struct OSVERSIONINFOW;

enum class WindowsVersion : int {
    Unknown = 0,
    Windows95,
    Windows98,
    WindowsMe,
    WindowsNT351,
    WindowsNT4,
    Windows2000,
    WindowsXP,
    WindowsServer2003,
    WindowsVista,
    Windows7,
    Windows8,
    Windows81,
    Windows10,
};

struct SystemSettings {
    // Also switches off the process's filter for exceptions in callbacks, where the system has one.
    SystemSettings();

    static WindowsVersion versionOf(const OSVERSIONINFOW& system);
    static AString nameOf(WindowsVersion version);

    bool isDotNetInstalled = false; // 4.5 or later
    AString dotNetVersion;          // or why there is none
    WindowsVersion windowsVersion = WindowsVersion::Unknown;
    bool isWin2000orNewer = false;
    bool isUACOn = false;
    int usableProcessors = 1;
    AString windowsDirectory;
    AString systemDirectory;
    bool isCallbackFilterDisabled = false;
};

// The processors that this process may run on, from 1 to 16.
int getUsableProcessorCount();
