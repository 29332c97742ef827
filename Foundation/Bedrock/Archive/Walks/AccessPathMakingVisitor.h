// Follows a walk, or a tandem walk, and knows the access path of the current position. Derive from it, or put
// it before your own visitor in a MultiplexStructureVisitor. It serves one walk.
#pragma once

#include "Bedrock/Archive/Dictionary/AccessPath.h"
#include "Bedrock/Archive/Walks/TandemSides.h"

#include <unordered_map>
#include <vector>

class AccessPathMakingVisitor : public StructureVisitor {
public:
    using Node = Archive::RefCountedSubscriptedFieldAccessor;

    // The last step of the path, which has no field at the start of an object; null between heap objects. A
    // node does not change while a caller holds it.
    Node::Ptr getCurrentNode() const { return m_current; }
    // The path to the current field, or to the field that holds the object that has just begun.
    void getCurrentPath(Archive::AccessPath* path) const;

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
    void unsynchronize(Side side) override { m_sides.unsynchronize(side); }
    void synchronize() override { m_sides.synchronize(); }
    void tentativelySynchronizePointers(std::uint32_t, std::uint32_t) override {}
    void revokeSynchronizedPointers(std::uint32_t, std::uint32_t) override {}

protected:
    const TandemSides& sides() const { return m_sides; }

private:
    struct OpenObject {
        std::size_t firstClass; // in m_classes
        int openContainers = 0; // more than one inside a container of containers
    };

    Node::Ptr takePathOfQueued(Side side, std::uint32_t tag);
    void openObject();
    void closeObject();
    Archive::SubscriptedFieldAccessor& stepForWriting();

    Node::Ptr m_current;
    std::vector<OpenObject> m_objects;
    std::vector<const ARuntimeClass*> m_classes; // of each open object: its own, then the bases that are open
    std::unordered_map<std::uint32_t, Node::Ptr> m_pathsOfQueued[2]; // by side and tag
    bool m_hasSeenRoot[2] = {};
    TandemSides m_sides;
};
