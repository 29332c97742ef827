// Stores single objects into a byte stream, and loads them from it, with fixed settings. No header is
// written; with the system's class maps no class definition is either, so only this very program can read the
// bytes.
//
//     StdSerializer(out, nullptr, nullptr).storePrimitive(&wall);
//     GenericOwner copy = StdSerializer(in, nullptr, nullptr).load(Wall::s_GetARunTimeClass(), /*exact=*/true);
#pragma once

#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Core/Life/AObject.h"

// Stored in the place of an object that does not exist.
class SerializedDummy : public AObject {
public:
    BEDROCK_PERSISTENT(SerializedDummy, AObject)
};

class StdSerializer {
public:
    // Null class maps stand for the system's, a null header for the system header. `stream` is not owned.
    StdSerializer(MyArchive& stream, std::shared_ptr<ArchiveClassMaps> classMaps,
                  std::shared_ptr<AArchiveHeader> header);

    MyArchive& getArchive() { return *m_stream; }
    const MyArchive& getArchiveConst() const { return *m_stream; }
    std::shared_ptr<ArchiveClassMaps> getClassMaps() const { return m_classMaps; }
    std::shared_ptr<AArchiveHeader> getHeader() const { return m_header; }
    AArchive::LoadModelOptions& loadModelOptions() { return m_loadOptions; }
    const AArchive::LoadModelOptions& loadModelOptions() const { return m_loadOptions; }
    AArchive::StoreModelOptions& storeModelOptions() { return m_storeOptions; }
    const AArchive::StoreModelOptions& storeModelOptions() const { return m_storeOptions; }

    // Loads one object and checks its class as verifyClass does. Returns an empty owner for a
    // SerializedDummy. `externals`, if given, replace those of the load options. A wrong checksum only warns.
    GenericOwner load(const ARuntimeClass* expected, bool exact, const Arr<const void*>* externals = nullptr);
    void storePrimitive(const AObject* object);
    // Not supported: a fatal diagnostic.
    void seekTo(UInt64 position);

private:
    MyArchive* m_stream;
    std::shared_ptr<ArchiveClassMaps> m_classMaps;
    std::shared_ptr<AArchiveHeader> m_header;
    AArchive::LoadModelOptions m_loadOptions;
    AArchive::StoreModelOptions m_storeOptions;
};

// Throws Archive::CorruptData, naming the file of `archive` if that is given, unless `owner` holds an object
// of class `expected` or, without `exact`, of a class derived from it.
void verifyClass(bool exact, const GenericOwner& owner, const ARuntimeClass* expected,
                 const AArchive* archive);
