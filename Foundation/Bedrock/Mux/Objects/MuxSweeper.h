// The garbage collector of the main channel. It rebuilds all child lists from the links, erases the owners
// that were abandoned or have lost their parent or their last user, and lets the others refresh their cached
// links.
//
// A marking pass that throws erases nothing and leaves the lists as they were before it. The channel
// remembers the owners that no list holds, so the next sweep takes up the work.
#pragma once

#include <vector>

namespace Mux {

class Channel;
class ChannelAccess;
class MuxOwner;
class Reconciliation;

class MuxSweeper {
public:
    static void sweep(Reconciliation& reconciliation);

private:
    MuxSweeper(ChannelAccess& access, Channel& channel) : m_access(access), m_channel(channel) {}

    void takeNotedOwners(Reconciliation& reconciliation);
    void collectOwners();
    void collectBelow(MuxOwner& owner);
    void mark();
    bool runMarkingPass(bool mayDoomResources);
    void erase();
    void refresh();
    void dumpCounts() const;

    ChannelAccess& m_access;
    Channel& m_channel;
    std::vector<MuxOwner*> m_owners; // of the last walk, parents before their listed children
};

} // namespace Mux
