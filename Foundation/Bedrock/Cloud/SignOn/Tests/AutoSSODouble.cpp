// Stands in for the automated sign-on library. It knows one product user, "alice".
#include "Platform/Base/Text.h"

#pragma GCC diagnostic ignored "-Wmissing-declarations"

extern "C" int GetSSOLoginData(const TCHAR*, const TCHAR* productUser, TCHAR* name, TCHAR* id, TCHAR* token) {
    if (wcscmp(productUser, u"alice") != 0) return 3;
    wcscpy_s(name, 264, u"robot");
    wcscpy_s(id, 264, u"robot-id");
    wcscpy_s(token, 264, u"robot-token");
    return 0;
}
