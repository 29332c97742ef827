// Names the co-part through which an object takes part at run time, and gives that up when it is destroyed.
// It is moved, never shared. A co-part that a sweep has erased reads as none.
#pragma once

#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Mux/Objects/TypeGraph.h"

namespace Mux {

class ChannelAccess;
class Composition;
class CoPart;
class Roster;

class RuntimeCoPart {
public:
    enum class State : int { NeverIncluded = 0, Included = 1, Excluded = 2 };

    explicit RuntimeCoPart(SubType subType) : m_subType(subType) {}
    RuntimeCoPart(RuntimeCoPart&& other) noexcept;
    // The sub-types must be equal. The co-part held before is forgotten, not relinquished.
    RuntimeCoPart& operator=(RuntimeCoPart&& other);
    ~RuntimeCoPart();

    // Abandons the co-part. If that is a living instance's own, the next sweep is a fatal diagnostic: use
    // ChannelAccess::disengageInstance.
    void relinquish();

    State state() const { return m_state; }
    bool isIncluded() const;
    // Both return null without a co-part.
    Composition* getResourceComposition(ChannelAccess& access) const;
    Roster* getRoster(ChannelAccess& access) const;
    // Uses the composition of `source`, which must have one. Unless it is included, it gets a new co-part.
    void setResourceComposition(ChannelAccess& access, const RuntimeCoPart& source);

private:
    friend class ChannelAccess;

    void includeInRuntime(CoPart* coPart);
    void excludeFromRuntime();

    const SubType m_subType;
    State m_state = State::NeverIncluded;
    WeakPointer<CoPart> m_coPart;
};

} // namespace Mux
