// The program as its libraries see it: the names under which it keeps its settings, and how they are read.
#pragma once

#include "Platform/Base/Text.h"

// One object of it stands for the running program; the libraries find it with AfxGetApp().
class CWinApp {
public:
    CWinApp();
    virtual ~CWinApp();
    CWinApp(const CWinApp&) = delete;
    CWinApp& operator=(const CWinApp&) = delete;

    // With a registry key name the settings stand in the registry, below Software\<registry key>\<profile
    // name>; else `m_profileName` is the path of an ini file.
    virtual UINT GetProfileInt(const TCHAR* section, const TCHAR* name, int otherwise);
    virtual BOOL WriteProfileInt(const TCHAR* section, const TCHAR* name, int value);
    virtual CString GetProfileString(const TCHAR* section, const TCHAR* name,
                                     const TCHAR* otherwise = nullptr);
    virtual BOOL WriteProfileString(const TCHAR* section, const TCHAR* name,
                                    const TCHAR* value); // null removes it

    CString m_registryKey;
    CString m_profileName;
};

CWinApp* AfxGetApp(); // the newest; null when the program has none
