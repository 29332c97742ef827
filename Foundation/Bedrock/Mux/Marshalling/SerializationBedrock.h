// Moves persistent objects out of memory, into a file or a co-part's compact data space, and expands them
// again.
//
//     Mux::SerializationBedrock serializer;
//     serializer.selectCoPart(document.coPart());
//     serializer.selectExternalPointer(&storey); // walls point to it, but do not own it
//     serializer.selectLocatorByAccumulatorIndex(0);
//     CompactMemoryGenericPointer stored = serializer.storeObjectIntoCompactDataSpace(&wall, *serializer.locator());
//     Owner<Wall> copy = serializer.expand<Wall>(stored);
//
// Each thread needs a serializer of its own, which may be a copy, and the selected co-part must outlive its
// use. Failures of archives, files and the compact store are thrown by pointer. Using what has not been
// selected is a fatal diagnostic.
#pragma once

#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Mux/Compact/CompactDataSpace.h"
#include "Bedrock/Mux/Compact/CompactMemoryBlock.h"

#include <optional>
#include <thread>

class CFile;
class MemFileHandle;

namespace Mux {

class RuntimeCoPart;
class SerializationRoster;

class SerializationBedrock {
public:
    // --- Selection

    // Selects the co-part's roster with its data space, class maps and header. If it has no
    // SerializationRoster, the roster becomes null and the rest stays.
    void selectCoPart(RuntimeCoPart& coPart);
    void selectLocator(CompactMemoryLocator* locator);
    void selectLocatorByAccumulatorIndex(BYTE index);
    // Objects that stored ones may point to without owning them. Select the same, in the same order, to
    // expand. Null and repeated pointers are ignored.
    void selectExternalPointer(const void* object);
    void selectExternalPointers(const Arr<const void*>* objects);
    // Expansion uses them at once; storing only after the next selectCoPart. With the maps of a file, nothing
    // can be stored in the compact data space until freshenRosterClassMapsAndHeader replaces them: that
    // throws Archive::Exception*. No other thread may use the roster meanwhile, and maps that threads share
    // must hold all their classes (ArchiveClassMaps.h).
    void setRosterClassMapsAndHeader(std::shared_ptr<ArchiveClassMaps> classMaps,
                                     std::shared_ptr<AArchiveHeader> header);
    // Gives the roster and this serializer new maps of all running classes, and the system header. Blocks
    // that hold the bytes of a file cannot be expanded any more.
    void freshenRosterClassMapsAndHeader();

    SerializationRoster* roster() const { return m_roster; }
    CompactDataSpace* compactDataSpace() const { return m_dataSpace; }
    // Null if none is selected. Ask again rather than keeping it: see ManageCompactMemory.h.
    CompactMemoryLocator* locator() { return m_locator ? &currentLocator() : nullptr; }
    const Arr<const void*>& externalPointers() const { return m_externals; }
    bool isCachingEngaged() const { return m_dataSpace && m_dataSpace->isCachingEngaged(); }
    // The order 0 to 7, unless the debug mode UseBalancerWhenCacheMarshalling is set.
    CompactMemory::Balancer getBalancer() const;

    // --- Storing. A plain pointer to an object that is neither stored nor external throws
    // Archive::BadReference.

    void storeIntoArchive(MyArchive& stream, const void* object, const ARuntimeClass* cls) const;
    void storeIntoFile(CFile* file, const void* object, const ARuntimeClass* cls) const;
    void storeObjectIntoFile(CFile* file, const AObject* object) const;
    CompactMemoryGenericPointer storeIntoCompactDataSpace(const void* object, CompactMemoryLocator& locator,
                                                          const ARuntimeClass* cls) const;
    CompactMemoryGenericPointer storeObjectIntoCompactDataSpace(const AObject* object,
                                                                CompactMemoryLocator& locator) const;
    // With the roster's class maps and header. `stream` may be null.
    Owner<AArchive> createAArchive(MyArchive* stream) const;

    // --- Expanding. The class is checked as StdSerializer::load does; a SerializedDummy yields nothing.

    // Takes the class maps and the header from `archive`.
    GenericOwner expandFromFile(const ARuntimeClass* cls, bool exact, MyArchive& stream,
                                AArchive& archive) const;
    // Reads from the file's present position.
    GenericOwner expandFromMemFile(const ARuntimeClass* cls, bool exact, MemFileHandle& handle) const;
    // Selects the locator of the pointer's model. A block that is not exactly one object of class T, or of a
    // class derived from it, throws Archive::Exception*. `payloadSize` receives the length of the block.
    template <class T>
    Owner<T> expand(const CompactMemoryGenericPointer& pointer, UINT* payloadSize = nullptr) {
        const UnmarshalledBlock expanded = expandGeneric(T::s_GetARunTimeClass(), pointer);
        if (payloadSize) *payloadSize = expanded.size;
        return Owner<T>(static_cast<T*>(expanded.object));
    }

    // --- The compact store. Offsets are those of the selected locator's file.

    // Nulls the pointer. Does nothing for null, or unless caching is engaged.
    void freeCompactGenericPointer(CompactMemoryGenericPointer* pointer);
    bool canAccomodateBlock(const CompactMemoryGenericPointer& pointer);
    bool canAccomodateBlock(const UInt64& fileOffset);
    UINT tempFilespaceUsage(const CompactMemoryGenericPointer& pointer);
    UINT tempFilespaceUsage(const UInt64& fileOffset); // a multiple of 4
    // Both do nothing without a data space.
    void visitDataSpacePaths(const std::function<void(const AString&)>& visit) const;
    void visitModels(const std::function<void(std::shared_ptr<CompactMemoryModel>)>& visit) const;

protected:
    // The calling thread's, for a model of the selected data space.
    CompactMemoryLocator& referenceLocator(const CompactMemoryGenericPointer& pointer) const;
    CompactMemoryLocator& referenceLocator(BYTE index) const;
    // The selected one, or its successor if it was reset, given to another model, or selected on another
    // thread.
    CompactMemoryLocator& currentLocator();

private:
    CompactMemoryLocator& demandLocator(const CompactMemoryGenericPointer& pointer);
    UnmarshalledBlock expandGeneric(const ARuntimeClass* cls, const CompactMemoryGenericPointer& pointer);
    void* expandBlock(const ARuntimeClass* cls, const CompactMemoryBlock& block,
                      CompactMemoryLocator& locator) const;
    std::shared_ptr<AArchive> expansionArchiveOf(CompactMemoryLocator& locator) const;
    // These return their argument, or the system's for null and for outdated maps.
    const std::shared_ptr<ArchiveClassMaps>&
    orSystem(const std::shared_ptr<ArchiveClassMaps>& classMaps) const;
    const std::shared_ptr<AArchiveHeader>& orSystem(const std::shared_ptr<AArchiveHeader>& header) const;
    // Throws unless the roster's class maps can read what is stored now.
    void requireExpandable() const;
    void _doFree(CompactMemoryGenericPointer* pointer);

    SerializationRoster* m_roster = nullptr;
    CompactDataSpace* m_dataSpace = nullptr;
    Arr<const void*> m_externals;
    AddressMap<std::uint32_t> m_externalTags; // from 1, in their order
    CompactMemoryLocator* m_locator = nullptr;
    std::optional<BYTE> m_accumulatorIndex; // that m_locator was selected for
    std::thread::id m_locatorThread;
    std::shared_ptr<ArchiveClassMaps> m_classMaps;
    std::shared_ptr<AArchiveHeader> m_header;
    // Kept from first use, because asking for the system's maps takes a lock that all threads share.
    mutable std::shared_ptr<ArchiveClassMaps> m_systemClassMaps;
    mutable std::shared_ptr<AArchiveHeader> m_systemHeader;
};

} // namespace Mux
