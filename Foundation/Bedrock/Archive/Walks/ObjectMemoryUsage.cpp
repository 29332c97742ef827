/*
 * Walks an object in memory with one of three visitors that take sizes from the classes and
 * containers they meet. Two of them add up or print the plain sizes; the third adds the overhead
 * too, by the same formula as the profile. None of them changes a container, so each pushContainer
 * returns false. The walks skip characters, because a string is measured as a whole when its
 * container is pushed.
 */
#include "Bedrock/Archive/Walks/ObjectMemoryUsage.h"

#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/ObjectMemoryUsageProfile.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

namespace {

class ObjectMemoryUsageCounter : public StructureVisitor {
public:
    explicit ObjectMemoryUsageCounter(ObjectMemoryUsage& usage) : m_usage(usage) {}

    bool beginHeapObject(const Address*, const ADDEntry*, const ARuntimeClass* cls) override {
        m_usage.bytes += UInt64(cls->getSize());
        return true;
    }
    bool pushContainer(const ADDEntry* entry, bool, void* const*, std::size_t count) override {
        m_usage.bytes += Archive::heapBytesOf(*entry, count);
        return false;
    }

private:
    // Belongs to the caller and is added to, not reset, so one ObjectMemoryUsage can collect
    // several objects.
    ObjectMemoryUsage& m_usage;
};

// The sum of all that an ObjectMemoryUsageProfile finds, without its tree.
class HeapBytesCounter : public StructureVisitor {
public:
    bool beginHeapObject(const Address*, const ADDEntry*, const ARuntimeClass* cls) override {
        // Describes the object as a container with one element in one heap block, so that
        // figuresOf adds the overhead of the block: 40 bytes count as 40 + 16 = 56.
        add({.elementSize = UInt64(cls->getSize()), .elements = 1, .furtherHeapBlocks = 1});
        return true;
    }
    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t) override {
        ContainerMemoryStats memory;
        if (!entry->IsRecursive()) entry->getContainerManager()->getMemoryStats(*field, &memory);
        add(memory);
        return false;
    }

    UInt64 bytes = 0;

private:
    void add(const ContainerMemoryStats& memory) {
        const auto figures = ObjectMemoryUsageProfile::figuresOf(memory);
        bytes += figures.payload.own + figures.allocationOverhead.own + figures.structureOverhead.own;
    }
};

class ObjectMemoryUsagePrinter : public StructureVisitor {
public:
    explicit ObjectMemoryUsagePrinter(ADumpContext& dc) : m_dc(dc) {}

    bool beginHeapObject(const Address*, const ADDEntry* entry, const ARuntimeClass* cls) override {
        m_dc.changeIndent(s_indent);
        m_dc.printf("->%s (%s) is %d\n", entry->getName(), cls->GetDebugName(), cls->getSize());
        return true;
    }
    void endHeapObject() override { m_dc.changeIndent(-s_indent); }
    bool pushContainer(const ADDEntry* entry, bool, void* const*, std::size_t count) override {
        // Raised even if no line is printed, because popContainer lowers it in any case. Relative
        // to the start, the root object is at indent 3, its containers at 6 and a heap object
        // inside one of them at 9.
        m_dc.changeIndent(s_indent);
        if (const UInt64 bytes = Archive::heapBytesOf(*entry, count))
            m_dc.printf("->%s is %Iu\n", entry->getName(), bytes);
        return false;
    }
    void popContainer() override { m_dc.changeIndent(-s_indent); }

private:
    static constexpr int s_indent = 3;

    ADumpContext& m_dc;
};

} // namespace

void accumulateObjectMemoryUsage(const void* object, const ARuntimeClass* cls, ObjectMemoryUsage* usage) {
    ObjectMemoryUsageCounter counter(*usage);
    visitModelInMemory(object, cls, &counter, StructureVisitingOptions().skipCharacters(true));
}

void printDetailedObjectMemoryUsage(ADumpContext& dc, const void* object, const ARuntimeClass* cls) {
    ObjectMemoryUsagePrinter printer(dc);
    visitModelInMemory(object, cls, &printer, StructureVisitingOptions().skipCharacters(true));
}

DWORD getObjectMemoryUsage(const void* object, const ARuntimeClass* cls) {
    if (!object) return 0;
    HeapBytesCounter counter;
    visitModelInMemory(object, cls, &counter, StructureVisitingOptions().skipCharacters(true));
    // The sum is kept in 64 bits and tested before it is narrowed. A bare cast would wrap, and 4
    // GB and 10 bytes would come out as 10.
    if (counter.bytes <= UINT32_MAX) return DWORD(counter.bytes);
    limit_cast_warning(double(counter.bytes), /*upper=*/true, "DWORD", "ObjectMemoryUsage", __LINE__);
    return 0;
}
