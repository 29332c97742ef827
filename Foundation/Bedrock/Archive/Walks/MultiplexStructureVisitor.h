// Lets one walk drive several visitors. Each call goes to all of them, in the order of the array. The walk
// enters what all of them want to enter, and counts a container again if any of them has changed it.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"

class MultiplexStructureVisitor : public StructureVisitor {
public:
    // The array must outlive the multiplexer. Visitors that are appended to it later are not called.
    explicit MultiplexStructureVisitor(Arr<StructureVisitor*>& visitors)
        : m_visitors(&visitors), m_count(visitors.size()) {}

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override;
    void endHeapObject() override;
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) override;
    void popBaseClass() override;
    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override;
    void popContainer() override;
    void nextMember() override;
    bool pushObject(const ADDEntry* entry, void* const* object) override;
    void popObject() override;
    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override;
    void visitBasic(const ADDEntry* entry, void* const* value) override;
    void visitBlob(std::size_t size, std::ptrdiff_t offset, void* const* bytes) override;
    void beginWalk() override;
    void endWalk() override;
    void leaveWalk() override;
    void unsynchronize(Side side) override;
    void synchronize() override;
    void tentativelySynchronizePointers(std::uint32_t leftTag, std::uint32_t rightTag) override;
    void revokeSynchronizedPointers(std::uint32_t leftTag, std::uint32_t rightTag) override;

private:
    template <class Operation, class... Args> void callAll(Operation operation, Args... args) const;
    template <class Operation, class... Args> int countTrue(Operation operation, Args... args) const;

    const Arr<StructureVisitor*>* m_visitors;
    int m_count;
};
