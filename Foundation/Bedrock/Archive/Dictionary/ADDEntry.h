// One persistent field of a class: its name, its place in the object, its type, and the objects that walk and
// store its elements. Entries are made by DD_ENTRY (DefinePersistent.h) or `makeFieldEntry` (FieldTraits.h).
//
// An entry holds standard strings, so keep entries in a `std::vector` and not in an `Arr`.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"
#include "Bedrock/Core/Text/AString.h"

#include <functional>
#include <memory>
#include <string>

class ARuntimeClass;
class ClassUpgradeContext;
class ContainerManager;
class FieldSerializer;
struct COWPtrType;

using COWPtrVisit = std::function<void(void** pointer, const COWPtrType& type)>;

class FieldDescription {
public:
    FieldDescription() = default;
    FieldDescription(const AString& name, unsigned offset, FieldType type)
        : m_name(name), m_offset(offset), m_type(type) {}

    const AString& getName() const { return m_name; }
    unsigned getFieldOffset() const { return m_offset; } // bytes from the start of the object
    FieldType getFieldDetails() const { return m_type; }
    FieldType& getFieldDetailsForWrite() { return m_type; }
    void setOffset(unsigned offset) { m_offset = offset; }

protected:
    AString m_name;
    unsigned m_offset = 0;
    FieldType m_type;
};

// Hands the stored value of a field that a class no longer has to the loaded object.
class OnDetachedFieldBase {
public:
    virtual ~OnDetachedFieldBase() = default;
    // May move from `value`.
    virtual void operator()(void* object, void* value, const ClassUpgradeContext& context) const = 0;
    virtual OnDetachedFieldBase* clone() const = 0;
};

template <class Object, class Value> class OnDetachedField final : public OnDetachedFieldBase {
public:
    using Function = void (*)(Object& object, Value& value, const ClassUpgradeContext& context);

    explicit OnDetachedField(Function function) : m_function(function) {}
    void operator()(void* object, void* value, const ClassUpgradeContext& context) const override {
        m_function(*static_cast<Object*>(object), *static_cast<Value*>(value), context);
    }
    OnDetachedFieldBase* clone() const override { return new OnDetachedField(*this); }

private:
    Function m_function;
};

struct ADDEntryOptions_ {
    bool secondOwner = false; // makes an owner an `APointerType::ConstructedOwner`
    bool nonsaved = false;
    bool noncopied = false;
};

class ADDEntry : public FieldDescription {
public:
    static constexpr int s_maxNameLength = 63; // in bytes of UTF-8

    using UpgradeFn = void (*)(void* object, const void* value, int storedSchema, const ADDEntry* entry);
    using VisitCOWPtrsFn = void (*)(const void* field, const COWPtrVisit& visit);

    ADDEntry();
    // These three raise `Archive::InvalidDD` as `Checkup` does. The class of the elements is given by its
    // record, or by its persistent name, which is resolved on first use. The elements of a typedef are
    // described by a sub-entry, which must outlive the entry unless it is shared.
    ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
             const FieldSerializer* serializer, const ARuntimeClass* refClass);
    ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
             const FieldSerializer* serializer, const char* className);
    ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
             const FieldSerializer* serializer, const ADDEntry* subEntry);
    ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
             std::shared_ptr<const ADDEntry> subEntry);

    // Copies with one change each. The entry takes ownership of the handler; `delta` is added to the offset.
    ADDEntry(const ADDEntry& other, const ADDEntryOptions_& options);
    ADDEntry(const ADDEntry& other, OnDetachedFieldBase* handler);
    ADDEntry(const ADDEntry& other, UpgradeFn upgrade);
    ADDEntry(const ADDEntry& other, Int64 delta);

    ADDEntry(const ADDEntry&);
    ADDEntry(ADDEntry&&) noexcept;
    ADDEntry& operator=(const ADDEntry&);
    ADDEntry& operator=(ADDEntry&&) noexcept;
    ~ADDEntry();

    // Raises `Archive::InvalidDD` for a name that is empty or too long, a pointer to a plain value or to a
    // typedef, and a typedef without sub-entry.
    void Checkup() const;

    const FieldDescription& getDescription() const { return *this; }
    const std::string& getNameStd() const { return m_nameStd; }
    // Takes a name of any length. Only for the entries of a schema's class, whose names no archive stores.
    void setUnstoredName(const AString& name);
    void setFieldOffset(unsigned offset) { setOffset(offset); }

    ADataType getDataType() const { return m_type.getDataType(); }
    APointerType getPointerType() const { return m_type.getPointerType(); }
    // Also notes in the journal if the manager disagrees; `getFieldDetails().getCollType()` is quicker.
    ACollType getCollType() const;
    bool IsCollType() const { return m_type.IsCollType(); }
    bool IsPtrType() const { return m_type.IsPtrType(); }
    bool IsOwner() const { return IsPtrType() && getPointerType() != APointerType::Plain; }
    bool IsRecursive() const { return m_type.IsRecursive(); }
    bool IsEmbeddedObject() const { return innermostEntry().m_type.IsEmbeddedObject(); }
    bool IsStorable() const { return !m_type.hasFlag(FieldFlag::Nonsaved); }

    const ADDEntry* getSubEntry() const { return m_subEntry.get(); } // null unless a typedef
    // This entry, or the last of its sub-entries.
    const ADDEntry& innermostEntry() const {
        const ADDEntry* entry = this;
        while (entry->IsRecursive()) entry = entry->getSubEntry();
        return *entry;
    }

    // The class of the innermost elements; a pseudo class for plain values. Raises `Archive::InvalidDD` if no
    // class has the name. Thread-safe. The module of a class that was found by name stays loaded.
    const ARuntimeClass* GetRefClass() const {
        const ARuntimeClass* const known = getRefClassRaw();
        return known ? known : resolveRefClass();
    }
    // Null while the class is not resolved.
    const ARuntimeClass* getRefClassRaw() const { return __atomic_load_n(&m_refClass, __ATOMIC_ACQUIRE); }
    // The persistent name of that class; empty if the entry has neither a name nor a record for it.
    const char* getRefClassName() const;
    // Names another class; null changes nothing. With `mustBeClass`, any other data type is a fatal
    // diagnostic.
    void setRefClassName(const char* name, bool mustBeClass);
    void setRefClass(const ARuntimeClass* cls) { m_refClass = cls; }

    const ContainerManager* getContainerManager() const { return m_manager; }
    void setContainerManager(const ContainerManager* manager) { m_manager = manager; }
    void removeContainerManager() { m_manager = nullptr; }
    const FieldSerializer* getFieldSerializer() const { return m_serializer; } // null unless plain

    // The `COWPtr`s in the field of an object. Only the entries that DD_ENTRY makes know them, and not those
    // of pairs or sub-entries.
    bool holdsCOWPtrs() const { return m_visitCOWPtrs; }
    void visitCOWPtrs(const void* field, const COWPtrVisit& visit) const { m_visitCOWPtrs(field, visit); }
    void setCOWPtrs(VisitCOWPtrsFn visit) { m_visitCOWPtrs = visit; }

    // In memory, in bytes. The elements of a typedef have a size only if they are fixed arrays: a fatal
    // diagnostic otherwise.
    std::size_t sizeOfElement() const;
    std::size_t sizeOfField() const;
    std::size_t alignmentOfField() const;

    // Results of the dictionary analysis. A blobbable field may be part of a run that is copied as raw bytes.
    bool isBlobbable() const { return m_isBlobbable; }
    void setBlobbable(bool isBlobbable) const { m_isBlobbable = isBlobbable; }
    // Whether walks may follow this owner at once; set on the innermost entry. It is kept out of the type
    // word, which other threads may be reading while the analysis runs.
    bool isDepthFirst() const { return m_isDepthFirst; }
    void setDepthFirst(bool isDepthFirst) const { m_isDepthFirst = isDepthFirst; }
    // Whether all elements of this field of an object may be copied as one block of raw bytes.
    // `embeddedAllowed`: the class of embedded elements is blobbable as a whole.
    static bool isBlobbable(bool embeddedAllowed, const ADDEntry* entry, const ContainerManager* manager,
                            void* field);

    // For entries of a detached table: the handler takes precedence over the function. Either may be absent.
    const OnDetachedFieldBase* getOnDetachedField() const { return m_onDetachedField.handler.get(); }
    void upgFld(void* object, const void* value, int storedSchema) const {
        if (m_upgrade) m_upgrade(object, value, storedSchema, this);
    }

private:
    struct ClonedHandler {
        ClonedHandler() = default;
        ClonedHandler(const ClonedHandler& other)
            : handler(other.handler ? other.handler->clone() : nullptr) {}
        ClonedHandler(ClonedHandler&&) = default;
        ClonedHandler& operator=(const ClonedHandler& other) { return *this = ClonedHandler(other); }
        ClonedHandler& operator=(ClonedHandler&&) = default;

        std::unique_ptr<OnDetachedFieldBase> handler;
    };

    ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
             const FieldSerializer* serializer);
    const ARuntimeClass* resolveRefClass() const;

    const ContainerManager* m_manager = nullptr;
    const FieldSerializer* m_serializer = nullptr;
    mutable const ARuntimeClass* m_refClass = nullptr;
    std::shared_ptr<const ADDEntry> m_subEntry;
    mutable bool m_isBlobbable = false;
    mutable bool m_isDepthFirst = false;
    std::string m_nameStd;
    std::string m_refClassName;
    UpgradeFn m_upgrade = nullptr;
    VisitCOWPtrsFn m_visitCOWPtrs = nullptr;
    ClonedHandler m_onDetachedField;
};

// The entry "_" through which the root object of an archive or a walk is reached: an owner of `rootClass`.
ADDEntry makeRootEntry(const ARuntimeClass* rootClass);
