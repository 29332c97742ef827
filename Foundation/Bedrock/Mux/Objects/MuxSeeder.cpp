#include "Bedrock/Mux/Objects/MuxSeeder.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/DataSpace.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/Roster.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"

namespace Mux {
namespace {

struct TypeFacts {
    TypeId id;
    const char* name;
    UINT subTypeCount;
};

template <class T> constexpr TypeFacts factsOf = {};
template <> constexpr TypeFacts factsOf<Channel> = {TypeId::Channel, "Channel", 1};
template <> constexpr TypeFacts factsOf<Composition> = {TypeId::Composition, "Composition", 1};
template <> constexpr TypeFacts factsOf<CoPart> = {TypeId::CoPart, "CoPart", 7};
template <> constexpr TypeFacts factsOf<DataPlex> = {TypeId::DataPlex, "DataPlex", 1};
template <> constexpr TypeFacts factsOf<DataSpace> = {TypeId::DataSpace, "DataSpace", 1};
template <> constexpr TypeFacts factsOf<Instance> = {TypeId::Instance, "Instance", 2};
template <> constexpr TypeFacts factsOf<Roster> = {TypeId::Roster, "Roster", 1};
template <> constexpr TypeFacts factsOf<StoragePlex> = {TypeId::StoragePlex, "StoragePlex", 1};

template <class T> class StaticSeeder final : public MuxTypeSeeder<T> {
public:
    StaticSeeder() : MuxTypeSeeder<T>(factsOf<T>.id, factsOf<T>.name, factsOf<T>.subTypeCount) {}
};

} // namespace

BYTE MuxSeeder::checkedIndexOf(SubType subType) const {
    require(indexOf(subType) < m_subTypeCount);
    return indexOf(subType);
}

template <class T> MuxTypeSeeder<T>& MuxTypeSeeder<T>::instance() {
    return sharedInstance<StaticSeeder<T>>();
}

template <class T> void MuxTypeSeeder<T>::setInstantiator(SubType subType, _Instantiator<T>& instantiator) {
    m_instantiators[checkedIndexOf(subType)] = &instantiator;
}

template <class T> Owner<T> MuxTypeSeeder<T>::instantiate(SubType subType) const {
    Owner<T> object = required(m_instantiators[checkedIndexOf(subType)].get()).instantiate(subType);
    require(object != nullptr);
    return object;
}

template <class T> void MuxTypeSeeder<T>::dispose(MuxOwner& owner) const {
    require(owner.typeId() == typeId());
    _Instantiator<T>* const instantiator = m_instantiators[checkedIndexOf(owner.subType())].get();
    ChannelAccess access;
    access.scope().markDirty();
    Owner<MuxObject> held = owner.release();
    if (!instantiator || !dynamic_cast<T*>(held.get())) return;
    Owner<T> object(static_cast<T*>(held.relinquish()));
    object->onMuxDetach(access);
    instantiator->destroy(owner.subType(), object);
}

template class MuxTypeSeeder<Channel>;
template class MuxTypeSeeder<Composition>;
template class MuxTypeSeeder<CoPart>;
template class MuxTypeSeeder<DataPlex>;
template class MuxTypeSeeder<DataSpace>;
template class MuxTypeSeeder<Instance>;
template class MuxTypeSeeder<Roster>;
template class MuxTypeSeeder<StoragePlex>;

std::array<MuxSeeder*, 8> allSeeders() {
    return {&MuxTypeSeeder<Channel>::instance(),   &MuxTypeSeeder<Composition>::instance(),
            &MuxTypeSeeder<CoPart>::instance(),    &MuxTypeSeeder<DataPlex>::instance(),
            &MuxTypeSeeder<DataSpace>::instance(), &MuxTypeSeeder<Instance>::instance(),
            &MuxTypeSeeder<Roster>::instance(),    &MuxTypeSeeder<StoragePlex>::instance()};
}

} // namespace Mux
