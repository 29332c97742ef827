/*
 * Keeps the class records in a doubly linked chain, newest first, and finds them by runtime or
 * persistent name. `ARuntimeClassMemberInit` fills in a record, and `ARuntimeClassInit` gives it
 * its names and links it, or attaches a schema instead. The names must be in place before `link`,
 * which decides from them whether the record is marked as renamed. The mutex guards the chain and
 * is not recursive, so a function that takes it must not be called with it held.
 */
#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/ExitWatch.h"

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <cxxabi.h>
#include <memory>
#include <mutex>

namespace {

// The chain is the whole registry, so a record that leaves it leaves no name behind.
constinit std::mutex g_chainMutex;
// The head of the chain, from which `m_olderClass` leads to the oldest record. It is initialised
// at compile time, so records can link themselves from static constructors in any order.
constinit ARuntimeClass* g_newest = nullptr;

constinit std::atomic<void* (*)(ESSchema*)> g_createForSchema = nullptr;

using NameOf = const char* (ARuntimeClass::*)() const;

// The caller must hold `g_chainMutex`. Unlike the search in `findClassByRuntimeName`, this one
// ignores case and sees only records marked as renamed.
const ARuntimeClass* findRenamedClass(NameOf nameOf, const char* name) {
    const AString wanted(name);
    for (const ARuntimeClass* cls = g_newest; cls; cls = cls->getNextARuntimeClass())
        if (cls->hasFlag(ClassFlag::Renamed) && wanted.compareNoCase(AString((cls->*nameOf)())) == 0)
            return cls;
    return nullptr;
}

} // namespace

const char* ARuntimeClass::getClassPersistentName() const {
    // A class that was not renamed persists under its runtime name, which may be null.
    if (!m_members.runtimeName || !hasFlag(ClassFlag::Renamed)) return m_members.runtimeName;
    if (m_members.persistentName) return m_members.persistentName;
    dbgWarn(
        AString().format("Class %s was renamed 'renamed' but does not know its persistent name", getName()));
    return m_members.runtimeName;
}

AString ARuntimeClass::getName() const { return getClassRuntimeName(); }

AString ARuntimeClass::getPersistentName() const { return getClassPersistentName(); }

AString ARuntimeClass::getQualifiedName() const {
    if (!m_members.type) return getName();
    // The demangler allocates with `malloc`, hence `free`, and returns null for a name it cannot
    // read. "N3foo3BarE" becomes "foo::Bar".
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(m_members.type->name(), nullptr, nullptr, nullptr), std::free);
    return name ? AString(name.get()) : getName();
}

const char* ARuntimeClass::GetDebugName() const {
    const ARuntimeClass* const self = this;
    return self && m_members.runtimeName ? m_members.runtimeName : "<NULL>";
}

PropertyTemplate* ARuntimeClass::getPropertyTemplate() const {
    // The record points to the owner and not to the template, so a template that is created after
    // the record was filled in is found too.
    return m_propertyTemplate ? m_propertyTemplate->get() : nullptr;
}

bool ARuntimeClass::isDerivedFrom(const ARuntimeClass* base) const {
    // A class counts as derived from itself. A null `base` gives false, since the loop ends before
    // comparing null.
    for (const ARuntimeClass* cls = this; cls; cls = cls->getBaseClass())
        if (cls == base) return true;
    return false;
}

void* ARuntimeClass::createObject() const {
    if (!m_esSchema) return m_members.create ? m_members.create() : nullptr;
    // A schema takes precedence over the record's own create function. `setSchemaObjectFactory`
    // must have been called before the first object of such a class is created.
    return g_createForSchema.load()(m_esSchema);
}

void ARuntimeClass::destroyObject(void* object) const {
    if (m_members.destroy)
        m_members.destroy(object);
    else
        dbgCrash("Objects of class %s cannot be destroyed through their class record\n", GetDebugName());
}

void ARuntimeClass::setSchemaObjectFactory(void* (*createForDD)(ESSchema*)) {
    g_createForSchema = createForDD;
}

const ARuntimeClass* ARuntimeClass::getNewestARuntimeClass() {
    const std::lock_guard lock(g_chainMutex);
    return g_newest;
}

const ARuntimeClass* ARuntimeClass::findClassByPersistentName(const char* name, bool quiet) {
    if (name) {
        const std::lock_guard lock(g_chainMutex);
        // A class with runtime name "B" and persistent name "A" is found here by "A". A search for
        // "B" finds it below, as it does a class that was not renamed.
        if (const ARuntimeClass* const cls = findRenamedClass(&ARuntimeClass::getClassPersistentName, name))
            return cls;
    }
    // Reached with the mutex released, because the called function locks it again.
    return findClassByRuntimeName(name, quiet);
}

const ARuntimeClass* ARuntimeClass::findClassByRuntimeName(const char* name, bool quiet) {
    if (name && *name) {
        const std::lock_guard lock(g_chainMutex);
        // The walk starts at the newest record, so of several with the same runtime name the last
        // one linked is found.
        for (const ARuntimeClass* cls = g_newest; cls; cls = cls->m_olderClass)
            if (cls->m_members.runtimeName && std::strcmp(cls->m_members.runtimeName, name) == 0) return cls;
    }
    if (!quiet) dbgWarn(AString().format("Can't find ARuntimeClass for %s", AString(name)));
    return nullptr;
}

void ARuntimeClass::link() {
    const bool isRenamed = m_members.runtimeName && m_members.persistentName;
    bool isPersistentNameTaken = false;
    bool isRuntimeNameTaken = false;
    {
        const std::lock_guard lock(g_chainMutex);
        // A linked record either has a newer neighbour or is the head itself, so linking twice
        // does nothing.
        if (m_newerClass || g_newest == this) return;
        // The searches come before the record joins the chain, so it cannot find itself.
        if (isRenamed) {
            isPersistentNameTaken =
                findRenamedClass(&ARuntimeClass::getClassPersistentName, m_members.persistentName);
            isRuntimeNameTaken = findRenamedClass(&ARuntimeClass::getClassRuntimeName, m_members.runtimeName);
        }
        // If the persistent name is taken, this record goes unmarked and the earlier one keeps the
        // name. A taken runtime name only leads to a warning.
        setFlag(ClassFlag::Renamed, isRenamed && !isPersistentNameTaken);
        m_olderClass = g_newest;
        if (g_newest) g_newest->m_newerClass = this;
        g_newest = this;
    }
    const platform::ExitWatch watch(this);
    // The findings were noted under the lock, and the warnings follow once it is released.
    if (isPersistentNameTaken)
        dbgWarn(AString().format("Multiple classes with the same persistent name \"%s\"!",
                                 m_members.persistentName));
    if (isRuntimeNameTaken)
        dbgWarn(
            AString().format("Multiple classes with the same runtime name \"%s\"!", m_members.runtimeName));
}

void ARuntimeClass::unregister() {
    if (platform::isKeptAtExit(this)) return; // for threads that go on
    const std::lock_guard lock(g_chainMutex);
    // With C, B and A from newest to oldest, removing B leaves C as the head and joins C and A to
    // each other. For a record that was never linked, these three steps change nothing.
    if (g_newest == this) g_newest = m_olderClass;
    if (m_olderClass) m_olderClass->m_newerClass = m_newerClass;
    if (m_newerClass) m_newerClass->m_olderClass = m_olderClass;
    // Cleared links let `link` accept the record again.
    m_olderClass = nullptr;
    m_newerClass = nullptr;
    m_ddTable = nullptr;
    m_propertyTemplate = nullptr;
}

ARuntimeClassMemberInit::ARuntimeClassMemberInit(ARuntimeClass* cls, const char* runtimeName, int size,
                                                 std::uint16_t mfcSchema, ARuntimeClass::CreateFn create,
                                                 ARuntimeClass::BaseFn getBase,
                                                 ARuntimeClass::DestroyFn destroy, const ADDTable* table,
                                                 const Owner<PropertyTemplate>* propertyTemplate,
                                                 bool pseudoClass, bool newDetachedVTable) {
    // The whole structure is replaced, so the type and the persistent name, which are not
    // parameters here, must be carried over by hand. A member added later needs the same care if
    // its value is to survive.
    cls->m_members = {.runtimeName = runtimeName,
                      .type = cls->m_members.type,
                      .persistentName = cls->m_members.persistentName,
                      .size = size,
                      .mfcSchema = mfcSchema,
                      .create = create,
                      .getBase = getBase,
                      .destroy = destroy,
                      .isPseudoClass = pseudoClass};
    cls->m_ddTable = table;
    cls->m_propertyTemplate = propertyTemplate;
    cls->setFlag(ClassFlag::PseudoClass, pseudoClass);
    if (newDetachedVTable) cls->m_detachedVTable.clear();
}

ARuntimeClassInit::ARuntimeClassInit(ARuntimeClass* cls, const char* runtimeName, const char* persistentName,
                                     ESSchema* schema) {
    // A record with a schema returns before `link`, so this constructor neither stores its names
    // nor puts it in the chain.
    if (schema) {
        cls->m_esSchema = schema;
        return;
    }
    // The names are taken only as a pair. Otherwise the record is linked with the names it already
    // has.
    if (runtimeName && persistentName) {
        cls->m_members.runtimeName = runtimeName;
        cls->m_members.persistentName = persistentName;
    }
    cls->link();
}
