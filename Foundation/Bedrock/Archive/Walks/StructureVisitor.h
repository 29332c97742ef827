// Looks at a persistent object, and at all that it owns, without knowing its class. The walk follows the data
// dictionary and calls a visitor at each step:
//
//     class ObjectCounter : public StructureVisitor {
//     public:
//         bool beginHeapObject(const Address*, const ADDEntry*, const ARuntimeClass*) override {
//             ++count;
//             return true;
//         }
//         int count = 0;
//     };
//     ObjectCounter counter;
//     visitModelInMemory(&building, Building::s_GetARunTimeClass(), &counter);
//
// The calls nest like this, and every call that opens something is followed by the one that closes it:
//
//     heap object = beginHeapObject class endHeapObject
//     class       = pushBaseClass [class of its base, unless that is AObject] {field | visitBlob} popBaseClass
//     field       = pushContainer [element {nextMember element} | visitBlob] popContainer
//     element     = visitBasic | field | pushObject class popObject | visitPointer [heap object]
//
// A single value is a container of one element. An owned object is either followed at once, inside its
// owner's field, or queued and visited after the objects that were queued before it. Plain pointers are never
// followed.
//
// Each object that a pointer leads to gets a tag: a number from 1, in the order in which the walk meets them.
#pragma once

#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/Owner.h"

class ADDEntry;
class ADetached;

// In a tandem walk (TandemVisit.h), an argument that points to an address or a record may point to two of
// them.
class StructureVisitor {
public:
    static constexpr std::uint32_t s_nullTag = 0;
    static constexpr std::uint32_t s_uncountedTag = 0xFFFFFFFF; // see countUnreferenceableHeapObjects

    struct Address {
        std::uint32_t tag;
        void* object;
    };
    struct AddressField {
        std::uint32_t tag; // of the target
        void** field;      // the pointer itself
    };
    enum Side : std::uint32_t { Left = 0, Right = 1 };

    virtual ~StructureVisitor() = default;

    // `entry` is the field that owns the object, or "_" for the root. Returns whether to enter the object.
    virtual bool beginHeapObject(const Address* /*address*/, const ADDEntry* /*entry*/,
                                 const ARuntimeClass* /*cls*/) {
        return true;
    }
    virtual void endHeapObject() {}
    // Returns whether to visit the class's bases and fields. Walks in memory pass no `detached`.
    virtual bool pushBaseClass(const ARuntimeClass* /*cls*/, const ADetached* /*detached*/) { return true; }
    virtual void popBaseClass() {}
    // `*field` is the address of the field. Returns true if the visitor has changed the number of elements;
    // the result never skips them. Walks in memory pass false for `isDetached`.
    virtual bool pushContainer(const ADDEntry* /*entry*/, bool /*isDetached*/, void* const* /*field*/,
                               std::size_t /*count*/) {
        return false;
    }
    virtual void popContainer() {}
    virtual void nextMember() {}
    // `*object` is an embedded object. Returns whether to enter it.
    virtual bool pushObject(const ADDEntry* /*entry*/, void* const* /*object*/) { return true; }
    virtual void popObject() {}
    // `followed`: the target comes next. The visitor may replace the pointer or the tag, and the walk goes on
    // with the new ones. Returns false to have the target neither tagged nor visited from here. Walks in
    // memory pass no `cls`.
    virtual bool visitPointer(bool /*followed*/, const ADDEntry* /*entry*/, const ARuntimeClass* /*cls*/,
                              AddressField* /*pointer*/) {
        return true;
    }
    virtual void visitBasic(const ADDEntry* /*entry*/, void* const* /*value*/) {}
    // `size` bytes at `*bytes`: a run of fields at `offset` in their object, or all elements of a container.
    virtual void visitBlob(std::size_t /*size*/, std::ptrdiff_t /*offset*/, void* const* /*bytes*/) {}
    // The first call of each walk. If the visitor begins another walk meanwhile, that one is left first.
    virtual void beginWalk() {}
    // No object is queued any more. Not called by a tandem walk, nor if an exception leaves the walk.
    virtual void endWalk() {}
    // The last call of each walk, also when an exception leaves it without closing what is open. Must not
    // throw.
    virtual void leaveWalk() {}

    // Only a tandem walk calls these four, which are fatal diagnostics unless they are overridden.

    // The calls that follow concern one side only.
    virtual void unsynchronize(Side side);
    // The calls that follow concern both sides.
    virtual void synchronize();
    // Two plain pointers are taken to correspond, though their targets are not paired yet.
    virtual void tentativelySynchronizePointers(std::uint32_t leftTag, std::uint32_t rightTag);
    virtual void revokeSynchronizedPointers(std::uint32_t leftTag, std::uint32_t rightTag);
};

// A visitor throws this to end the walk, which then returns normally without closing what is open.
class StopStructureVisit {};

// Which owned objects are followed at once.
struct StructureTraversal {
    enum Enum : std::int32_t {
        BreadthFirst = 0, // none
        // All, and a shared object each time it is met. Only a pointer back to an open object is not
        // followed.
        DepthFirst = 1,
        // Those to which nothing else can point, by the dictionary analysis; none before that has run.
        AsAnalysed = 2,
    };
};

class StructureVisitingOptions {
public:
    // Reports raw runs of fields and raw containers through visitBlob. Runs the dictionary analysis.
    StructureVisitingOptions& blobs(bool useBlobs) { return set(m_blobs, useBlobs); }
    StructureVisitingOptions& setTraversal(StructureTraversal::Enum traversal) {
        return set(m_traversal, traversal);
    }
    // If false, an object that would be queued, and to whose class only owners point, is offered as
    // s_uncountedTag and is not visited.
    StructureVisitingOptions& countUnreferenceableHeapObjects(bool count) {
        return set(m_countsUnreferenceable, count);
    }
    // Hands a token down from the parent token, through the DataAccessTokenHelper of each object that is
    // entered.
    StructureVisitingOptions& setDataAccessTokens(bool setTokens) { return set(m_setsTokens, setTokens); }
    StructureVisitingOptions& setParentToken(const DataAccessTokenBase& token) {
        return set(m_parentToken, token);
    }
    // Objects outside the structure. They take the first tags, and are neither queued nor listed as
    // unvisited. The array must outlive the walk.
    StructureVisitingOptions& pGivenExternalAddresses(const Arr<const void*>* addresses) {
        return set(m_externals, addresses);
    }
    // Leaves out the characters of strings: nothing comes between their pushContainer and popContainer.
    StructureVisitingOptions& skipCharacters(bool skip) { return set(m_skipsCharacters, skip); }

    bool blobs() const { return m_blobs; }
    StructureTraversal::Enum getTraversal() const { return m_traversal; }
    bool countUnreferenceableHeapObjects() const { return m_countsUnreferenceable; }
    bool setsDataAccessTokens() const { return m_setsTokens; }
    const DataAccessTokenBase& getParentToken() const { return m_parentToken; }
    const Arr<const void*>* pGivenExternalAddresses() const { return m_externals; }
    bool skipCharacters() const { return m_skipsCharacters; }

private:
    template <class T> StructureVisitingOptions& set(T& member, const T& value) {
        member = value;
        return *this;
    }

    bool m_blobs = false;
    bool m_countsUnreferenceable = true;
    bool m_setsTokens = false;
    bool m_skipsCharacters = false;
    StructureTraversal::Enum m_traversal = StructureTraversal::AsAnalysed;
    DataAccessTokenBase m_parentToken;
    const Arr<const void*>* m_externals = nullptr;
};

using ObjectsByTag = vmk::Map<std::uint32_t, void*>;

// Walks `root` and all that it owns, on the calling thread. Only the visitor may change the objects
// meanwhile. Its exceptions pass on. It must not destroy an object that is queued, even one that it will not
// enter: the walk reads ahead in those. `unvisited`, if given, receives the objects that have a tag but were
// not visited.
void visitModelInMemory(const void* root, const ARuntimeClass* rootClass, StructureVisitor* visitor,
                        const StructureVisitingOptions& options = {},
                        Owner<ObjectsByTag>* unvisited = nullptr);

// The same for one field and all that it owns: the calls begin with its pushContainer.
void visitFieldInMemory(const ADDEntry& entry, void* field, StructureVisitor* visitor,
                        const StructureVisitingOptions& options = {});

// Returns the object's own class if `declared` is of the family of AObject and not of an outside component,
// and otherwise `declared`. Does not need the dictionary analysis.
const ARuntimeClass* reconcileObjectClass(const void* object, const ARuntimeClass* declared);
