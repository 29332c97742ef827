/*
 * Splits a model from others that hold its COWPtr targets, before it changes. A first walk counts
 * the model's own holders of each shared object; comparing this with the reference count finds the
 * objects held outside, and a HeldObject gathers the parts and targets of each. Those that will
 * change, and those that lead to them, are copied, and a PartFinder notes in one common map where
 * pointers must lead. Only then does a last walk redirect the model, so a failed copy leaves it
 * untouched.
 */
#include "Bedrock/Archive/Walks/UnsharedObjects.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/COWPtrFields.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"

#include <deque>
#include <optional>

namespace {

using WillChange = std::function<bool(void* object, const ARuntimeClass* cls)>;

void walk(void* object, const ARuntimeClass* cls, StructureVisitor& visitor) {
    visitModelInMemory(object, cls, &visitor, StructureVisitingOptions().skipCharacters(true));
}

// Leaves out classes without pointers, but only once the analysis is complete, as their flags
// cannot be relied on before that.
class PointerVisitor : public StructureVisitor {
public:
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return !dictionaryAnalysis().isComplete() || !cls->hasFlag(ClassFlag::PointerFree);
    }
};

// Without a complete analysis the answer is yes, which at worst records parts that nothing points
// to.
bool mayBeReferredTo(const ARuntimeClass* cls) {
    return !dictionaryAnalysis().isComplete() || cls->hasFlag(ClassFlag::Referenceable);
}

[[noreturn]] void refuse(const ARuntimeClass& cls) {
    throw InternalException(
        FunctionId("UnsharedObjects", __LINE__, __PRETTY_FUNCTION__),
        AString().format(
            "An object of class %s cannot be changed: others hold it too, and it cannot be copied.",
            cls.getName()));
}

void share(void** pointer, const ADDEntry& entry, void* object) {
    // The new reference comes first: the old object may hold the last one to the new object, or be
    // the same, and releasing it first could destroy the target.
    Archive::referenceCountOf(object, entry.GetRefClass())->addReference();
    Archive::releaseOwned(pointer, entry);
    *pointer = object;
}

// The pointers of a model that share one object.
struct Holders {
    const COWPtrType* type = nullptr; // null unless there are COWPtrs
    const ADDEntry* entry = nullptr;  // of one of them
    // With two COWPtrs and one RefPtr to an object, this is 2 and all is 3; the object is then not
    // replaced.
    int cowPtrs = 0;
    int all = 0;
    bool isHeldByOthers = false;
};

class HolderCounter final : public PointerVisitor {
public:
    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t) override {
        // The COWPtr type is learnt here, from the whole field; visitPointer() counts the same
        // pointers once more, in all.
        if (entry->holdsCOWPtrs()) entry->visitCOWPtrs(*field, m_countCOWPtr);
        return false;
    }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        if (!Archive::isShared(*entry) || !*pointer->field) return true;
        Holders& holders = byObject.insert(*pointer->field).first;
        holders.entry = entry;
        ++holders.all;
        return true;
    }

    AddressMap<Holders> byObject;

private:
    const COWPtrVisit m_countCOWPtr = [this](void** pointer, const COWPtrType& type) {
        if (!*pointer) return;
        Holders& holders = byObject.insert(*pointer).first;
        holders.type = &type;
        ++holders.cowPtrs;
    };
};

// Where pointers to an object have to lead instead.
using Redirections = AddressMap<void*>;

// Steps through an object and its copy. Pointers to parts of the object are to lead to those of the copy. A
// class may have copied the objects that it shares, too: pointers to these copies are to lead back.
class PartFinder {
public:
    PartFinder(void* object, void* copy, const ARuntimeClass* cls, Redirections& redirections)
        : m_root{object, copy, cls}, m_redirections(redirections) {
        add(m_root);
        for (std::size_t i = 0; i < m_found.size(); ++i) {
            // A copy, as add() may make m_found grow and move its elements.
            const Objects objects = m_found[i];
            m_isShared = objects.isShared;
            visitObjects(objects.original, objects.copy, objects.cls);
        }
    }

private:
    struct Objects {
        void* original;
        void* copy;
        const ARuntimeClass* cls;
        bool isShared = false; // or part of a shared one
    };

    bool redirect(void* original, void* copy, bool isShared) {
        if (!isShared) return m_redirections.insert(original, copy).second;
        // Say A and B share each other, and copying A to A1 made B1, which shares A1. A to A1 is
        // known already; adding A1 to A would make Redirector go round for ever.
        void* const* const known = m_redirections.find(original);
        const bool isRing = known && *known == copy; // objects that share each other
        return !isRing && m_redirections.insert(copy, original).second;
    }
    void add(const Objects& objects) {
        if (redirect(objects.original, objects.copy, objects.isShared)) m_found.push_back(objects);
    }

    void visitObjects(void* original, void* copy, const ARuntimeClass* cls) {
        for (; cls; cls = Archive::walkedBaseOf(cls))
            for (const ADDEntry& entry : Archive::ownFieldsOf(cls))
                visitFields(entry, Archive::fieldOf(original, entry), Archive::fieldOf(copy, entry));
    }

    void visitFields(const ADDEntry& entry, void* original, void* copy) {
        if (!entry.innermostEntry().IsOwner() && !entry.IsEmbeddedObject()) return;
        const std::size_t count = Archive::countOf(entry, original);
        // Without equal counts the elements cannot be paired, and their parts get no redirections.
        if (count == 0 || count != Archive::countOf(entry, copy)) return;
        if (count > 1 && Archive::isKeyedByPointers(entry, original)) { // the order may be another
            // Pairs the whole object and its copy once, at the first field that needs it.
            if (!m_pairs) m_pairs = Archive::pairKeyedContainers(m_root.original, m_root.copy, m_root.cls);
            for (const auto& [element, copied] : (*m_pairs)[original].elements)
                visitElements(entry, element, copied);
            return;
        }
        Archive::ElementCursor element(entry, original), copied(entry, copy);
        for (std::size_t i = 0; i < count; ++i) {
            if (i > 0) {
                ++element;
                ++copied;
            }
            visitElements(entry, element.address(), copied.address());
        }
    }

    void visitElements(const ADDEntry& entry, void* original, void* copy) {
        if (entry.IsRecursive()) return visitFields(*entry.getSubEntry(), original, copy);
        if (entry.IsEmbeddedObject()) {
            if (mayBeReferredTo(entry.GetRefClass())) redirect(original, copy, m_isShared);
            return visitObjects(original, copy, entry.GetRefClass());
        }
        void* const target = Archive::pointerAt(original);
        void* const copied = Archive::pointerAt(copy);
        // The same target on both sides means that the copy still shares it, so pointers to it may
        // stay.
        if (!target || !copied || target == copied) return;
        const ARuntimeClass* const cls = reconcileObjectClass(target, entry.GetRefClass());
        if (cls == reconcileObjectClass(copied, entry.GetRefClass()))
            add({target, copied, cls, m_isShared || Archive::isShared(entry)});
    }

    const Objects m_root;
    Redirections& m_redirections;
    std::vector<Objects> m_found;
    std::optional<Archive::PairedContainersByLeftField> m_pairs;
    bool m_isShared = false;
};

// An object that others hold, with all that it is the only owner of.
class HeldObject final : public StructureVisitor {
public:
    struct Part {
        void* address;
        const ARuntimeClass* cls;
    };

    HeldObject(void* object, const Holders& holders, const WillChange& willChange)
        : m_holders(holders), m_willChange(willChange) {
        walk(object, holders.entry->GetRefClass(), *this);
    }
    HeldObject(const HeldObject&) = delete;
    // By now the model's pointers hold references of their own to the copy, or none if copying
    // another object failed, and then this frees it.
    ~HeldObject() { Archive::releaseOwned(&m_copy, *m_holders.entry); }

    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        return add(address->object, cls);
    }
    bool pushObject(const ADDEntry* entry, void* const* object) override {
        return add(*object, entry->GetRefClass());
    }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        // The walk stays within what the object alone owns. Shared and plain pointers are only
        // noted, since their targets may need copies of their own.
        const bool isPart = entry->IsOwner() && !Archive::isShared(*entry);
        if (!isPart && *pointer->field) (entry->IsOwner() ? shared : referred).push_back(*pointer->field);
        return isPart;
    }

    void copy(Redirections& redirections) {
        const auto [object, cls] = parts[0];
        if (!m_holders.type->unshare) refuse(*cls);
        // m_copy joins as one more holder, so unshare() replaces this pointer and not those of the
        // model.
        share(&m_copy, *m_holders.entry, object);
        m_holders.type->unshare(&m_copy);
        if (reconcileObjectClass(m_copy, cls) != cls)
            refuse(*cls); // a base class has copied its own part only
        PartFinder(object, m_copy, cls, redirections);
    }

    std::vector<Part> parts; // those that pointers may lead to; the object itself is the first
    std::vector<void*> shared, referred;
    std::vector<HeldObject*> referrers;
    bool changes = false;

private:
    bool add(void* object, const ARuntimeClass* cls) {
        // Once one part will change, the question is not asked again.
        changes = changes || m_willChange(object, cls);
        // copy() needs parts[0], so the object itself is kept even if its class is not
        // referenceable.
        if (parts.empty() || mayBeReferredTo(cls)) parts.push_back({object, cls});
        return true;
    }

    const Holders m_holders;
    const WillChange& m_willChange;
    void* m_copy = nullptr;
};

class Redirector final : public PointerVisitor {
public:
    explicit Redirector(const Redirections& redirections) : m_redirections(redirections) {}

    // Follows redirections to their end: if a class copied a shared B to B1, and B itself was
    // copied to B2, a pointer to B1 goes by way of B to B2.
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        void* target = *pointer->field;
        while (void* const* const next = target ? m_redirections.find(target) : nullptr) target = *next;
        if (target == *pointer->field) return true;
        // Owners that do not share are left alone, as each keeps its own object.
        if (Archive::isShared(*entry))
            share(pointer->field, *entry, target);
        else if (!entry->IsOwner())
            *pointer->field = target;
        // The walk goes on from the field as it now is, so pointers inside the copies are
        // redirected too.
        return true;
    }

private:
    const Redirections& m_redirections;
};

} // namespace

bool unshareObjects(void* root, const ARuntimeClass* rootClass, const WillChange& willChange) {
    HolderCounter counter;
    walk(root, rootClass, counter);
    // Elements must keep their addresses while held grows, and a deque that grows at its end
    // grants this.
    std::deque<HeldObject> held;
    const auto add = [&](void* object) {
        Holders* const holders = counter.byObject.find(object);
        // A RefPtr would keep the old object, and the caller knows the root by its address, so
        // neither can be served by a copy.
        const bool isReplaceable = holders && holders->cowPtrs == holders->all && object != root;
        if (isReplaceable && !std::exchange(holders->isHeldByOthers, true))
            held.emplace_back(object, *holders, willChange);
    };
    counter.byObject.forEach([&](const void* key, const Holders& holders) {
        void* const object = const_cast<void*>(key);
        // With 3 references and 2 pointers in the model, one holder is outside.
        if (holders.type && holders.type->countReferences(object) > holders.all) add(object);
    });
    // What a held object shares can be seen by its outside holders too, even if its own count
    // shows none. The loop also takes in what it adds.
    for (std::size_t i = 0; i < held.size(); ++i)
        for (void* const object : held[i].shared) add(object);

    AddressMap<HeldObject*> ownerOf;
    for (HeldObject& object : held)
        for (const HeldObject::Part& part : object.parts) ownerOf.insert(part.address, &object);
    for (HeldObject& object : held)
        for (const std::vector<void*>* const targets : {&object.shared, &object.referred})
            for (void* const target : *targets)
                if (HeldObject* const* const owner = ownerOf.find(target))
                    (*owner)->referrers.push_back(&object);

    // What leads to a copy changes as well.
    std::vector<HeldObject*> changing;
    for (HeldObject& object : held)
        if (object.changes) changing.push_back(&object);
    // A referrer is queued only when its flag turns true, so rings end as well.
    for (std::size_t i = 0; i < changing.size(); ++i)
        for (HeldObject* const referrer : changing[i]->referrers)
            if (!std::exchange(referrer->changes, true)) changing.push_back(referrer);
    if (changing.empty()) return false;

    Redirections redirections;
    for (HeldObject* const object : changing) object->copy(redirections);
    Redirector redirector(redirections);
    walk(root, rootClass, redirector);
    return true;
}
