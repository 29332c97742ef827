// What brings an object that was loaded from an older file up to date. After the whole graph is read, each
// class level of an object, base first, receives: the values of its detached fields, its version upgraders,
// and the class upgrades whose GUID the file does not list. Objects are upgraded one after another, the last
// stored first, each completely. So an upgrade finds what its object alone owns complete, and must not rely
// on the renamed fields of others.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

#include <functional>
#include <vector>

class ADDTable;
class AObject;
class ARuntimeClass;
class Element;
class PersistentClass;

// The application's element on whose behalf a load upgrades objects; may be null.
class DocUpgradeKey {
public:
    constexpr DocUpgradeKey() = default;
    explicit constexpr DocUpgradeKey(Element* element) : m_element(element) {}

    Element* getElement() const { return m_element; }
    friend bool operator==(DocUpgradeKey, DocUpgradeKey) = default;

private:
    Element* m_element = nullptr;
};

class ClassUpgradeContext {
public:
    // Made by the archive: `storedClass` is the class level that is being upgraded.
    ClassUpgradeContext(void* topObject, const ARuntimeClass* topClass, const PersistentClass* storedClass,
                        DocUpgradeKey key)
        : m_topObject(topObject), m_topClass(topClass), m_storedClass(storedClass), m_key(key) {}

    // The schema number that the class had when the file was written.
    int getFromSchema() const;
    // The root object of the load; null unless it is an `AObject`.
    AObject* getTopLevelAObject() const;
    // Throws `InternalException` for the null GUID.
    bool upgradeRanBeforeDocumentWasLastSaved(const GUIDvalue& upgrade) const;
    DocUpgradeKey getDocUpgradeKey() const { return m_key; }

private:
    void* m_topObject;
    const ARuntimeClass* m_topClass;
    const PersistentClass* m_storedClass;
    DocUpgradeKey m_key;
};

using UpgradeFunctor = std::function<void(void* object, const ClassUpgradeContext& context)>;

// Runs for objects whose stored schema number lies in a range: its function or, without one, its functor.
struct ADDUpgrader {
    static constexpr std::uint32_t s_allSchemas = 0xFFFFFFFF; // as `highestSchema`, with `lowestSchema` 0

    void (*function)(void* object) = nullptr;
    std::uint32_t highestSchema = s_allSchemas;
    std::uint32_t lowestSchema = 0;
    UpgradeFunctor functor = {};

    bool appliesTo(int storedSchema) const {
        return lowestSchema <= std::uint32_t(storedSchema) && std::uint32_t(storedSchema) <= highestSchema;
    }
};

struct ADDUpgraders {
    std::function<void(void* object, int storedSchema)> wholeClass = {}; // see ClassDescription::afterLoad
    std::vector<ADDUpgrader> upgraders = {};
};

// The fields that older files hold and the class no longer has. They are loaded into a block of their own,
// whose layout the table describes, and handed to the object by their entries.
class ADetached {
public:
    ADetached(std::function<void*()> create, std::function<void(void* block)> destroy, const ADDTable* table)
        : m_create(std::move(create)), m_destroy(std::move(destroy)), m_table(table) {}

    // Both raise `Archive::InvalidDD` if the function is absent.
    void* create() const;
    void destroy(void* block) const;
    const ADDTable* getTable() const { return m_table; }

private:
    std::function<void*()> m_create;
    std::function<void(void*)> m_destroy;
    const ADDTable* m_table;
};

namespace DDImpl {

// An upgrade that files know by its GUID. The object callback takes precedence; a null upgrade has neither.
struct ClassUpgrade {
    GUIDvalue guid;
    const ARuntimeClass* runtimeClass = nullptr;
    std::function<void(void* object)> objectCallback = {};
    UpgradeFunctor contextCallback = {};
};

} // namespace DDImpl
