// Classes with every kind of field, and a visitor that writes down the calls of a walk.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Testing/PrintText.h"

#include <string>

// A value without AObject as its base, so in this model walks meet it embedded in a field or an
// array.
struct Box {
    BEDROCK_PERSISTENT_VALUE(Box)
    double m_size = 0;
    ElementId m_id = {};
    float m_tint = 0;
};

// Only owners point to a leaf, so the analysis lets walks follow them at once.
struct Leaf : AObject {
    BEDROCK_PERSISTENT(Leaf, AObject)
    int m_value = 0;
};

// Lets an Owner<Leaf> hold an object of a derived class, so that tests notice a walk which goes by
// the declared class.
struct BigLeaf : Leaf {
    BEDROCK_PERSISTENT(BigLeaf, Leaf)
    Arr<ElementId> m_ids;
};

struct Shared : AObject {
    BEDROCK_PERSISTENT(Shared, AObject)
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    RefPtr<Shared> m_next;
    // Mutable because getRefCt() is const and yet hands out a reference that can be changed:
    // holders of a const object count as well.
    mutable ThreadSafeReferenceCount m_refCount;
    ElementId m_id;
};

struct Stem : AObject {
    BEDROCK_PERSISTENT(Stem, AObject)
    int m_value = 0;
};

// Small enough to spell its walk out.
struct Twig : Stem {
    BEDROCK_PERSISTENT(Twig, Stem)
    Arr<Arr<int>> m_rows;
    Owner<Leaf> m_leaf;
    RefPtr<Shared> m_shared;
    // Owns nothing: it may name the object that m_shared holds or one outside the twig, which then
    // has to outlive its use.
    Shared* m_other = nullptr;
    Identifier m_number;
};

struct Node : AObject {
    BEDROCK_PERSISTENT(Node, AObject)
    AString m_name;
    Arr<Owner<Node>> m_children;
    Owner<Leaf> m_leaf;
    Node* m_friend = nullptr;
    RefPtr<Shared> m_shared;
    Arr<Arr<Node*>> m_grid;
    // Three levels in one field: a fixed array of two, an array in each, and owners in those.
    Arr<Owner<BigLeaf>> m_shelves[2];
    vmk::Map<AString, Owner<Leaf>> m_named;
    vmk::Set<ElementId> m_ids;
    Arr<vmk::Set<ElementId>> m_groups;
    Arr<Box> m_boxes;
    Box m_box;
    double m_weights[2] = {};
};

// The class comes from the static type T, not from an object.
template <class T> const ARuntimeClass* classOf() { return T::s_GetARunTimeClass(); }
template <class T> const ADDEntry* fieldOf(const char* name) { return classOf<T>()->getDDEntry(name); }

// The cast relies on the copy being a T, as the class passed on is that of T. The Owner takes over
// the copy.
template <class T> Owner<T> copyOf(const T& object, const CopyObjectOptions& options = {}) {
    return Owner<T>(static_cast<T*>(copyObject(&object, classOf<T>(), options)));
}
template <class T> bool same(const T& left, const T& right, double tolerance = ExactComparison) {
    return areObjectsSame(&left, &right, classOf<T>(), tolerance);
}
inline Node& addChild(Node& parent) {
    // The array holds owners, so the returned reference stays valid when more children are added
    // and the array grows.
    parent.m_children.appendOne(makeOwner<Node>());
    return *parent.m_children.last();
}

// <Class#tag ...> heap object   {Class ...} class   field:count(a,b) container   [...] embedded object
// *tag queued or plain pointer   !tag followed pointer   . value   ~size@offset blob   L| R| =| sides
class CallRecorder : public StructureVisitor {
public:
    // add() returns true, so heap objects, classes and embedded objects are all entered, and the
    // text shows the whole walk.
    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        return add("<" + std::string(cls->GetDebugName()) + "#" + std::to_string(address->tag));
    }
    void endHeapObject() override { add(">"); }
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return add("{" + std::string(cls->GetDebugName()));
    }
    void popBaseClass() override { add("}"); }
    bool pushContainer(const ADDEntry* entry, bool, void* const*, std::size_t count) override {
        add(" " + entry->getNameStd() + ":" + std::to_string(count) + "(");
        // False says that the container was left as it is. A visitor that replaces it returns
        // true.
        return false;
    }
    void popContainer() override { add(")"); }
    void nextMember() override { add(","); }
    bool pushObject(const ADDEntry*, void* const*) override { return add("["); }
    void popObject() override { add("]"); }
    bool visitPointer(bool followed, const ADDEntry*, const ARuntimeClass*, AddressField* pointer) override {
        // A null pointer has tag 0 and shows as *0 or !0.
        return add((followed ? "!" : "*") + std::to_string(pointer->tag));
    }
    // Values show as a bare dot, so the text depends on the shape of a model and not on its
    // contents.
    void visitBasic(const ADDEntry*, void* const*) override { add("."); }
    void visitBlob(std::size_t size, std::ptrdiff_t offset, void* const*) override {
        add("~" + std::to_string(size) + "@" + std::to_string(offset));
    }
    void unsynchronize(Side side) override { add(side == Left ? "L|" : "R|"); }
    void synchronize() override { add("=|"); }
    void tentativelySynchronizePointers(std::uint32_t, std::uint32_t) override { add("?"); }

    std::string calls;

private:
    bool add(const std::string& call) {
        calls += call;
        return true;
    }
};
