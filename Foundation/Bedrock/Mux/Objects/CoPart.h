// One user of a composition. It is held by an instance, or by the data plex on behalf of a RuntimeCoPart.
#pragma once

#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Mux/Objects/Pickler.h"

namespace Mux {

class Instance;

class CoPart : public Pickler, public ReferenceableClass {
public:
    // Uses `resource`, or for null a new composition with a new roster.
    Err onMuxAttach(ChannelAccess& access, Composition* resource);

    // Each returns null if there is none.
    Instance* getParentInstance(ChannelAccess& access) const;
    Composition* getResourceComposition(ChannelAccess& access) const;
    Instance* getRootInstance(ChannelAccess& access) const; // whose own co-part uses the same composition
};

} // namespace Mux
