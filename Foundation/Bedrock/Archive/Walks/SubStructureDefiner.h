// Follows a walk and knows whether the current position lies in a part that another visitor has marked. A
// mark covers everything below the open field or object, including the owned objects that the walk reaches
// only later.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"

#include <unordered_set>
#include <vector>

class SubStructureDefiner : public StructureVisitor {
public:
    // Marks the innermost open field or object, if there is one.
    void mark();
    bool isMarked() const { return !m_marks.empty() && m_marks.back(); }

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override;
    void endHeapObject() override { m_marks.pop_back(); }
    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override;
    void popContainer() override { m_marks.pop_back(); }
    bool pushObject(const ADDEntry* entry, void* const* object) override;
    void popObject() override { m_marks.pop_back(); }
    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override;

private:
    std::vector<bool> m_marks;                      // of the open objects and containers
    std::unordered_set<std::uint32_t> m_markedTags; // of queued objects
};
