// A web-services library whose state a test sets.
#pragma once

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/WebServices.h"

#include <atomic>
#include <string>
#include <vector>

// Answers the web services from plain fields that a test sets, and records what they send.
// `install` makes the one static object the current library, so state set earlier lasts through
// later installs. The configurations and the registered observer are kept for the test to inspect
// or call. The observer is atomic because a test may notify on one thread while the services
// register on another.
struct LibraryDouble final : Corvanta::WebServices::WebServicesManager {
    using Observer = Corvanta::WebServices::IWebServicesObserver;

    static LibraryDouble& install() {
        static NeverDestroyed<LibraryDouble> library;
        setLibrary([]() -> WebServicesManager* { return &*library; });
        return *library;
    }

    void SetConfiguration(const Corvanta::WebServices::WebServicesConfiguration& configuration) override {
        consumerKeys.push_back(configuration.consumerKey);
    }
    bool IsLoggedIn() override { return isLoggedIn; }
    DWORD GetLoginExpiryDate() override { return expiry; }
    // Leaves the buffer alone while signed out, so the caller must have emptied it.
    void GetUserId(TCHAR* buffer, int capacity) override {
        if (isLoggedIn) wcscpy_s(buffer, std::size_t(capacity), u"id-1");
    }
    bool GetAccessToken(TCHAR* buffer, int capacity) override {
        if (hasToken) wcscpy_s(buffer, std::size_t(capacity), u"a%2Bb%zz%4");
        return isLoggedIn && hasToken;
    }
    // Grows between the question for its length and the question for its text.
    int GetUrl(int, TCHAR* buffer, int capacity) override {
        if (!buffer) return 3;
        // Fills the whole buffer without a terminator, so the caller must limit the length itself.
        std::fill_n(buffer, capacity, u'x');
        return 1000;
    }
    CString SignRequest(const TCHAR* url, const Corvanta::WebServices::RequestParam* parameters, int count,
                        int method, int, const TCHAR*, const TCHAR*,
                        Corvanta::WebServices::SigningCallback) override {
        // Writes the request out as text: method 4 with a=1 and an empty b gives " 4[a:1][b:]"
        // after the address. Names and values are read by their lengths, not up to a terminator.
        std::string text = " " + std::to_string(method);
        for (const auto* parameter = parameters; parameter != parameters + count; ++parameter)
            text += "[" + std::string(parameter->name, std::size_t(parameter->nameLength)) + ":" +
                    std::string(parameter->value, std::size_t(parameter->valueLength)) + "]";
        return url + CString(text.c_str());
    }
    CString SignUrlForBrowser(const TCHAR* url, Corvanta::WebServices::SigningCallback) override {
        return url + CString(u" signed");
    }
    void AddObserver(Observer* added) override { observer = added; }
    void RemoveObserver(Observer*) override { observer = nullptr; }

    bool isLoggedIn = false;
    bool hasToken = true;      // for OAuth 1
    DWORD expiry = 0xF0000000; // beyond 2038
    std::vector<CString> consumerKeys;
    std::atomic<Observer*> observer = nullptr;
};
