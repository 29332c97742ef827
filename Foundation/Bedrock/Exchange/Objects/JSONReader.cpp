/*
 * Fills fields from JSON, for a new root object, an existing object or a single value.
 * `FromJSON::readWhole` hands the value to `convert`, which chooses by the reflected type between
 * basic values, objects, collections and pointers, and these call it again for what they contain.
 * References by number are only collected on the way and are resolved when all objects exist,
 * since one may precede its object. Then unsorted collections are put in order, and pointers to
 * replaced objects are cleared before these are destroyed. The order of these steps matters, and
 * the last two run even when the import fails.
 */
#include "Bedrock/Exchange/Objects/JSONReader.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/RemovedEntries.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Exchange/Objects/JSONForm.h"
#include "Bedrock/Interface/PublicFrame.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <set>

namespace JSON {
namespace {

// A reference with this number leaves its pointer as it is, without a warning.
constexpr int noObjectNumber = -1;

template <class T> void store(void* address, const T& value) { *static_cast<T*>(address) = value; }

AString textOf(const Value& json) {
    return StringUtil::fromUtf8(std::string(json.GetString(), json.GetStringLength()));
}

// Stores the low bits of an integer.
template <class T> void storeInteger(void* address, const Value& json) {
    const bool isInteger = json.IsInt64() || json.IsUint64();
    // 300 becomes 44 in an 8-bit field, and 5.0 is taken as 5; 5.5 leaves the field as it is.
    if (const std::optional<int> number = isInteger ? json.GetInt() : wholeNumberIn(json))
        store(address, T(*number));
}

// A value of the wrong kind, like null, leaves the field unchanged instead of failing the import.
// A field type that the switch does not list throws.
void readBasic(void* address, const ARuntimeClass* cls, const Value& json) {
    if (json.IsNull()) return;
    if (cls == AString::s_GetARunTimeClass()) {
        if (json.IsString()) store(address, textOf(json));
        return;
    }
    if (cls == GUIDvalue::s_GetARunTimeClass()) {
        if (json.IsString()) store(address, GUIDvalue(textOf(json)));
        return;
    }
    switch (DDImpl::getTypeOfPseudoClass(cls)) {
    case ADataType::Bool:
        if (json.IsBool()) store(address, json.GetBool());
        break;
    case ADataType::Char:
        storeInteger<std::int8_t>(address, json);
        break;
    case ADataType::Short:
        storeInteger<std::int16_t>(address, json);
        break;
    case ADataType::Int:
    case ADataType::Long:
        storeInteger<int>(address, json);
        break;
    case ADataType::Float:
        if (json.IsNumber()) store(address, float(json.GetDouble()));
        break;
    case ADataType::Double:
        if (json.IsNumber()) store(address, json.GetDouble());
        break;
    case ADataType::ClassRef:
        if (json.IsString()) store(address, getClassByPersistentName(json.GetString()));
        break;
    default:
        throw InternalException(THIS_FUNCTION_ID, "Unhandled basic type");
    }
}

const ARuntimeClass* classToCreate(const Reflection::Type& referenced, const Value& json,
                                   ADocument* document) {
    const ARuntimeClass* const declared = referenced.getRuntimeClass();
    if (!referenced.isPolymorphic()) return declared;
    const std::string name = classNameIn(json);
    const ARuntimeClass* const cls = getClassByPersistentName(name.c_str(), document);
    CHECK_STATE(cls != nullptr, AString().format("Unknown class name: '%s'", name.c_str()));
    // The text chooses the class, so without this check the pointer could get an object of an
    // unrelated one.
    CHECK_STATE(cls->isDerivedFrom(declared),
                AString().format("Class '%s' doesn't derive from '%s'", name.c_str(), declared->getName()));
    return cls;
}

// Owns an object as the field did that it was taken from.
struct ReplacedObject {
    ReplacedObject(const Reflection::Type& owner, void* object) : object(object), owner(owner) {}
    ReplacedObject(const ReplacedObject&) = delete;
    ReplacedObject& operator=(const ReplacedObject&) = delete;
    ~ReplacedObject() {
        if (owner.isConstructedOwner()) // would get a new one
            owner.getReferencedType().getActualType(object).getRuntimeClass()->destroyObject(object);
        else
            owner.getPointer(&object) = nullptr;
    }

    void* object;
    Reflection::Type owner;
};

// Whether the pointer was given an object, and not left as `createObject` fills it.
bool isSet(const void* pointer) {
    return pointer && std::bit_cast<std::uintptr_t>(pointer) != 0xCDCD'CDCD'CDCD'CDCD;
}

void reportUnresolved() { dbgWarn("Unresolved pointer"); }

// The state of one import: made for a single call of `readWhole`, since numbers, pending
// references and removed objects are not reset.
class FromJSON {
public:
    FromJSON(ADocument* document, ElementIdReader elementIdReader, FieldFilter fieldFilter)
        : m_document(document), m_elementIdReader(std::move(elementIdReader)),
          m_fieldFilter(std::move(fieldFilter)) {}

    void readWhole(void* address, const Reflection::Type& type, Value& json) {
        if (!address) return;
        m_isReplacing = type.isClass(); // a field has no surroundings with pointers to its objects
        // Runs after success and failure alike, so that an existing object whose import was
        // refused is left with ordered sets and without pointers to removed objects.
        const auto finish = [&](bool isRefused) {
            // Comes before the ordering, whose comparisons may follow the pointers in the keys.
            dropKeysWithoutTarget(isRefused);
            // From the back, so inner collections are in order before the outer ones, whose order
            // may depend on them.
            for (; !m_unorderedCollections.empty(); m_unorderedCollections.pop_back())
                fixOrdering(m_unorderedCollections.back());
            // Comes last, because ordering can remove entries as well.
            clearPointersToRemoved(address, type);
        };
        try {
            convert(address, type, json);
            resolveReferences();
        } catch (...) {
            finish(/*isRefused=*/true);
            throw;
        }
        finish(/*isRefused=*/false);
    }

private:
    struct NumberedObject {
        int number;
        void* address;
        const ARuntimeClass* cls;
        bool isShared;
    };
    struct PendingReference {
        int number;
        Reflection::Pointer pointer;
    };

    struct NamedCollection {
        RemovedEntries::Container container;
        const std::string* fieldName;
    };

    // A set may be ordered by what its pointers lead to, so those that could not be read must not stay in it.
    void dropKeysWithoutTarget(bool isRefused) {
        std::vector<const void*> places;
        const auto add = [&](void* const* pointer) {
            if (!*pointer) places.push_back(pointer);
        };
        for (PendingReference& reference : m_pendingReferences) add(&reference.pointer.asPointer());
        std::vector<RemovedEntries::Container> containers;
        for (const auto& [container, fieldName] : m_unorderedCollections) {
            const auto& [entry, field] = containers.emplace_back(container);
            // After a failure, keys may be null that no reference was noted for, because reading
            // stopped before them. After success the pending references are enough.
            if (!isRefused || !Archive::isKeyedByPointers(*entry, field)) continue;
            for (void* const element : Reflection::Collection(field, entry))
                Archive::visitPointersInKey(*entry, field, element, add);
        }
        std::ranges::sort(places, std::less<>());
        if (!places.empty()) m_removed.take(containers, places);
    }

    // Texts have null for pointers to what lies outside the written object.
    void dropNullKeys(const RemovedEntries::Container& container) {
        std::vector<const void*> nulls;
        for (void* const key : Reflection::Collection(container.field, container.entry))
            if (!*static_cast<void**>(key)) nulls.push_back(key);
        if (!nulls.empty()) m_removed.takeKeysWith(container, nulls);
    }

    void fixOrdering(const NamedCollection& named) {
        const auto& [entry, field] = named.container;
        const ContainerManager& manager = *entry->getContainerManager();
        if (manager.hasOwnOrder()) dropNullKeys(named.container);
        // Sorting is tried only if the check fails. [3, 1, 2] ends as 1, 2, 3; if sorting fails as
        // well, equal keys are taken as the reason, and [3, 1, 3] loses one 3 with a warning.
        if (manager.checkOrdering(field) || manager.fixOrdering(field)) return;
        m_removed.takeDuplicates(named.container);
        dbgWarn(AString().format("Container %s was found to contain duplicate entries!",
                                 AString(named.fieldName ? named.fieldName->c_str() : "")));
    }

    void clearPointersToRemoved(void* address, const Reflection::Type& type) {
        if (type.isClass()) {
            m_removed.clearPointersIn(address, type.getRuntimeClass(), /*externals=*/nullptr);
        } else if (type.isCollection()) {
            for (void* const element : type.getCollection(address))
                clearPointersToRemoved(element, type.getContainedType());
        } else if (type.isPointer() && !type.isReference()) {
            if (void* const object = *static_cast<void**>(address))
                clearPointersToRemoved(object, type.getReferencedType().getActualType(object));
        }
    }

    // Takes what the field owns out of it, and keeps that until no pointer leads there any more.
    void keepOwned(void* address, const Reflection::Type& type) {
        // Goes down through collections and objects held by value to the pointers that own
        // something; references and null pointers have nothing to keep.
        if (type.isCollection()) {
            keepElements(type.getCollection(address), type.getContainedType());
        } else if (type.isClass()) {
            for (const Reflection::Field field : type)
                keepOwned(field.getSubObjectAddress(address), field.getType());
        } else if (type.isPointer() && !type.isReference() && type.asPointer(address)) {
            const ARuntimeClass* const cls = type.getReferencedType().getRuntimeClass();
            // One entry for each referenced class is made on demand. A map does not move its
            // elements when it grows, so entries already handed to `m_removed` stay where they
            // are.
            auto entry = m_ownerEntries.find(cls);
            if (entry == m_ownerEntries.end()) entry = m_ownerEntries.emplace(cls, makeRootEntry(cls)).first;
            const auto kept =
                std::make_shared<ReplacedObject>(type, std::exchange(*static_cast<void**>(address), nullptr));
            m_removed.add(entry->second, {kept, &kept->object});
        }
    }

    void keepElements(const Reflection::Collection& collection, const Reflection::Type& contained) {
        if (contained.isBasicType()) return;
        for (void* const element : collection) keepOwned(element, contained);
    }

    void replace(Reflection::Pointer& pointer, void* object) {
        // Assigning would release the old object at once, while pointers elsewhere may still lead
        // to it.
        if (m_isReplacing) keepOwned(&pointer.asPointer(), pointer.getPointerType());
        pointer = object;
    }

    void convert(void* address, const Reflection::Type& type, Value& json) {
        const TemporaryValueSetter<int> deeper(m_depth, m_depth + 1);
        checkDepth(std::size_t(m_depth - 1));
        // JSON of another form than the type asks for is passed over, such as a text for a
        // collection. Pointers to the document or the current element come from the context,
        // whatever the JSON says.
        if (type.isBasicType())
            readBasic(address, type.getRuntimeClass(), json);
        else if (type.isClass())
            readObject(address, type, json);
        else if (type.isCollection() && json.IsArray())
            readCollection(type.getCollection(address), type, json);
        else if (type.isPointer() && !setToContext(address, type))
            readPointer(type.getPointer(address), json);
    }

    void readObject(void* object, const Reflection::Type& type, Value& json) {
        const ARuntimeClass* const cls = type.getRuntimeClass();
        if (isElementClass(cls)) {
            m_currentElement = object;
            m_elementClass = cls;
        }
        // The reader of ids gets the JSON itself. Without one, an id is read field by field like
        // other objects.
        if (m_elementIdReader && cls == ElementId::s_GetARunTimeClass()) {
            const std::optional<int> number = json.IsDouble() ? wholeNumberIn(json) : std::nullopt;
            Value integer; // because readers use GetInt, which returns 0 for 5.0
            if (number) integer = *number;
            return m_elementIdReader(*static_cast<ElementId*>(object), number ? integer : json);
        }
        if (!json.IsObject()) return;
        Repetitions repetitions;
        for (const Reflection::Field field : type) {
            if (!m_fieldFilter(field)) continue;
            const TemporaryValueSetter<const std::string*> inField(m_fieldName, &field.getNameStd());
            // A field that the text does not have keeps its value, except for pointers to the
            // document or the current element. In an existing object even these stay if they are
            // set, unless a document is given.
            if (std::optional<Value> member = memberFor(field, cls, json, repetitions))
                convert(field.getSubObjectAddress(object), field.getType(), *member);
            else if (field.getType().isPointer())
                setToContext(field.getSubObjectAddress(object), field.getType(), /*keep=*/m_isReplacing);
        }
        type.runUnconditionalUpgrades(object);
    }

    void readCollection(const Reflection::Collection& collection, const Reflection::Type& type,
                        const Value& json) {
        const std::size_t firstReference = m_pendingReferences.size();
        // Resizing destroys the old elements, so what they own is taken out first. A fixed array
        // keeps its elements, and what they own is replaced as they are read.
        if (m_isReplacing && !collection.hasFixedSize()) keepElements(collection, type.getContainedType());
        const TemporaryValueSetter<bool> elementsAreNew(m_isReplacing,
                                                        m_isReplacing && collection.hasFixedSize());
        if (!collection.hasFixedSize()) collection.clearAndResize(json.Size());
        // Entered before its elements are read: if one of them throws, `readWhole` still finds the
        // collection and puts it in order.
        m_unorderedCollections.push_back({{collection.getEntry(), collection.getAddress()}, m_fieldName});
        const Reflection::Type contained = type.getContainedType();
        // For a fixed array of 3, a text with 5 values gives the first 3, and one with 2 leaves
        // the third element unchanged.
        for (auto element = collection.begin();
             element.getIndex() < std::min<std::size_t>(element.getSize(), json.Size()); ++element) {
            Value item = json[unsigned(element.getIndex())];
            convert(*element, contained, item);
        }
        if (m_pendingReferences.size() != firstReference) return; // its keys may be among them
        // With no new references, the collections inside this one have been taken off already, so
        // the last one is this.
        fixOrdering(m_unorderedCollections.back());
        m_unorderedCollections.pop_back();
    }

    // With `keep`, a pointer that is set stays unless a document is given for it.
    bool setToContext(void* slot, const Reflection::Type& type, bool keep = false) const {
        // True means that the pointer is settled and the JSON is not to be read for it.
        if (!type.isReference()) return false;
        keep = keep && isSet(type.asPointer(slot));
        const ARuntimeClass* const cls = type.getReferencedType().getRuntimeClass();
        if (isDocumentClass(cls)) {
            // A given document replaces whatever is there; without one the pointer becomes null
            // unless it is to be kept.
            if (m_document || !keep) type.getPointer(slot) = m_document;
            return true;
        }
        if (!m_currentElement || !isElementClass(cls)) return false;
        if (!keep) type.getPointer(slot) = m_elementClass->isDerivedFrom(cls) ? m_currentElement : nullptr;
        return true;
    }

    void readPointer(Reflection::Pointer pointer, Value& json) {
        if (!json.IsObject()) return replace(pointer, nullptr);
        if (isReference(json)) {
            const std::optional<int> number = wholeNumberIn(*json.findMember(referenceMember));
            if (!number) return reportUnresolved();
            // Put off until all objects are read; until then the pointer keeps its value.
            if (*number != noObjectNumber) m_pendingReferences.push_back({*number, pointer});
            return;
        }
        if (pointer.isReference()) return reportUnresolved(); // nothing would own the object

        const ARuntimeClass* const cls = classToCreate(pointer.getReferencedType(), json, m_document);
        // Created before the old object is given up, and assigned before its fields are read, so
        // that it has an owner if reading them throws.
        void* const object = cls->createObject();
        replace(pointer, object);
        if (!object) return dbgWarn(AString().format("Unable to instantiate '%s'", cls->getName()));
        if (const std::optional<Value> member = json.findMember(numberMember))
            if (const std::optional<int> number = wholeNumberIn(*member))
                m_objects.push_back({*number, object, cls, pointer.isShared()});
        const TemporaryValueSetter<bool> isNew(m_isReplacing, false);
        readObject(object, Reflection::Type(cls), json);
    }

    void resolveReferences() {
        std::map<int, const NumberedObject*> objectsById;
        // `emplace` keeps the first of several objects with one number. The pointers stay valid
        // since `m_objects` no longer grows.
        for (const NumberedObject& object : m_objects) objectsById.emplace(object.number, &object);
        std::set<int> unresolved;
        for (auto& [number, pointer] : m_pendingReferences) {
            const auto found = objectsById.find(number);
            if (found == objectsById.end() || !mayPointTo(pointer, *found->second)) {
                if (unresolved.insert(number).second) reportUnresolved();
                continue;
            }
            replace(pointer, found->second->address);
        }
    }

    static bool mayPointTo(const Reflection::Pointer& pointer, const NumberedObject& object) {
        // A reference may lead to any numbered object of a fitting class. A shared pointer takes a
        // share and so needs an object that shared pointers own; a sole owner would be a second
        // one and is refused.
        return (pointer.isReference() || (pointer.isShared() && object.isShared)) &&
               object.cls->isDerivedFrom(pointer.getReferencedType().getRuntimeClass());
    }

    // Declared before `m_removed` and so destroyed after it, as the removed objects are described
    // by these entries.
    std::map<const ARuntimeClass*, ADDEntry> m_ownerEntries; // of what is in m_removed
    RemovedEntries m_removed;
    bool m_isReplacing = false; // false in what the import itself has made

    ADocument* m_document;
    ElementIdReader m_elementIdReader;
    FieldFilter m_fieldFilter;
    int m_depth = 0;
    const std::string* m_fieldName = nullptr; // of the innermost object that is being read
    void* m_currentElement = nullptr;
    const ARuntimeClass* m_elementClass = nullptr;
    std::vector<NumberedObject> m_objects;
    std::vector<PendingReference> m_pendingReferences;   // only grows: assigning a Pointer writes through it
    std::vector<NamedCollection> m_unorderedCollections; // inner ones last
};

} // namespace

// Former texts have a member of the same name for each field of one name, derived classes first.
std::optional<Value> memberFor(const Reflection::Field& field, const ARuntimeClass* cls, const Value& object,
                               Repetitions& repetitions) {
    const std::string name = memberNameOf(cls, field), &formerName = field.getNameStd();
    if (name == formerName) {
        // Fields with a longer name may already have used up former members of this name; their
        // count is where this field's own member stands.
        const auto found = repetitions.find(name);
        const unsigned repetition = found == repetitions.end() ? 0 : found->second;
        if (name == typeMember) // the first one names the class, if there are two
            if (std::optional<Value> second = object.findMember(name, repetition + 1)) return second;
        return object.findMember(name, repetition);
    }
    if (std::optional<Value> member = object.findMember(name)) return member;
    unsigned& repetition = repetitions[formerName];
    // For two fields called a and the former text {"a": 1, "a": 2}, the field with the longer name
    // takes the 1, as a second member exists, and the other then finds the 2. If the text has only
    // one a, it is left for the field of the plain name.
    if (!object.findMember(formerName, repetition + 1)) return std::nullopt;
    return object.findMember(formerName, repetition++);
}

std::optional<int> wholeNumberIn(const Value& json) {
    if (json.IsInt()) return json.GetInt();
    const double number = json.GetDouble();
    const bool isWhole = json.IsDouble() && number == std::trunc(number);
    // The range is checked before the conversion, which is undefined for numbers that do not fit:
    // 3e9 gives null, 5e0 gives 5. Infinity fails here too, and NaN already fails the comparison
    // with its whole part.
    if (!isWhole || number < INT_MIN || number > INT_MAX) return std::nullopt;
    return int(number);
}

void defaultElementIdReader(ElementId& id, Value& json) {
    if (json.IsInt()) id = ElementId(json.GetInt());
}

Owner<AObject> fromJSON(Value& json, ADocument* document, ElementIdReader elementIdReader,
                        FieldFilter fieldFilter) {
    const ADDEntry rootEntry = makeRootEntry(AObject::s_GetARunTimeClass());
    // Read like a field that owns its object, so the text's "type" decides the class. If reading
    // throws, the half-read object is released with `root`.
    Owner<AObject> root;
    FromJSON(document, std::move(elementIdReader), std::move(fieldFilter))
        .readWhole(&root, Reflection::Type(&rootEntry), json);
    return root;
}

void fromJSON(AObject* object, Value& json, ADocument* document, ElementIdReader elementIdReader,
              FieldFilter fieldFilter) {
    // The actual class of `object` gives the fields; the class that the text names is not compared
    // with it.
    FromJSON(document, std::move(elementIdReader), std::move(fieldFilter))
        .readWhole(object, Reflection::Type(AObject::s_GetARunTimeClass()).getActualType(object), json);
}

void fromJSON(void* address, const Reflection::Type& type, Value& json) {
    FromJSON(nullptr, defaultElementIdReader, shouldSerializeField).readWhole(address, type, json);
}

const ARuntimeClass* getClassByPersistentName(const char* name, ADocument* document) {
    if (const ARuntimeClass* const cls = dictionaryAnalysis().getRuntimeClassForPersistentName(name))
        return cls;
    // A name that the dictionary does not know is taken as the GUID of a schema class, looked up
    // in the document if there is one.
    const GUIDvalue guid{AString(name)};
    if (guid.isNull()) return nullptr;
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    return document ? schemas.findClassInDocument(guid, document)
                    : schemas.findClass(guid, DataAccessTokenBase());
}

} // namespace JSON
