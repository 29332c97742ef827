#include "Platform/Network/Http.h"

#include "Platform/Base/LazyLibrary.h"
#include "Platform/Base/Utf8.h"

#include <curl/curl.h>
#include <memory>

namespace {

struct Curl : platform::LazyLibrary {
    Curl() : LazyLibrary("libcurl-gnutls.so.4") {
        isReady = isLoaded() && curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    }
    LAZY_FUNCTION(curl_global_init);
    LAZY_FUNCTION(curl_easy_init);
    LAZY_FUNCTION(curl_easy_cleanup);
    LAZY_FUNCTION(curl_easy_setopt);
    LAZY_FUNCTION(curl_easy_perform);
    LAZY_FUNCTION(curl_easy_getinfo);
    LAZY_FUNCTION(curl_easy_strerror);
    bool isReady = false;
};

using CurlLong = long; // NOLINT(google-runtime-int)

std::size_t refuseBody(char*, std::size_t, std::size_t, void*) { return 0; }

} // namespace

platform::HttpResult platform::httpGet(const TCHAR* url, const HttpOptions& options) {
    using enum HttpResult::Outcome;
    if (_wcsnicmp(url, u"http://", 7) != 0 && _wcsnicmp(url, u"https://", 8) != 0) return {InvalidUrl, 0, {}};
    static const Curl curl;
    if (!curl.isReady) return {Failed, 0, u"libcurl is not available"};
    const std::unique_ptr<CURL, void (*)(CURL*)> request(curl.curl_easy_init(), curl.curl_easy_cleanup);
    if (!request) return {};

    bool isSetUp = true;
    const auto set = [&](CURLoption option, auto value) {
        if ((curl.curl_easy_setopt)(request.get(), option, value) != CURLE_OK) isSetUp = false;
    };
    char details[CURL_ERROR_SIZE] = "";
    set(CURLOPT_URL, utf8(url).c_str());
    set(CURLOPT_USERAGENT, options.agent);
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, CurlLong(options.followRedirects));
    set(CURLOPT_MAXREDIRS, CurlLong(20));
    set(CURLOPT_TIMEOUT_MS, CurlLong(options.timeoutMilliseconds));
    set(CURLOPT_NOSIGNAL, CurlLong(1));
    set(CURLOPT_WRITEFUNCTION, refuseBody);
    set(CURLOPT_ERRORBUFFER, &details[0]);
    if (!isSetUp) return {};

    const CURLcode code = curl.curl_easy_perform(request.get());
    set(CURLOPT_ERRORBUFFER, static_cast<char*>(nullptr));
    if (code == CURLE_URL_MALFORMAT) return {InvalidUrl, 0, {}};
    // The details may quote the address of the proxy, with its password.
    if (code == CURLE_COULDNT_RESOLVE_PROXY || code == CURLE_COULDNT_CONNECT) *details = 0;
    if (code != CURLE_OK && code != CURLE_WRITE_ERROR)
        return {Failed, 0, CString(*details ? details : curl.curl_easy_strerror(code))};
    CurlLong status = 0;
    (curl.curl_easy_getinfo)(request.get(), CURLINFO_RESPONSE_CODE, &status);
    return {Responded, int(status), {}};
}

CString platform::withoutPassword(const TCHAR* url) {
    std::u16string text(url);
    const std::size_t scheme = text.find(u"://");
    if (scheme == text.npos) return url;
    const std::size_t start = scheme + 3;
    const std::size_t at = text.rfind(u'@', text.find_first_of(u"/?#", start));
    const std::size_t colon = text.find(u':', start);
    if (at != text.npos && colon < at) text.erase(colon, at - colon);
    return text.c_str();
}
