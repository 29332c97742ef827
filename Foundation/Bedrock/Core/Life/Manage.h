// The bases of all managers, the singletons that give the library its services. A manager
//
//     class ManageHooks : public Published<ManageHooks, Manage> {
//     public:
//         const char* getManagerName() const override { return "ManageHooks"; }
//         static void establishPrecursors() {
//         BroadcastType::addReceiver<&ManageHooks::processRestrictedCleanup>(); }
//
// is made while the library loads, and starts and ends its service when `BroadcastManagerStateChange` comes.
#pragma once

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Ownership/Owner.h"

class AObject;

class ManageBase : public DllBasedSingleton {
public:
    virtual const char* getManagerName() const = 0;

    // A manager made after the managers were initialised is noted, one destroyed before they end is fatal.
    void _establishIdentity() override;
    void _breakIdentity() override;
};

class Manage : public ManageBase {
public:
    Manage();
    ~Manage() override;

    // Releases caches that the manager can make again; true when there was something to release.
    virtual bool clearMemory() { return false; }

protected:
    Owner<AObject> m_companion; // dies with the manager, for managers of other libraries
};
