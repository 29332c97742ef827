// The bases of all managers, the singletons that provide the library's services. A manager is constructed
// while its library loads, and starts and stops its service on `BroadcastManagerStateChange`.
//
//     #include "Bedrock/Managers/Life/Broadcasts.h"
//
//     class ManageBackups : public Published<ManageBackups, Manage> {
//     public:
//         const char* getManagerName() const override { return "ManageBackups"; }
//         static void establishPrecursors() { BroadcastType::addReceiver<&ManageBackups::onStateChange>(); }
//         unsigned onStateChange(BroadcastManagerStateChange& change);
//     };
#pragma once

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Ownership/Owner.h"

class AObject;

class ManageBase : public DllBasedSingleton {
public:
    virtual const char* getManagerName() const = 0;

    // Constructing a manager after `initAll` is noted in the journal; destroying one before `exitAll` is
    // fatal.
    void _establishIdentity() override;
    void _breakIdentity() override;
};

class Manage : public ManageBase {
public:
    Manage();
    ~Manage() override;

    // Releases caches that the manager can rebuild. Returns true if there was something to release.
    virtual bool clearMemory() { return false; }

protected:
    Owner<AObject> m_companion; // destroyed with the manager; for managers of other libraries
};
