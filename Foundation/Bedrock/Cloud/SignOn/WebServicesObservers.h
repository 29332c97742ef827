// The observers of the web services, and the one observer through which the web-services library reaches
// them. Callers use `CvWebServicesBase`. Thread-safe; no lock is held while an observer or the library is
// called.
#pragma once

#include "Bedrock/Cloud/SignOn/WebServicesInterfaces.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/System/WebServices.h"

#include <mutex>
#include <vector>

namespace observers_impl {

class NativeWebServicesObserver final : Corvanta::WebServices::IWebServicesObserver {
public:
    static NativeWebServicesObserver& instance();

    enum class Place { First, Last };
    void add(Owner<ICvWebServicesObserver>& observer, Place place = Place::Last);
    void remove(const GUIDvalue& id);
    void removeAll();
    // Keeps this object registered with the library exactly while there are observers.
    void updateRegistration();

private:
    struct Entry {
        GUIDvalue id;
        Owner<ICvWebServicesObserver> observer;
    };
    using Entries = std::vector<std::shared_ptr<Entry>>; // shared with the notifications that are running

    void LoggedIn() override { notify(&ICvWebServicesObserver::LoggedIn); }
    void LoggedOut() override { notify(&ICvWebServicesObserver::LoggedOut); }
    void AccountCreated() override { notify(&ICvWebServicesObserver::AccountCreated); }
    void TokenRefreshed() override { notify(&ICvWebServicesObserver::TokenRefreshed); }
    void ServerChanged() override { notify(&ICvWebServicesObserver::ServerChanged); }
    bool AboutToLogout() override;
    void LoggingOut() override { notify(&ICvWebServicesObserver::LoggingOut); }

    template <class Notification> void notify(Notification notification);

    std::mutex m_lock;
    Entries m_entries;
    bool m_isRegistered = false;
    bool m_isUpdatingRegistration = false;
};

} // namespace observers_impl
