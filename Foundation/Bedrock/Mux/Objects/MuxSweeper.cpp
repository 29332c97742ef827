#include "Bedrock/Mux/Objects/MuxSweeper.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"

#include <algorithm>

namespace Mux {
namespace {

bool hasLostParent(const MuxOwner& owner) {
    int owningLinks = 0, liveParents = 0;
    for (const MuxLink& link : owner.links()) {
        if (link.kind != LinkKind::Owning) continue;
        ++owningLinks;
        if (link.target && link.target->isOccupied()) ++liveParents;
    }
    require(liveParents <= 1);
    return owningLinks > 0 && liveParents == 0;
}

bool isUnusedResource(const MuxOwner& owner) {
    bool isResource = false;
    for (const MuxList& list : owner.lists()) {
        if (list.kind != LinkKind::Reference) continue;
        if (!list.children().empty()) return false;
        isResource = true;
    }
    return isResource;
}

void registerWithTargets(MuxOwner& owner) {
    for (const MuxLink& link : owner.links())
        if (link.kind != LinkKind::Cached && link.target && link.target->isOccupied())
            link.target->registerChild(owner, link.seed);
}

} // namespace

void MuxSweeper::sweep(Reconciliation& reconciliation) {
    ChannelAccess access;
    Channel* const channel = access.homeChannel();
    if (!channel || !channel->selfOwner()) return;
    MuxSweeper sweeper(access, *channel);
    // Destructors of erased objects may abandon further ones.
    while (std::exchange(reconciliation.m_isDirty, false)) {
        sweeper.takeNotedOwners(reconciliation);
        sweeper.mark();
        sweeper.erase();
    }
    sweeper.refresh();
    sweeper.takeNotedOwners(reconciliation); // what the refresh made waits for the next sweep
    if (FYI::isVerboseFyi()) sweeper.dumpCounts();
}

void MuxSweeper::takeNotedOwners(Reconciliation& reconciliation) {
    for (MuxOwner* const owner : reconciliation.m_noted) m_channel.m_unlisted.push_back(owner);
    reconciliation.m_noted.clear();
}

void MuxSweeper::collectOwners() {
    m_owners.clear();
    ++m_channel.m_walkCount;
    collectBelow(m_channel.requiredOwner());
    for (MuxOwner* const owner : m_channel.m_unlisted) collectBelow(*owner);
}

void MuxSweeper::collectBelow(MuxOwner& owner) {
    if (!owner.markVisited(m_channel.m_walkCount)) return;
    m_owners.push_back(&owner);
    for (const MuxList& list : owner.lists())
        if (list.kind == LinkKind::Owning)
            for (MuxOwner* const child : list.children()) collectBelow(*child);
}

void MuxSweeper::mark() {
    // Only after one pass do the lists show who uses a resource.
    runMarkingPass(/*mayDoomResources=*/false);
    while (runMarkingPass(/*mayDoomResources=*/true)) {}
}

// Returns whether it doomed an owner.
bool MuxSweeper::runMarkingPass(bool mayDoomResources) {
    collectOwners();
    bool hasDoomed = false;
    std::vector<MuxOwner*> unlisted;
    try {
        for (MuxOwner* const owner : m_owners) owner->beginListPass();
        for (MuxOwner* const owner : m_owners) {
            if (owner->typeId() == TypeId::Channel) continue;
            if (owner->isOccupied() &&
                (hasLostParent(*owner) || (mayDoomResources && isUnusedResource(*owner)))) {
                owner->setOccupied(false);
                hasDoomed = true;
            }
            if (owner->isOccupied())
                registerWithTargets(*owner);
            else
                unlisted.push_back(owner);
        }
    } catch (...) {
        for (MuxOwner* const owner : m_owners) owner->cancelListPass();
        throw;
    }
    for (MuxOwner* const owner : m_owners) owner->endListPass();
    m_channel.m_unlisted = std::move(unlisted);
    return hasDoomed;
}

// After marking, the unlisted owners are exactly the doomed ones.
void MuxSweeper::erase() {
    if (m_channel.m_unlisted.empty()) return;
    // The doomed too: a destructor must not follow a link to an owner that went before it.
    for (MuxOwner* const owner : m_owners) owner->clearLinksToUnoccupied();
    m_access.eraseOwners(std::exchange(m_channel.m_unlisted, {}));
}

void MuxSweeper::refresh() {
    collectOwners();
    for (MuxOwner* const owner : m_owners) {
        require(owner->isOccupied());
        owner->object()->refreshCachedLinks(m_access);
    }
}

void MuxSweeper::dumpCounts() const {
    AString text = "/sweepDumpCounts";
    for (const MuxSeeder* const seeder : allSeeders())
        if (const auto count = std::ranges::count(m_owners, seeder, &MuxOwner::seeder))
            text += formatText("/%s=%d", seeder->name(), int(count));
    FYI::fyiComment(text);
}

} // namespace Mux
