/*
 * Stores objects as blocks of a compact data space and expands them again, with class maps and a
 * header that are shared instead of being written into every block. selectCoPart supplies the
 * roster, data space, class maps and header; selectLocator or a pointer decides which model is
 * used. Storing goes through a memory file into a locator, and expanding reads a block through an
 * archive that is cached in the locator. Storing uses the serializer's own class maps and
 * expanding the roster's, so both must fit together. Locators belong to threads, so currentLocator
 * checks the selected one before each use.
 */
#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Bedrock/Mux/Marshalling/SerializationRoster.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/RuntimeCoPart.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

namespace Mux {
namespace {

constexpr int BufferSize = 4096;

// Returns a pointer to the same object with a reference count of its own. An archive copies its class maps
// and its header several times for each element; on one shared count, threads would queue for its cache line.
template <class T> std::shared_ptr<T> withOwnCount(const std::shared_ptr<T>& shared) {
    if (!shared) return nullptr;
    // The new count owns a small shared_ptr that holds the original, while the result points at
    // the object itself. Copies touch only the new count, and comparisons with other pointers to
    // the object still succeed, because shared_ptr compares addresses.
    return {std::make_shared<std::shared_ptr<T>>(shared), shared.get()};
}

[[noreturn]] void throwWrongLength(const CompactMemoryBlock& block) {
    Archive::throwException(
        Archive::CorruptData,
        formatText("A block of %u bytes does not hold exactly one element.", block.size()), AString());
}

} // namespace

const std::shared_ptr<ArchiveClassMaps>&
SerializationBedrock::orSystem(const std::shared_ptr<ArchiveClassMaps>& classMaps) const {
    // The result refers either to the argument or to the cached member, so the argument must
    // outlive its use. The cache is filled although the method is const, so threads should each
    // use their own serializer.
    if (classMaps && !classMaps->isOutdated()) return classMaps;
    if (!m_systemClassMaps || m_systemClassMaps->isOutdated())
        m_systemClassMaps = withOwnCount(dictionaryAnalysis().systemClassMaps());
    return m_systemClassMaps;
}

const std::shared_ptr<AArchiveHeader>&
SerializationBedrock::orSystem(const std::shared_ptr<AArchiveHeader>& header) const {
    if (header) return header;
    // Fetched once and then kept; unlike the class maps, the header is not checked for being
    // outdated.
    if (!m_systemHeader) m_systemHeader = withOwnCount(AArchiveHeader::GetSysHdrInfo());
    return m_systemHeader;
}

void SerializationBedrock::selectCoPart(RuntimeCoPart& coPart) {
    ChannelAccess access;
    m_roster = dynamic_cast<SerializationRoster*>(coPart.getRoster(access));
    if (!m_roster) return;
    m_dataSpace = m_roster->compactDataSpace(access);
    m_classMaps = withOwnCount(m_roster->classMaps());
    m_header = withOwnCount(m_roster->header());
    // Makes orSystem fetch the system class maps anew when they are next needed.
    m_systemClassMaps.reset();
}

void SerializationBedrock::selectLocator(CompactMemoryLocator* locator) {
    m_locator = locator;
    // currentLocator compares this with the running thread, so that a copy of the serializer used
    // on another thread gets a locator of that thread.
    m_locatorThread = std::this_thread::get_id();
    // A locator without a model leaves no index, and currentLocator then returns the locator as it
    // is.
    m_accumulatorIndex.reset();
    if (locator && locator->model()) m_accumulatorIndex = locator->model()->accumulatorIndex();
}

void SerializationBedrock::selectLocatorByAccumulatorIndex(BYTE index) {
    selectLocator(&referenceLocator(index));
}

void SerializationBedrock::selectExternalPointer(const void* object) {
    // Tags start at 1 and give the position in m_externals plus one. Selecting A, B and A again
    // yields tags 1 and 2 and the list A, B: insert refuses the repeated key, so nothing is
    // appended. Storing uses both containers and expanding only the list, so the same objects must
    // be selected in the same order on both sides.
    if (object && m_externalTags.insert(object, m_externals.size() + 1).second) m_externals.push_back(object);
}

void SerializationBedrock::selectExternalPointers(const Arr<const void*>* objects) {
    if (!objects) return;
    for (const void* const object : *objects) selectExternalPointer(object);
}

void SerializationBedrock::setRosterClassMapsAndHeader(std::shared_ptr<ArchiveClassMaps> classMaps,
                                                       std::shared_ptr<AArchiveHeader> header) {
    // Changes the roster only. This serializer keeps its own m_classMaps and m_header, which
    // freshenRosterClassMapsAndHeader therefore updates itself.
    SerializationRoster& roster = required(m_roster);
    roster.m_classMaps = std::move(classMaps);
    roster.m_header = std::move(header);
    if (m_dataSpace) m_dataSpace->invalidateArchive();
}

void SerializationBedrock::freshenRosterClassMapsAndHeader() {
    const auto classMaps = std::make_shared<ArchiveClassMaps>();
    classMaps->generateAllClasses();
    setRosterClassMapsAndHeader(classMaps, AArchiveHeader::GetSysHdrInfo());
    m_classMaps = m_roster->classMaps();
    m_header = m_roster->header();
}

CompactMemory::Balancer SerializationBedrock::getBalancer() const {
    // Without a data space, or with the debug mode off, the caller gets a default Balancer.
    if (m_dataSpace && DebugModes::UseBalancerWhenCacheMarshalling.isSet()) return m_dataSpace->getBalancer();
    return {};
}

CompactMemoryLocator& SerializationBedrock::referenceLocator(BYTE index) const {
    return manageCompactMemory().getLocator(required(m_dataSpace), index);
}

CompactMemoryLocator&
SerializationBedrock::referenceLocator(const CompactMemoryGenericPointer& pointer) const {
    return referenceLocator(pointer.accumulatorIndex());
}

CompactMemoryLocator& SerializationBedrock::currentLocator() {
    if (!m_accumulatorIndex || !isCachingEngaged()) return required(m_locator);
    // The locator is kept only if it was selected on this thread and its model is still the data
    // space's model for the selected index. Otherwise the index is enough to find a suitable one.
    const bool isUsable = m_locator && m_locatorThread == std::this_thread::get_id() &&
                          m_dataSpace->hasModel(*m_accumulatorIndex, m_locator->model().get());
    if (!isUsable) selectLocatorByAccumulatorIndex(*m_accumulatorIndex);
    return *m_locator;
}

CompactMemoryLocator& SerializationBedrock::demandLocator(const CompactMemoryGenericPointer& pointer) {
    // Changes the selection for later calls too: after a pointer with accumulator index 2, methods
    // that take a bare file offset refer to model 2. currentLocator replaces the old locator if
    // its model does not match.
    m_accumulatorIndex = pointer.accumulatorIndex();
    return currentLocator();
}

void SerializationBedrock::storeIntoArchive(MyArchive& stream, const void* object,
                                            const ARuntimeClass* cls) const {
    AArchive(orSystem(m_classMaps), &stream, orSystem(m_header))
        .StoreModel(object, cls, {.m_excludedObjects = &m_externals, .m_excludedTags = &m_externalTags});
}

void SerializationBedrock::storeIntoFile(CFile* file, const void* object, const ARuntimeClass* cls) const {
    MyArchive stream(file, MyArchive::store | MyArchive::bNoFlushOnDelete, BufferSize);
    storeIntoArchive(stream, object, cls);
    // Closing writes out what is still buffered. Because of bNoFlushOnDelete the destructor does
    // not do so, and a store that throws writes nothing more while it unwinds.
    stream.Close();
}

void SerializationBedrock::storeObjectIntoFile(CFile* file, const AObject* object) const {
    storeIntoFile(file, object, required(object).getRuntimeClass_());
}

// Blocks are expanded in any order, so none may rely on class definitions that another brings along.
void SerializationBedrock::requireExpandable() const {
    // Both sets are checked, because storeIntoArchive writes with m_classMaps while createAArchive
    // reads with those of the roster.
    const bool isExpandable =
        orSystem(m_classMaps)->isGenerated() && (!m_roster || orSystem(m_roster->classMaps())->isGenerated());
    if (isExpandable) return;
    Archive::throwException(Archive::SoftwareProblem,
                            "Elements cannot be stored with the class maps of a file. Call "
                            "freshenRosterClassMapsAndHeader first.",
                            AString());
}

CompactMemoryGenericPointer SerializationBedrock::storeIntoCompactDataSpace(const void* object,
                                                                            CompactMemoryLocator& locator,
                                                                            const ARuntimeClass* cls) const {
    requireExpandable();
    // Held across the store, so that the model stays alive and can be compared even if the locator
    // is reset meanwhile.
    const std::shared_ptr<CompactMemoryModel> model = locator.model();
    const MemFileHandle handle;
    // The object is written to memory first. If that throws, nothing has been stored in the data
    // space yet.
    storeIntoFile(handle.getFile(), object, cls);
    // Code of the object may have run a task, which resets the thread's locators.
    CompactMemoryLocator& attached =
        locator.model() == model ? locator : manageCompactMemory().getLocator(model);
    return attached.storeFile(*handle.getFile()).pointer;
}

CompactMemoryGenericPointer
SerializationBedrock::storeObjectIntoCompactDataSpace(const AObject* object,
                                                      CompactMemoryLocator& locator) const {
    return storeIntoCompactDataSpace(object, locator, required(object).getRuntimeClass_());
}

Owner<AArchive> SerializationBedrock::createAArchive(MyArchive* stream) const {
    // Takes the roster's class maps and header, not this serializer's, and fails without a roster.
    const SerializationRoster& roster = required(m_roster);
    return makeOwner<AArchive>(withOwnCount(orSystem(roster.classMaps())), stream,
                               withOwnCount(orSystem(roster.header())));
}

GenericOwner SerializationBedrock::expandFromFile(const ARuntimeClass* cls, bool exact, MyArchive& stream,
                                                  AArchive& archive) const {
    return StdSerializer(stream, archive.getClassMaps(), archive.getHeader()).load(cls, exact, &m_externals);
}

GenericOwner SerializationBedrock::expandFromMemFile(const ARuntimeClass* cls, bool exact,
                                                     MemFileHandle& handle) const {
    MyArchive stream(handle.getFile(), MyArchive::load, BufferSize);
    // The archive has no stream of its own here; it only supplies the class maps and the header,
    // and the bytes come from `stream`.
    return expandFromFile(cls, exact, stream, *createAArchive(nullptr));
}

UnmarshalledBlock SerializationBedrock::expandGeneric(const ARuntimeClass* cls,
                                                      const CompactMemoryGenericPointer& pointer) {
    require(isCachingEngaged());
    // Leaves the pointer's accumulator selected.
    CompactMemoryLocator& locator = demandLocator(pointer);
    const CompactMemoryBlock block = locator.getBlock(pointer);
    return {expandBlock(cls, block, locator), block.size()};
}

// Rosters that share a data space share its locators, but not their class maps.
std::shared_ptr<AArchive> SerializationBedrock::expansionArchiveOf(CompactMemoryLocator& locator) const {
    const SerializationRoster& roster = required(m_roster);
    std::shared_ptr<AArchive> archive = locator.expansionArchive();
    // Compares addresses, which works although createAArchive gave the archive's pointers their
    // own counts. If the roster has replaced its class maps or header, the cached archive no
    // longer matches and a new one takes its place.
    if (archive && archive->getClassMaps() == orSystem(roster.classMaps()) &&
        archive->getHeader() == orSystem(roster.header()))
        return archive;
    archive.reset(createAArchive(nullptr).relinquish());
    locator.setExpansionArchive(archive);
    // The caller shares ownership, so the archive survives if an expansion nested in its load puts
    // another into the locator.
    return archive;
}

void* SerializationBedrock::expandBlock(const ARuntimeClass* cls, const CompactMemoryBlock& block,
                                        CompactMemoryLocator& locator) const {
    // No checksum covers a block's length. One that is too short fails in the load.
    if (block.size() == 0) throwWrongLength(block);
    MemFile file(block.buffer(), block.size());
    MyArchive stream(&file, MyArchive::load, BufferSize);
    GenericOwner object = expandFromFile(cls, /*exact=*/false, stream, *expansionArchiveOf(locator));
    // A byte left over means that the block is longer than its element. The loaded object is still
    // owned by `object` and is destroyed as the exception passes.
    if (stream.canDeliver(1)) throwWrongLength(block);
    // Ownership goes to the caller as a raw pointer.
    return object.relinquish();
}

void SerializationBedrock::freeCompactGenericPointer(CompactMemoryGenericPointer* pointer) {
    // Does nothing for a missing or null pointer, or when caching is not engaged.
    if (pointer && !pointer->isNull() && isCachingEngaged()) _doFree(pointer);
}

void SerializationBedrock::_doFree(CompactMemoryGenericPointer* pointer) {
    // Uses referenceLocator rather than demandLocator, so freeing a block does not change the
    // selected accumulator.
    referenceLocator(*pointer).freeBlock(*pointer);
}

bool SerializationBedrock::canAccomodateBlock(const CompactMemoryGenericPointer& pointer) {
    return demandLocator(pointer).canAccomodateBlock(pointer);
}

bool SerializationBedrock::canAccomodateBlock(const UInt64& fileOffset) {
    // An offset does not say which model it belongs to, so the answer is for the selected one.
    return currentLocator().canAccomodateBlock(fileOffset);
}

UINT SerializationBedrock::tempFilespaceUsage(const CompactMemoryGenericPointer& pointer) {
    return pointer.tempFilespaceUsage(demandLocator(pointer));
}

UINT SerializationBedrock::tempFilespaceUsage(const UInt64& fileOffset) {
    CompactMemoryLocator& locator = currentLocator();
    CompactMemoryGenericPointer pointer;
    // Completes the bare offset to a full pointer with the accumulator index of the current
    // locator's model, which is therefore required.
    pointer.setCompactAddress(required(locator.model().get()).accumulatorIndex(), fileOffset);
    return pointer.tempFilespaceUsage(locator);
}

void SerializationBedrock::visitDataSpacePaths(const std::function<void(const AString&)>& visit) const {
    if (m_dataSpace) m_dataSpace->visitDataSpacePaths(visit);
}

void SerializationBedrock::visitModels(
    const std::function<void(std::shared_ptr<CompactMemoryModel>)>& visit) const {
    // Without a data space nothing is visited, and no error is raised.
    if (m_dataSpace) m_dataSpace->visitModels(visit);
}

} // namespace Mux
