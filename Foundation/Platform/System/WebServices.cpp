/*
 * Keeps the function that starts the web-services library and the manager it returned. setLibrary
 * just stores the function and Initialize calls it, so a later change takes effect at the next
 * Initialize.
 */
#include "Platform/System/WebServices.h"

#include "Platform/Base/NeverDestroyed.h"

#include <atomic>

namespace Corvanta::WebServices {
namespace {

WebServicesManager* startStandIn() {
    static NeverDestroyed<WebServicesManager> signedOut;
    return &*signedOut;
}

constinit std::atomic<WebServicesManager::Library> g_start = startStandIn;
constinit std::atomic<WebServicesManager*> g_instance = nullptr;

} // namespace

void WebServicesManager::setLibrary(Library start) { g_start = start ? start : startStandIn; }

void WebServicesManager::Initialize(const OAuth2TokenSpec& spec) {
    WebServicesManager* const manager = g_start.load()();
    if (manager) manager->EnableOAuth2(spec);
    // Stored last, so that other threads first see the manager with OAuth2 enabled.
    g_instance = manager;
}

WebServicesManager* WebServicesManager::GetInstance() { return g_instance; }

} // namespace Corvanta::WebServices
