// What the process knows of one type of multiplexed object: the links and lists of its owners, and who makes
// the objects of each sub-type. Seeders are set up before threads use them, and then only read.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Mux/Objects/Instantiator.h"
#include "Bedrock/Mux/Objects/MuxObject.h"

#include <array>
#include <vector>

namespace Mux {

class MuxSeeder {
public:
    struct Layout {
        Arr<LinkTemplate> links;
        Arr<LinkTemplate> lists;
        MuxListSeed slottedListSeed = MuxListSeed::None;
        bool isSessionWide = false; // its owners are kept by the manager, not by their channel
    };

    virtual ~MuxSeeder() = default;
    // Destroys the owner's object now, through its instantiator if that still exists. The next sweep erases
    // the owner.
    virtual void dispose(MuxOwner& owner) const = 0;

    TypeId typeId() const { return m_typeId; }
    const AString& name() const { return m_name; }
    UINT subTypeCount() const { return m_subTypeCount; }
    bool isSessionWide() const { return m_layout.isSessionWide; }
    MuxListSeed slottedListSeed() const { return m_layout.slottedListSeed; }
    const Arr<LinkTemplate>& linkTemplate() const { return m_layout.links; }
    const Arr<LinkTemplate>& listTemplate() const { return m_layout.lists; }
    void setLayout(Layout layout) { m_layout = std::move(layout); }

protected:
    MuxSeeder(TypeId typeId, const AString& name, UINT subTypeCount)
        : m_typeId(typeId), m_name(name), m_subTypeCount(subTypeCount) {}
    // An index beyond the count is a fatal diagnostic.
    BYTE checkedIndexOf(SubType subType) const;

private:
    TypeId m_typeId;
    AString m_name;
    UINT m_subTypeCount;
    Layout m_layout;
};

// Exists for the eight concrete types of TypeGraph.h.
template <class T> class MuxTypeSeeder : public MuxSeeder {
public:
    static MuxTypeSeeder& instance();

    void setInstantiator(SubType subType, _Instantiator<T>& instantiator);
    // An instantiator that is missing or has been destroyed is a fatal diagnostic.
    Owner<T> instantiate(SubType subType) const;
    void dispose(MuxOwner& owner) const override;

protected:
    MuxTypeSeeder(TypeId typeId, const AString& name, UINT subTypeCount)
        : MuxSeeder(typeId, name, subTypeCount), m_instantiators(subTypeCount) {}

private:
    std::vector<WeakPointer<_Instantiator<T>>> m_instantiators;
};

std::array<MuxSeeder*, 8> allSeeders(); // by type id

// The application calls it for its co-parts, instances, rosters and storage plexes. It replaces an earlier
// instantiator, and does not take ownership.
template <class T> void registerInstantiator(SubType subType, _Instantiator<T>& instantiator) {
    MuxTypeSeeder<T>::instance().setInstantiator(subType, instantiator);
}

} // namespace Mux
