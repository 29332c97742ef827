// The base of compositions and co-parts: what reaches a roster through a root composition.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"

namespace Mux {

class Composition;
class Roster;

class Pickler : public MuxObject {
public:
    // Caches `root`, which must not be null, as the root composition.
    virtual Err refreshRootLink(ChannelAccess& access, const Composition* root);

    // Both are null until the first sweep.
    Composition* getRootComposition(ChannelAccess& access) const;
    Roster* getRoster(ChannelAccess& access) const;

protected:
    Pickler() = default;
};

} // namespace Mux
