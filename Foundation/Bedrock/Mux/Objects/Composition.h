// What co-parts share: it holds their roster, and lives for as long as one of them uses it.
#pragma once

#include "Bedrock/Mux/Objects/Pickler.h"

namespace Mux {

class Composition : public Pickler {
public:
    Err makeRoster(ChannelAccess& access);
    // It is its own root, and that of the co-parts that use it.
    Err refreshCachedLinks(ChannelAccess& access) override { return refreshRootLink(access, this); }
    Err refreshRootLink(ChannelAccess& access, const Composition* root) override;
};

} // namespace Mux
