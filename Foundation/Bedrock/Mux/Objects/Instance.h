// What the application creates in a channel, such as a document. See ChannelAccess::createInstance.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"
#include "Bedrock/Mux/Objects/RuntimeCoPart.h"

namespace Mux {

class Instance : public MuxObject {
public:
    RuntimeCoPart& coPart() { return m_coPart; }
    const RuntimeCoPart& coPart() const { return m_coPart; }

    Err onMuxAttach(ChannelAccess& access); // makes its own co-part
    // It is the root instance of its composition.
    Err refreshCachedLinks(ChannelAccess& access) override;

    // Before the first sweep both are a fatal diagnostic.
    CoPart* getChildCoPart(ChannelAccess& access) const;
    Composition* getAssociatedComposition(ChannelAccess& access) const;

private:
    RuntimeCoPart m_coPart{SubType::InstanceCoPart};
};

} // namespace Mux
