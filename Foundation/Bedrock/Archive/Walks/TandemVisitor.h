// Lets two ordinary visitors take part in a tandem walk: each sees a walk over its own side. Neither may
// change the size of a container.
#pragma once

#include "Bedrock/Archive/Walks/TandemSides.h"

class TandemVisitor : public StructureVisitor {
public:
    // The visitors are not owned.
    TandemVisitor(StructureVisitor* left, StructureVisitor* right) : m_visitors{left, right} {}

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override;
    void endHeapObject() override { forward(&StructureVisitor::endHeapObject); }
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) override;
    void popBaseClass() override { forward(&StructureVisitor::popBaseClass); }
    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override;
    void popContainer() override { forward(&StructureVisitor::popContainer); }
    void nextMember() override { forward(&StructureVisitor::nextMember); }
    bool pushObject(const ADDEntry* entry, void* const* object) override;
    void popObject() override { forward(&StructureVisitor::popObject); }
    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override;
    void visitBasic(const ADDEntry* entry, void* const* value) override;
    void beginWalk() override {
        for (StructureVisitor* visitor : m_visitors) visitor->beginWalk();
    }
    void leaveWalk() override {
        for (StructureVisitor* visitor : m_visitors) visitor->leaveWalk();
    }
    void unsynchronize(Side side) override { m_sides.unsynchronize(side); }
    void synchronize() override { m_sides.synchronize(); }
    void tentativelySynchronizePointers(std::uint32_t, std::uint32_t) override {}
    void revokeSynchronizedPointers(std::uint32_t, std::uint32_t) override {}

private:
    void forward(void (StructureVisitor::*operation)());
    // Returns whether ask(visitor, index of its record) holds for all concerned.
    template <class Ask> bool askAll(Ask ask);

    StructureVisitor* m_visitors[2];
    TandemSides m_sides;
};
