// What the block of BEDROCK_DEFINE_PERSISTENT says about its class. DefinePersistent.h has an example.
#pragma once

#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"
#include "Bedrock/Archive/Dictionary/COWPtrFields.h"
#include "Bedrock/Core/Life/AObject.h"

#include <bit>

// Changes the entry of the field that was listed last.
class FieldOptions {
public:
    explicit FieldOptions(ADDEntry& entry) : m_entry(entry) {}

    FieldOptions& nonsaved();  // walked and copied, but not stored
    FieldOptions& noncopied(); // left out of copies of the structure
    // Has the container walked by this manager, which may check what is loaded. It must outlive the class.
    FieldOptions& managedBy(const ContainerManager* manager);

    // Each of these is a fatal diagnostic for a field of another type.
    FieldOptions& constructedOwner(); // an `Owner` whose object the constructor makes
    FieldOptions& asOwner();          // a pointer of another kind that files know as an owner
    FieldOptions& asLong();           // 32-bit integers that files know as "long"

private:
    ADDEntry& m_entry;
};

namespace DDImpl {

// The part of a description that does not depend on the class.
class ClassLayout {
public:
    // Lists an entry that was made by hand.
    FieldOptions add(ADDEntry entry);
    // Exempts the class from the check of its field order.
    void allowMultipleBlobs() { m_allowMultipleBlobs = true; }
    // Replaces the default template.
    void propertyTemplate(Owner<PropertyTemplate>&& propertyTemplate);

protected:
    friend class ClassRegistration;

    struct DetachedValue {
        std::size_t size;
        std::size_t alignment;
        void (*construct)(void* place);
        void (*destroy)(void* value);
    };

    ClassLayout(std::size_t alignment, std::ptrdiff_t baseOffset);
    ClassLayout(const ClassLayout&) = delete;
    ~ClassLayout();

    FieldOptions addField(const char* name, std::ptrdiff_t offset, PairSerialization::EntryMaker makeEntry);
    FieldOptions addDetached(const char* name, PairSerialization::EntryMaker makeEntry,
                             const DetachedValue& value, const OnDetachedFieldBase& handler);

    ADDUpgraders m_upgraders;

private:
    std::size_t m_alignment;
    std::ptrdiff_t m_baseOffset;
    bool m_allowMultipleBlobs = false;
    std::vector<ADDEntry> m_entries;
    std::vector<ADDEntry> m_detachedEntries;
    std::vector<DetachedValue> m_detachedValues;
    std::size_t m_detachedSize = 0;
    Owner<PropertyTemplate> m_propertyTemplate;
};

// Owns the table of one class, and keeps the class in the registry, while its module is loaded. When the
// process ends, both stay, for threads that go on.
class ClassRegistration {
public:
    using Describe = void (*)(ClassRegistration& registration);

    // A mistake in the description is printed with the name of the class before its exception passes on.
    ClassRegistration(ARuntimeClass* cls, int schema, Describe describe);
    ClassRegistration(const ClassRegistration&) = delete;
    ~ClassRegistration();

    // Called by `describe`, once. Takes the content of the layout.
    void adopt(ClassLayout& layout);

private:
    struct Tables;

    ARuntimeClass* m_class;
    int m_schema;
    std::unique_ptr<Tables> m_tables;
};

} // namespace DDImpl

template <class T> class ClassDescription : public DDImpl::ClassLayout {
public:
    // What DD_ENTRY calls. The member may belong to a base class that is not persistent itself.
    template <class Field, class Holder> FieldOptions field(const char* name, Field Holder::* member) {
        static_assert(!std::is_const_v<Field>, "a const member cannot be loaded");
        static_assert(!std::is_base_of_v<Holder, typename T::RecordedBase>,
                      "this member belongs to the persistent base class, which lists it");
        // A pointer to a data member is represented by the member's offset.
        return addField(name, std::bit_cast<std::ptrdiff_t>(static_cast<Field T::*>(member)),
                        DDImpl::makeMemberEntry<Field>);
    }

    // A field that older files hold and the class no longer has. After the whole graph is loaded, `upgrade`
    // receives its value, and may move from it. It is not called for a file without the field. The upgrades
    // of other objects may still have to run, but not those of the value.
    //
    // `upgrade` should leave in the value what it does not take over: pointers to that then become null. If
    // it destroys an object that others point to, these pointers dangle. When a field moves to a base class,
    // its `detached` lines have to move, too.
    template <class Value>
    FieldOptions detached(const char* name, typename OnDetachedField<T, Value>::Function upgrade) {
        struct Holder { // also for arrays
            Value value;
        };
        static_assert(alignof(Value) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
        return addDetached(name, makeFieldEntry<Value>,
                           {sizeof(Value), alignof(Value), [](void* place) { ::new (place) Holder(); },
                            [](void* value) { static_cast<Holder*>(value)->~Holder(); }},
                           OnDetachedField<T, Value>(upgrade));
    }

    // Runs for objects stored with a schema number in the range, which must end below the present one. New
    // code should register a class upgrade with a GUID instead. An old object gets no upgrades of a base
    // class that its file did not have for it: the derived class converts what has moved there.
    void upgrader(unsigned lowestSchema, unsigned highestSchema,
                  void (*upgrade)(T& object, const ClassUpgradeContext& context)) {
        m_upgraders.upgraders.push_back(
            {.highestSchema = highestSchema,
             .lowestSchema = lowestSchema,
             .functor = [upgrade](void* object, const ClassUpgradeContext& context) {
                 upgrade(*static_cast<T*>(object), context);
             }});
    }
    // Runs for every loaded object, whatever its schema number, but not for a base class that the object's
    // class did not have yet when the file was saved.
    void afterLoad(void (*finish)(T& object, int storedSchema)) {
        m_upgraders.wholeClass = [finish](void* object, int schema) {
            finish(*static_cast<T*>(object), schema);
        };
    }

private:
    friend struct DDImpl::ClassAccess<T>;
    explicit ClassDescription(std::ptrdiff_t baseOffset) : ClassLayout(alignof(T), baseOffset) {}
};

// A friend of the class, so that its constructor and destructor may be private.
template <class T> struct DDImpl::ClassAccess {
    using Base = typename T::RecordedBase;
    static_assert(std::is_same_v<typename T::RecordedClass, T>,
                  "the class must name itself in its declaration");
    static_assert(std::is_base_of_v<AObject, T> == std::is_base_of_v<AObject, Base>,
                  "a class derived from AObject states BEDROCK_PERSISTENT with its base class");

    static void* create() {
        if constexpr (std::is_abstract_v<T>)
            return nullptr;
        else
            return new (WithFill{}) T;
    }
    static void destroy(void* object) { delete static_cast<T*>(object); }

    static void describe(ClassRegistration& registration) {
        ClassDescription<T> description(baseOffset());
        T::_describe(description);
        registration.adopt(description);
    }

private:
    static std::ptrdiff_t baseOffset() {
        if constexpr (std::is_void_v<Base>) {
            return 0;
        } else {
            static_assert(
                requires(Base* base) { static_cast<T*>(base); }, "the base class must not be virtual");
            constexpr std::ptrdiff_t anyAddress = 0x10000; // the conversion reads no memory
            return std::bit_cast<std::ptrdiff_t>(static_cast<Base*>(std::bit_cast<T*>(anyAddress))) -
                   anyAddress;
        }
    }
};
