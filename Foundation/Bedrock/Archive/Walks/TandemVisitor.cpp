/*
 * Passes the calls of a tandem walk on to the visitor of the side concerned or, while the walk is
 * synchronized, to both, left first. The side picks the visitor and the index picks the record: in
 * a joint call the right visitor gets record 1, but in a call for the right side alone it gets
 * record 0.
 */
#include "Bedrock/Archive/Walks/TandemVisitor.h"

void TandemVisitor::forward(void (StructureVisitor::*operation)()) {
    m_sides.forEach([&](Side side, unsigned) {
        StructureVisitor& visitor = *m_visitors[side];
        (visitor.*operation)();
    });
}

template <class Ask> bool TandemVisitor::askAll(Ask ask) {
    bool result = true;
    // The &= does not short-circuit, so the second visitor is called even if the first has
    // answered false. Otherwise it would miss an opening call and still receive the closing one.
    m_sides.forEach([&](Side side, unsigned index) { result &= ask(*m_visitors[side], index); });
    return result;
}

bool TandemVisitor::beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) {
    return askAll([&](StructureVisitor& visitor, unsigned i) {
        return visitor.beginHeapObject(address + i, entry, cls);
    });
}

bool TandemVisitor::pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) {
    return askAll([&](StructureVisitor& visitor, unsigned) { return visitor.pushBaseClass(cls, detached); });
}

bool TandemVisitor::pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                                  std::size_t count) {
    m_sides.forEach([&](Side side, unsigned i) {
        if (m_visitors[side]->pushContainer(entry, isDetached, field + i, count)) dbgAssertionFailed();
    });
    return false;
}

bool TandemVisitor::pushObject(const ADDEntry* entry, void* const* object) {
    return askAll(
        [&](StructureVisitor& visitor, unsigned i) { return visitor.pushObject(entry, object + i); });
}

bool TandemVisitor::visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                                 AddressField* pointer) {
    return askAll([&](StructureVisitor& visitor, unsigned i) {
        return visitor.visitPointer(followed, entry, cls, pointer + i);
    });
}

void TandemVisitor::visitBasic(const ADDEntry* entry, void* const* value) {
    m_sides.forEach([&](Side side, unsigned i) { m_visitors[side]->visitBasic(entry, value + i); });
}
