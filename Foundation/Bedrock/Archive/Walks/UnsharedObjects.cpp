#include "Bedrock/Archive/Walks/UnsharedObjects.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/COWPtrFields.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"

#include <algorithm>
#include <deque>

namespace {

using WillChange = std::function<bool(void* object, const ARuntimeClass* cls)>;

void walk(void* object, const ARuntimeClass* cls, StructureVisitor& visitor) {
    visitModelInMemory(object, cls, &visitor, StructureVisitingOptions().skipCharacters(true));
}

class PointerVisitor : public StructureVisitor {
public:
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return !dictionaryAnalysis().isComplete() || !cls->hasFlag(ClassFlag::PointerFree);
    }
};

[[noreturn]] void refuse(const ARuntimeClass& cls) {
    throw InternalException(
        FunctionId("UnsharedObjects", __LINE__, __PRETTY_FUNCTION__),
        AString().format(
            "An object of class %s cannot be changed: others hold it too, and it cannot be copied.",
            cls.getName()));
}

// The pointers of a model that share one object.
struct Holders {
    const COWPtrType* type = nullptr; // null unless there are COWPtrs
    const ARuntimeClass* cls = nullptr;
    int cowPtrs = 0;
    int all = 0;
    bool isHeldByOthers = false;
};

class HolderCounter final : public PointerVisitor {
public:
    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t) override {
        if (entry->holdsCOWPtrs()) entry->visitCOWPtrs(*field, m_countCOWPtr);
        return false;
    }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        if (!Archive::isShared(*entry) || !*pointer->field) return true;
        Holders& holders = byObject.insert(*pointer->field).first;
        holders.cls = entry->GetRefClass();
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

struct Copy {
    void* object = nullptr;
    const COWPtrType* type = nullptr; // of its holders
};
using Copies = AddressMap<Copy>; // by the original, which may also be a part of such an object

// An object that others hold, with all that it is the only owner of.
class HeldObject final : public StructureVisitor {
public:
    struct Part {
        void* address;
        const ARuntimeClass* cls;
    };

    HeldObject(void* object, const Holders& holders, const WillChange& willChange)
        : type(*holders.type), m_willChange(willChange) {
        walk(object, holders.cls, *this);
    }
    HeldObject(const HeldObject&) = delete;
    ~HeldObject() { type.assign(&copy, nullptr); }

    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        return add(address->object, cls);
    }
    bool pushObject(const ADDEntry* entry, void* const* object) override {
        return add(*object, entry->GetRefClass());
    }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        const bool isPart = entry->IsOwner() && !Archive::isShared(*entry);
        if (!isPart && *pointer->field) (entry->IsOwner() ? shared : referred).push_back(*pointer->field);
        return isPart;
    }

    // Enters the copies of all parts.
    void copyTo(Copies& copies) {
        const auto [object, cls] = parts[0];
        if (!type.unshare) refuse(*cls);
        type.assign(&copy, object);
        type.unshare(&copy);
        const WillChange never = [](void*, const ARuntimeClass*) { return false; };
        const HeldObject copied(copy, {.type = &type, .cls = cls}, never);
        if (copied.parts[0].cls != cls) refuse(*cls); // the base class has copied its own part only
        const std::size_t count = std::min(parts.size(), copied.parts.size());
        for (std::size_t i = 0; i < count && parts[i].cls == copied.parts[i].cls; ++i)
            copies.insert(parts[i].address, {copied.parts[i].address, &type});
    }

    const COWPtrType& type;
    std::vector<Part> parts; // those that pointers may lead to; the object itself is the first
    std::vector<void*> shared, referred;
    std::vector<HeldObject*> referrers;
    bool changes = false;
    void* copy = nullptr;

private:
    bool add(void* object, const ARuntimeClass* cls) {
        changes = changes || m_willChange(object, cls);
        const bool mayBeReferredTo =
            parts.empty() || !dictionaryAnalysis().isComplete() || cls->hasFlag(ClassFlag::Referenceable);
        if (mayBeReferredTo) parts.push_back({object, cls});
        return true;
    }

    const WillChange& m_willChange;
};

class Redirector final : public PointerVisitor {
public:
    explicit Redirector(Copies& copies) : m_copies(copies) {}

    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        const Copy* const copy = *pointer->field ? m_copies.find(*pointer->field) : nullptr;
        if (copy && Archive::isShared(*entry))
            copy->type->assign(pointer->field, copy->object);
        else if (copy && !entry->IsOwner())
            *pointer->field = copy->object;
        return true;
    }

private:
    Copies& m_copies;
};

} // namespace

bool unshareObjects(void* root, const ARuntimeClass* rootClass, const WillChange& willChange) {
    HolderCounter counter;
    walk(root, rootClass, counter);
    std::deque<HeldObject> held;
    const auto add = [&](void* object) {
        Holders* const holders = counter.byObject.find(object);
        const bool isReplaceable = holders && holders->cowPtrs == holders->all && object != root;
        if (isReplaceable && !std::exchange(holders->isHeldByOthers, true))
            held.emplace_back(object, *holders, willChange);
    };
    counter.byObject.forEach([&](const void* key, const Holders& holders) {
        void* const object = const_cast<void*>(key);
        if (holders.type && holders.type->countReferences(object) > holders.all) add(object);
    });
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
    for (std::size_t i = 0; i < changing.size(); ++i)
        for (HeldObject* const referrer : changing[i]->referrers)
            if (!std::exchange(referrer->changes, true)) changing.push_back(referrer);
    if (changing.empty()) return false;

    Copies copies;
    for (HeldObject* const object : changing) object->copyTo(copies);
    Redirector redirector(copies);
    walk(root, rootClass, redirector);
    return true;
}
