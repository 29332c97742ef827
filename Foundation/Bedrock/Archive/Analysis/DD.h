// Registers class upgrades: functions that bring a freshly loaded object up to date. A file lists, for each
// class, the upgrades that its data already reflects; every other one runs once for each loaded object.
//
//     const DDInit wallUpgrades([](DD& dd) {
//         dd.addUpgrade<Wall>("1c6f6f7e-0f0b-4f43-9d57-2b1a3c5e7d90",
//                             [](Wall& wall, const ClassUpgradeContext&) { wall.m_height *= 0.3048; });
//     });
//
// The order of the blocks is not defined, so all upgrades of one class belong in one block, oldest first.
#pragma once

#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"
#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

#include <functional>
#include <list>
#include <map>
#include <set>
#include <vector>

class IndependentDocumentUpgradeRegistry; // the application's

// Exists only while the dictionary is analysed. A GUID that is null or was used before throws
// InternalException, which ends the analysis.
class DD {
public:
    // `upgrade` is called as upgrade(Class&, const ClassUpgradeContext&), also for objects of derived
    // classes.
    template <class Class, class Upgrade> void addUpgrade(const AString& guidText, Upgrade upgrade) {
        const GUIDvalue guid(guidText);
        checkIncomingGuid(guid, /*nullAllowed=*/false);
        addUpgradeImpl(Class::s_GetARunTimeClass(), guid,
                       [upgrade](void* object, const ClassUpgradeContext& context) {
                           upgrade(*static_cast<Class*>(object), context);
                       });
    }
    // Files list the GUID as applied, but no code runs for it.
    void addNullUpgrade(FriendOf<IndependentDocumentUpgradeRegistry>, const ARuntimeClass* cls,
                        const GUIDvalue& guid);
    // Names an upgrade that was removed, so that files which list it are not taken for a future version's.
    // With the class, new files go on listing it: programs that still have the upgrade do not run it again.
    template <class Class> void addObsoleteUpgrade(const AString& guidText) {
        const GUIDvalue guid(guidText);
        checkIncomingGuid(guid, /*nullAllowed=*/false);
        addUpgradeImpl(Class::s_GetARunTimeClass(), guid, nullptr);
    }
    void addObsoleteUpgrade(const AString& guidText);
    void checkIncomingGuid(const GUIDvalue& guid, bool nullAllowed) const;

    void runInitCallbacks();
    // Gives every class's table its upgrades, and hands over the obsolete GUIDs.
    void applyClassUpgrades(std::set<GUIDvalue>& obsoleteGuids);

private:
    void addUpgradeImpl(const ARuntimeClass* cls, const GUIDvalue& guid, UpgradeFunctor callback);

    std::map<const ARuntimeClass*, std::vector<DDImpl::ClassUpgrade>> m_classUpgrades;
    std::set<GUIDvalue> m_registeredGuids;
    std::set<GUIDvalue> m_obsoleteGuids;
    std::set<const ARuntimeClass*> m_classesOfEarlierBlocks;
    std::set<const ARuntimeClass*> m_classesOfThisBlock;
};

// One block of registrations, listed for as long as the object lives. Make it while the module loads; making
// or destroying one later has the dictionary analysed again, which must not happen during a load.
class DDInit {
public:
    using Block = std::function<void(DD&)>;

    explicit DDInit(Block block);
    DDInit(const DDInit&) = delete;
    DDInit& operator=(const DDInit&) = delete;
    ~DDInit();

    static std::list<Block>& s_initCallbacks();

private:
    std::list<Block>::iterator m_block;
};
