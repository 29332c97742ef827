/*
 * Collects class upgrades from registered blocks and hands them to the class tables. Making a
 * DDInit puts its block in a shared list; runInitCallbacks later calls each block with a DD, whose
 * add functions check the GUIDs and file the upgrades under their class. applyClassUpgrades has to
 * come after that, since it passes on what the blocks have gathered.
 */
#include "Bedrock/Archive/Analysis/DD.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/ExitWatch.h"

namespace {

struct InitCallbacks {
    std::list<DDInit::Block> blocks;
};

} // namespace

void DD::addNullUpgrade(FriendOf<IndependentDocumentUpgradeRegistry>, const ARuntimeClass* cls,
                        const GUIDvalue& guid) {
    checkIncomingGuid(guid, /*nullAllowed=*/true);
    addUpgradeImpl(cls, guid, nullptr);
}

void DD::addObsoleteUpgrade(const AString& guidText) {
    const GUIDvalue guid(guidText);
    checkIncomingGuid(guid, /*nullAllowed=*/false);
    m_obsoleteGuids.insert(guid);
}

void DD::checkIncomingGuid(const GUIDvalue& guid, bool nullAllowed) const {
    const auto refuse = [](const AString& message) {
        throw InternalException(
            FunctionId("DD", __LINE__,
                       "void __cdecl DD::checkIncomingGuid(const class GUIDvalue &,bool) const"),
            message);
    };
    if (guid.isNull() && !nullAllowed) refuse(AString().format("Invalid GUID: %s", guid.asAString()));
    // Obsolete GUIDs count as used too. A new upgrade under the GUID of a removed one would be
    // skipped for files that already list it.
    if (m_registeredGuids.contains(guid) || m_obsoleteGuids.contains(guid))
        refuse(AString().format("GUID used twice: %s", guid.asAString()));
}

void DD::addUpgradeImpl(const ARuntimeClass* cls, const GUIDvalue& guid, UpgradeFunctor callback) {
    // This only warns; the upgrade is still registered below.
    if (m_classesOfEarlierBlocks.contains(cls)) {
        dbgWarn(AString().format("The class %s has upgrades in two or more DDInit blocks. This is illegal "
                                 "because the order of the DDInit blocks is not well-defined.",
                                 cls->getName()));
    }
    m_classesOfThisBlock.insert(cls);
    // The vector keeps the order of the calls, hence the rule that a block names its oldest
    // upgrade first. An empty callback marks an entry that has a GUID but no code.
    m_classUpgrades[cls].push_back({guid, cls, nullptr, std::move(callback)});
    m_registeredGuids.insert(guid);
}

void DD::runInitCallbacks() {
    for (const DDInit::Block& block : DDInit::s_initCallbacks()) {
        block(*this);
        // Classes move over only once their block has ended, so several upgrades of one class
        // within a block raise no warning.
        m_classesOfEarlierBlocks.merge(m_classesOfThisBlock);
        m_classesOfThisBlock.clear();
    }
}

void DD::applyClassUpgrades(std::set<GUIDvalue>& obsoleteGuids) {
    // Upgrades of a class without a table are dropped here.
    for (const auto& [cls, upgrades] : m_classUpgrades)
        if (const ADDTable* const table = cls->getDDTable()) table->setClassUpgrades(upgrades);
    obsoleteGuids.swap(m_obsoleteGuids);
}

DDInit::DDInit(Block block)
    : m_block(s_initCallbacks().insert(s_initCallbacks().end(), [this, block = std::move(block)](DD& dd) {
          const platform::ExitWatch watch(this); // by now the object has been made
          block(dd);
      })) {
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
}

// Threads that go on saving when the process ends need the upgrades: without them a file would not list those
// that its data reflects, and the next load would run them again.
DDInit::~DDInit() {
    if (platform::isKeptAtExit(this)) return;
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    // The iterator is still good, because a std::list keeps it valid while other blocks come and
    // go.
    if (auto* const callbacks = SharedInstance<InitCallbacks>::singletonIfExists())
        callbacks->value.blocks.erase(m_block);
}

std::list<DDInit::Block>& DDInit::s_initCallbacks() { return sharedInstance<InitCallbacks>().blocks; }
