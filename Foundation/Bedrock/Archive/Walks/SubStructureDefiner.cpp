/*
 * Keeps a stack with one mark per open object or container, each inherited from the one around it,
 * and carries marks over to queued objects by their tags.
 */
#include "Bedrock/Archive/Walks/SubStructureDefiner.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"

void SubStructureDefiner::mark() {
    if (!m_marks.empty()) m_marks.back() = true;
}

bool SubStructureDefiner::beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass*) {
    // With an empty stack the object is the root or comes from the queue, so its mark is looked up
    // by tag and used up; an object followed inside a field inherits instead.
    m_marks.push_back(m_marks.empty() ? m_markedTags.erase(address->tag) > 0 : isMarked());
    return true;
}

bool SubStructureDefiner::pushContainer(const ADDEntry*, bool, void* const*, std::size_t) {
    m_marks.push_back(isMarked());
    return false;
}

bool SubStructureDefiner::pushObject(const ADDEntry*, void* const*) {
    m_marks.push_back(isMarked());
    return true;
}

bool SubStructureDefiner::visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass*,
                                       AddressField* pointer) {
    if (!followed && entry->IsOwner() && isMarked()) m_markedTags.insert(pointer->tag);
    return true;
}
