/*
 * Builds a new AArchive over the same stream, class maps and header for each load or store, so
 * what carries over between calls lies in those three and in the two sets of options. A load
 * passes its result through verifyClass before the caller gets it, unless it is the dummy.
 */
#include "Bedrock/Archive/Graph/StdSerializer.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

BEDROCK_DEFINE_PERSISTENT(SerializedDummy) {}

StdSerializer::StdSerializer(MyArchive& stream, std::shared_ptr<ArchiveClassMaps> classMaps,
                             std::shared_ptr<AArchiveHeader> header)
    : m_stream(&stream),
      m_classMaps(classMaps ? std::move(classMaps) : dictionaryAnalysis().systemClassMaps()),
      m_header(header ? std::move(header) : AArchiveHeader::GetSysHdrInfo()) {}

GenericOwner StdSerializer::load(const ARuntimeClass* expected, bool exact,
                                 const Arr<const void*>* externals) {
    AArchive archive(m_classMaps, m_stream, m_header);
    // A copy, so that the externals of one call do not stay in the settings for the next.
    AArchive::LoadModelOptions options = m_loadOptions;
    if (externals) options.m_externals = externals;
    bool hasBadChecksum = false;
    GenericOwner owner = archive.LoadModel(options, &hasBadChecksum);
    if (hasBadChecksum) dbgWarn("Bad Checksum in StdSerializer::loadExact");
    // Tested before verifyClass, which would reject the dummy where another class is expected.
    if (owner.getClass() == SerializedDummy::s_GetARunTimeClass()) return {};
    verifyClass(exact, owner, expected, &archive);
    return owner;
}

void StdSerializer::storePrimitive(const AObject* object) {
    AArchive(m_classMaps, m_stream, m_header).StoreModel(object, m_storeOptions);
}

void StdSerializer::seekTo(UInt64) { dbgAssertionFailed(); }

void verifyClass(bool exact, const GenericOwner& owner, const ARuntimeClass* expected,
                 const AArchive* archive) {
    const ARuntimeClass* const cls = owner.getClass();
    // A null class fails the inexact test before it is dereferenced; the exact test passes it only
    // if `expected` is null too.
    if (exact ? cls == expected : cls && cls->isDerivedFrom(expected)) return;
    Archive::throwException(Archive::CorruptData,
                            exact ? "verifyClass: unexpected runtime class"
                                  : "verifyClass: unexpected derived runtime class",
                            archive ? archive->getFileName() : AString());
}
