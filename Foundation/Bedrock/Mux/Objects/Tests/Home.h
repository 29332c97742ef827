// The least that an application brings: four instantiators and a home channel. Objects count themselves.
#pragma once

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/Roster.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

inline int g_liveObjects = 0;

// The destructor overrides that of T, so the count also falls when an object is deleted through a
// pointer to its base.
template <class T> struct Counted : T {
    Counted() { ++g_liveObjects; }
    ~Counted() override { --g_liveObjects; }
};

template <UINT count> struct Slots : Mux::StoragePlex {
    Slots() : StoragePlex(count) {}
};

struct CachingAccess : Mux::ChannelAccess {
    using ChannelAccess::_shareRoster;
    using ChannelAccess::engageCaching;
    using ChannelAccess::isCachingEngaged;
};

constexpr Mux::SubType DocumentSubType = Mux::subTypeOf(Mux::TypeId::Instance, 1);

template <class RosterClass = Mux::Roster> struct Home {
    // The storage plex is made as Slots, without Counted, so it stays out of this number.
    static constexpr int ObjectsOfADocument = 3; // that are counted: instance, co-part and roster

    // The instantiators are registered before the home is made, because making it already builds a
    // storage plex from the one registered.
    Home() {
        Mux::ChannelAccess::configureChannelAccess();
        Mux::registerInstantiator(DocumentSubType, instances);
        Mux::registerInstantiator(Mux::SubType::InstanceCoPart, coParts);
        Mux::registerInstantiator(Mux::SubType::Roster, rosters);
        Mux::registerInstantiator(Mux::SubType::StoragePlex, storagePlexes);
        Mux::ChannelAccess::makeAHomeInCurrentThread();
    }

    // Uses no member: the document goes into whichever home is current. With the three slots
    // registered here, `slot` may be 0 to 2; a test that needs more registers a larger plex and
    // makes the home again.
    static Mux::Instance* makeDocument(UINT slot = 0) {
        Mux::Instance* document = nullptr;
        Mux::ChannelAccess().createInstance(DocumentSubType, slot, &document);
        Mux::ChannelAccess().engageInstance(document);
        return document;
    }

    Mux::Instantiator<Mux::Instance, Counted<Mux::Instance>> instances;
    Mux::Instantiator<Mux::CoPart, Counted<Mux::CoPart>> coParts;
    Mux::Instantiator<Mux::Roster, Counted<RosterClass>> rosters;
    Mux::Instantiator<Mux::StoragePlex, Slots<3>> storagePlexes;
};
