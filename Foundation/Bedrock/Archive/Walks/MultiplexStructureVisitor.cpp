/*
 * Hands each visitor call on to an array of visitors, one after the other, and merges their
 * answers into one. Calls without a result go through callAll. Those that return a bool go through
 * countTrue, and the number of yes answers then decides: most need the votes of all visitors,
 * pushContainer needs a single one. With an empty array the first kind answers true and
 * pushContainer false.
 */
#include "Bedrock/Archive/Walks/MultiplexStructureVisitor.h"

template <class Operation, class... Args>
void MultiplexStructureVisitor::callAll(Operation operation, Args... args) const {
    // A call through a pointer to a member of StructureVisitor still dispatches virtually, so each
    // visitor's own override runs. The array is read afresh at each call, so it must keep at least
    // the m_count visitors it had at construction.
    for (int i = 0; i < m_count; ++i) ((*m_visitors)[i]->*operation)(args...);
}

template <class Operation, class... Args>
int MultiplexStructureVisitor::countTrue(Operation operation, Args... args) const {
    int count = 0;
    // Does not stop at the first false, because visitors that keep state in step with the walk,
    // such as a stack of open levels, need to see each call. A true adds 1, so the answers true,
    // false, true give 2.
    for (int i = 0; i < m_count; ++i) count += ((*m_visitors)[i]->*operation)(args...);
    return count;
}

bool MultiplexStructureVisitor::beginHeapObject(const Address* address, const ADDEntry* entry,
                                                const ARuntimeClass* cls) {
    return countTrue(&StructureVisitor::beginHeapObject, address, entry, cls) == m_count;
}

void MultiplexStructureVisitor::endHeapObject() { callAll(&StructureVisitor::endHeapObject); }

bool MultiplexStructureVisitor::pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) {
    return countTrue(&StructureVisitor::pushBaseClass, cls, detached) == m_count;
}

void MultiplexStructureVisitor::popBaseClass() { callAll(&StructureVisitor::popBaseClass); }

bool MultiplexStructureVisitor::pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                                              std::size_t count) {
    // Here true means that the container was changed. With two visitors of which one changed it,
    // the count of 1 gives true, where the comparison with m_count would lose the change.
    return countTrue(&StructureVisitor::pushContainer, entry, isDetached, field, count) > 0;
}

void MultiplexStructureVisitor::popContainer() { callAll(&StructureVisitor::popContainer); }

void MultiplexStructureVisitor::nextMember() { callAll(&StructureVisitor::nextMember); }

bool MultiplexStructureVisitor::pushObject(const ADDEntry* entry, void* const* object) {
    return countTrue(&StructureVisitor::pushObject, entry, object) == m_count;
}

void MultiplexStructureVisitor::popObject() { callAll(&StructureVisitor::popObject); }

bool MultiplexStructureVisitor::visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                                             AddressField* pointer) {
    return countTrue(&StructureVisitor::visitPointer, followed, entry, cls, pointer) == m_count;
}

void MultiplexStructureVisitor::visitBasic(const ADDEntry* entry, void* const* value) {
    callAll(&StructureVisitor::visitBasic, entry, value);
}

void MultiplexStructureVisitor::visitBlob(std::size_t size, std::ptrdiff_t offset, void* const* bytes) {
    callAll(&StructureVisitor::visitBlob, size, offset, bytes);
}

void MultiplexStructureVisitor::beginWalk() { callAll(&StructureVisitor::beginWalk); }

void MultiplexStructureVisitor::endWalk() { callAll(&StructureVisitor::endWalk); }

void MultiplexStructureVisitor::leaveWalk() { callAll(&StructureVisitor::leaveWalk); }

void MultiplexStructureVisitor::unsynchronize(Side side) { callAll(&StructureVisitor::unsynchronize, side); }

void MultiplexStructureVisitor::synchronize() { callAll(&StructureVisitor::synchronize); }

void MultiplexStructureVisitor::tentativelySynchronizePointers(std::uint32_t leftTag,
                                                               std::uint32_t rightTag) {
    callAll(&StructureVisitor::tentativelySynchronizePointers, leftTag, rightTag);
}

void MultiplexStructureVisitor::revokeSynchronizedPointers(std::uint32_t leftTag, std::uint32_t rightTag) {
    callAll(&StructureVisitor::revokeSynchronizedPointers, leftTag, rightTag);
}
