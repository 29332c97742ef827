// Asks a web server for an address. Only http and https are spoken, also after a redirection, and
// certificates are checked. libcurl is loaded at the first call. Thread-safe.
#pragma once

#include "Platform/Base/Text.h"

namespace platform {

struct HttpOptions {
    const char* agent = "";
    bool followRedirects = false;
    int timeoutMilliseconds = 30'000;
};

struct HttpResult {
    enum class Outcome { InvalidUrl, NotSent, Failed, Responded };

    Outcome outcome = Outcome::NotSent;
    int status = 0; // when the server responded
    CString error;  // when it failed
};

// Sends a GET and returns as soon as the status is known; the body is not read.
HttpResult httpGet(const TCHAR* url, const HttpOptions& options);

// For logs: "http://user:secret@host/" becomes "http://user@host/".
CString withoutPassword(const TCHAR* url);

} // namespace platform
