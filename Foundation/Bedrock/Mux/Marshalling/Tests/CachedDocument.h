// A document whose caching is engaged, and an element to keep in it.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Mux/Compact/SerializableCompactMemoryPointer.h"
#include "Bedrock/Mux/Compact/Tests/CompactStore.h"
#include "Bedrock/Mux/Marshalling/MarshallingBedrock.h"
#include "Bedrock/Mux/Marshalling/SerializationRoster.h"
#include "Bedrock/Mux/Objects/Tests/Home.h"

class Beam : public AObject {
public:
    // The fields are entered for storage in SerializationBedrockTest.cpp, so a new field needs an
    // entry there as well.
    BEDROCK_PERSISTENT(Beam, AObject)

    Arr<int> m_loads;
    // Not owned, so storing a beam throws Archive::BadReference unless this is null or points to a
    // selected external object.
    Beam* m_support = nullptr;
    SerializableCompactMemoryPointer m_details;
    int m_number = 0;
};

struct CachedDocumentTest : CompactStoreTest, Home<Mux::SerializationRoster> {
    CachedDocumentTest() { serializer.selectCoPart(document->coPart()); }

    // Also succeeds if caching is engaged already; `paths` is then ignored.
    static Err engageCaching(Mux::Instance* instance, const Arr<AString>* paths = nullptr) {
        CachingAccess access;
        return access.engageCaching(instance->coPart().getRoster(access), paths);
    }
    static Mux::Instance* makeCachedDocument() {
        Mux::Instance* const made = makeDocument();
        engageCaching(made);
        return made;
    }
    // Leaves the locator of `model` selected, and tests go on to use it through
    // serializer.locator().
    static CompactMemoryGenericPointer storeIn(Mux::SerializationBedrock& through, BYTE model,
                                               const Beam& beam) {
        through.selectLocatorByAccumulatorIndex(model);
        return through.storeObjectIntoCompactDataSpace(&beam, *through.locator());
    }
    // `loadCount` only serves to make the block longer: 2500 loads are 2500 integers more.
    CompactMemoryGenericPointer storeBeam(BYTE model, int number, int loadCount = 0) {
        Beam beam;
        beam.m_number = number;
        beam.m_loads.resize(loadCount);
        return storeIn(serializer, model, beam);
    }
    int numberAt(const CompactMemoryGenericPointer& pointer) {
        return serializer.expand<Beam>(pointer)->m_number;
    }

    ReportRecorder reports;
    // Initialized before the constructor's body runs, because that selects the document's co-part.
    Mux::Instance* const document = makeCachedDocument();
    Mux::MarshallingBedrock serializer;
};
