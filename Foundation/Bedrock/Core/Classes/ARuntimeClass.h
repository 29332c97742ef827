// The run-time record of a class, and the registry of all records.
//
// A record is one constant-initialised object in the source file of its class: its names, size and base class
// can be used before any initialiser has run. Its dictionary table appears, and the registry finds it, once
// the initialisers of that file have run. It leaves the registry when its module is unloaded.
#pragma once

#include "Bedrock/Core/Classes/DetachedVTable.h"
#include "Bedrock/Core/Classes/Persistent.h"

#include <atomic>
#include <cstdint>
#include <type_traits>
#include <typeinfo>

class ADDEntry;
class ADDTable;
class AString;
class ESSchema;
class PropertyTemplate;
template <class T> class Owner;

// All but the last two are results of the dictionary analysis.
enum class ClassFlag : std::uint32_t {
    Referenceable = 0x1, // plain or reference-counted pointers may point to its objects
    Forgettable = 0x2,
    PointerFree = 0x4,
    KindOfAObject = 0x8,
    ByteCounted = 0x10,
    KindOfA3PartyObject = 0x20,
    HoldsPointers = 0x40,
    PseudoClass = 0x80, // stands for a plain data type
    Renamed = 0x100,    // files know it under another name than the code does
};

class ARuntimeClass {
public:
    using CreateFn = void* (*)();
    using DestroyFn = void (*)(void* object);
    using BaseFn = const ARuntimeClass* (*)();

    // The names are not copied.
    struct Members {
        const char* runtimeName = nullptr;
        const std::type_info* type = nullptr;
        const char* persistentName = nullptr; // only if it differs
        int size = 0;
        std::uint16_t mfcSchema = 0;
        CreateFn create = nullptr;
        BaseFn getBase = nullptr;
        DestroyFn destroy = nullptr;
        bool isPseudoClass = false;
    };

    constexpr ARuntimeClass() = default;
    explicit constexpr ARuntimeClass(const Members& members)
        : m_members(members),
          m_flags(s_initialFlags | (members.isPseudoClass ? std::uint32_t(ClassFlag::PseudoClass) : 0) |
                  (members.persistentName ? std::uint32_t(ClassFlag::Renamed) : 0)) {}
    ARuntimeClass(const ARuntimeClass&) = delete;
    ARuntimeClass& operator=(const ARuntimeClass&) = delete;
    ~ARuntimeClass() { unregister(); }

    const char* getClassRuntimeName() const { return m_members.runtimeName; }
    // The name under which objects of the class are stored.
    const char* getClassPersistentName() const;
    // The same, also if an older class has taken the name that this one was given.
    const char* getGivenPersistentName() const {
        return m_members.persistentName ? m_members.persistentName : m_members.runtimeName;
    }
    AString getName() const;
    AString getPersistentName() const;
    // With its namespaces, if the class is declared in C++.
    AString getQualifiedName() const;
    // "<NULL>" for a record without a name, and when called on a null pointer.
    const char* GetDebugName() const;

    int getSize() const { return m_members.size; }
    void setSize(int size) { m_members.size = size; }
    std::uint16_t getMFCSchema() const { return m_members.mfcSchema; }
    // The class's own fields; null for a class that is never stored.
    const ADDTable* getDDTable() const { return m_ddTable; }
    // The field of this class or, failing that, of the nearest base class; null if there is none.
    const ADDEntry* getDDEntry(const AString& name) const;
    // The offset of the reference count that this class or a base class lists among its fields; -1 if none
    // does.
    int getRefCountOffset() const;
    PropertyTemplate* getPropertyTemplate() const; // may be null
    // Set for the classes that extensible storage makes at run time.
    ESSchema* getESSchema() const { return m_esSchema; }
    DetachedVTable* getDetachedVTable() const { return &m_detachedVTable; }

    const ARuntimeClass* getBaseClass() const { return m_members.getBase ? m_members.getBase() : nullptr; }
    // True also for the class itself; false when called on a null pointer.
    bool isDerivedFrom(const ARuntimeClass* base) const;

    // Atomic: while the dictionary analysis sets some flags, other threads may read the rest.
    bool hasFlag(ClassFlag flag) const {
        return (std::atomic_ref(m_flags).load(std::memory_order_relaxed) & std::uint32_t(flag)) != 0;
    }
    void setFlag(ClassFlag flag, bool isSet = true) const {
        if (isSet)
            std::atomic_ref(m_flags).fetch_or(std::uint32_t(flag), std::memory_order_relaxed);
        else
            std::atomic_ref(m_flags).fetch_and(~std::uint32_t(flag), std::memory_order_relaxed);
    }

    // Returns a default-constructed object for `destroyObject`; null if the class is abstract or never
    // stored.
    void* createObject() const;
    // A fatal diagnostic for a class without a destroy function.
    void destroyObject(void* object) const;
    DestroyFn getDestroyFn() const { return m_members.destroy; }
    // Installs what `createObject` calls for the class of a schema.
    static void setSchemaObjectFactory(void* (*createForDD)(ESSchema* schema));

    // The registered classes, newest first. No module may be loaded or unloaded during such a walk:
    //     for (auto* c = ARuntimeClass::getNewestARuntimeClass(); c; c = c->getNextARuntimeClass())
    static const ARuntimeClass* getNewestARuntimeClass();
    const ARuntimeClass* getNextARuntimeClass() const { return m_olderClass; }

    // Both are thread-safe and linear in the number of classes. They return null, after a warning unless
    // `quiet`, if no class has the name. The first also accepts the run-time name of a renamed class.
    static const ARuntimeClass* findClassByPersistentName(const char* name, bool quiet);
    static const ARuntimeClass* findClassByRuntimeName(const char* name, bool quiet);

    // Takes the record out of the registry, and makes it forget its table and its property template. Does
    // nothing for a static record when the process ends, since other threads may go on using it.
    void unregister();

private:
    friend class ARuntimeClassInit;
    friend class ARuntimeClassMemberInit;
    friend class DDImpl::ClassRegistration;

    static constexpr std::uint32_t s_initialFlags =
        std::uint32_t(ClassFlag::Forgettable) | std::uint32_t(ClassFlag::PointerFree);

    void link();

    Members m_members;
    mutable std::uint32_t m_flags = s_initialFlags;
    const ADDTable* m_ddTable = nullptr;
    const Owner<PropertyTemplate>* m_propertyTemplate = nullptr;
    ESSchema* m_esSchema = nullptr;
    ARuntimeClass* m_olderClass = nullptr;
    ARuntimeClass* m_newerClass = nullptr;
    mutable DetachedVTable m_detachedVTable;
};

// Fills the record of a class that is made at run time. What the pointers lead to must outlive the record.
class ARuntimeClassMemberInit {
public:
    ARuntimeClassMemberInit(ARuntimeClass* cls, const char* runtimeName, int size, std::uint16_t mfcSchema,
                            ARuntimeClass::CreateFn create, ARuntimeClass::BaseFn getBase,
                            ARuntimeClass::DestroyFn destroy, const ADDTable* table,
                            const Owner<PropertyTemplate>* propertyTemplate, bool pseudoClass,
                            bool newDetachedVTable);
};

// Enters a record into the registry, until the record is destroyed. Entering it again changes nothing.
class ARuntimeClassInit {
public:
    explicit ARuntimeClassInit(ARuntimeClass* cls) : ARuntimeClassInit(cls, nullptr, nullptr, nullptr) {}
    // Given both names, the class is stored under the second, unless a renamed class has that one already (in
    // any letter case). This and an equal run-time name of a renamed class are warnings. The class of a
    // schema is not entered: no name finds it.
    ARuntimeClassInit(ARuntimeClass* cls, const char* runtimeName, const char* persistentName,
                      ESSchema* schema);
};

namespace DDImpl {

template <class Class> const ARuntimeClass* recordOfBase() {
    using Base = typename Class::RecordedBase;
    if constexpr (std::is_void_v<Base>) {
        return nullptr;
    } else {
        static_assert(std::is_base_of_v<Base, Class> && !std::is_same_v<Base, Class>,
                      "the declared base is not a base class");
        return Base::s_GetARunTimeClass();
    }
}

} // namespace DDImpl

// The counterpart of BEDROCK_RUNTIME_CLASS, in one source file: BEDROCK_DEFINE_RUNTIME_CLASS(OptionsBundle);
#define BEDROCK_DEFINE_RUNTIME_CLASS(Class)                                                                  \
    BEDROCK_DEFINE_CLASS_MEMBERS(Class, .size = sizeof(Class), .getBase = &Class::getBaseClass)              \
    static const ARuntimeClassInit BEDROCK_JOIN(g_classInit, __COUNTER__)(&Class::_runtimeClass)

#define BEDROCK_DEFINE_CLASS_MEMBERS(Class, ...)                                                             \
    constinit ARuntimeClass Class::_runtimeClass(                                                            \
        {.runtimeName = #Class, .type = &typeid(Class), __VA_ARGS__});                                       \
    const ARuntimeClass* Class::s_GetARunTimeClass() { return &_runtimeClass; }                              \
    const ARuntimeClass* Class::getBaseClass() { return DDImpl::recordOfBase<Class>(); }
#define BEDROCK_JOIN(a, b) BEDROCK_JOIN_EXPANDED(a, b)
#define BEDROCK_JOIN_EXPANDED(a, b) a##b
