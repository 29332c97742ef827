#include "Bedrock/Mux/Objects/RuntimeCoPart.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Platform/Base/IgnoreFailure.h"

namespace Mux {

RuntimeCoPart::RuntimeCoPart(RuntimeCoPart&& other) noexcept
    : m_subType(other.m_subType), m_state(other.m_state), m_coPart(std::exchange(other.m_coPart, {})) {}

RuntimeCoPart& RuntimeCoPart::operator=(RuntimeCoPart&& other) {
    require(m_subType == other.m_subType);
    m_state = other.m_state;
    m_coPart = std::exchange(other.m_coPart, {});
    return *this;
}

RuntimeCoPart::~RuntimeCoPart() {
    if (m_coPart) ignoreFailure([this] { relinquish(); });
}

void RuntimeCoPart::relinquish() {
    CoPart* const coPart = m_coPart.get();
    excludeFromRuntime();
    ChannelAccess::relinquishCoPart(coPart);
}

bool RuntimeCoPart::isIncluded() const {
    return m_state == State::Included && m_coPart && m_coPart->selfOwner();
}

Composition* RuntimeCoPart::getResourceComposition(ChannelAccess& access) const {
    return m_coPart ? m_coPart->getResourceComposition(access) : nullptr;
}

Roster* RuntimeCoPart::getRoster(ChannelAccess& access) const {
    return m_coPart ? m_coPart->getRoster(access) : nullptr;
}

void RuntimeCoPart::setResourceComposition(ChannelAccess& access, const RuntimeCoPart& source) {
    Composition& composition = required(source.getResourceComposition(access));
    if (isIncluded()) {
        access.populateLink(m_coPart->requiredOwner(), MuxLinkSeed::ResourceComposition,
                            composition.requiredOwner());
        return;
    }
    CoPart& coPart = access.makeObject<CoPart>(m_subType);
    coPart.onMuxAttach(access, &composition);
    access.populateLink(coPart.requiredOwner(), MuxLinkSeed::CoPartInDataPlex,
                        *access.homeDataPlexMuxOwner());
    coPart.refreshRootLink(access, &composition);
    includeInRuntime(&coPart);
}

void RuntimeCoPart::includeInRuntime(CoPart* coPart) {
    m_coPart = coPart;
    m_state = State::Included;
}

void RuntimeCoPart::excludeFromRuntime() {
    m_coPart = {};
    m_state = State::Excluded;
}

} // namespace Mux
