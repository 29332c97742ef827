/*
 * Numbers the kinds of slots and uses that number as the key under which a slot is entered in,
 * found in and removed from the table of its class.
 */
#include "Bedrock/Archive/Dictionary/DetachedVirtualSlot.h"

#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

// Constant initialisation makes the counter ready for registrars that are static objects of other
// source files.
constinit std::atomic<int> g_registrarCount = 0;

} // namespace

DetachedVirtualSlot::StaticRegistrar::StaticRegistrar(const AString& name, Mode mode)
    : m_index(g_registrarCount++), m_name(name), m_mode(mode) {}

DetachedVirtualSlot::~DetachedVirtualSlot() {
    // Uses the remembered index because the derived part, and with it `getStaticRegistrar`, is
    // already gone. A slot that was refused has no index and removes nothing.
    if (m_registeredIndex != s_unregistered)
        m_class->getDetachedVTable()->unregisterVirtual(m_registeredIndex, this);
}

void DetachedVirtualSlot::registerInstance() {
    const StaticRegistrar& registrar = *getStaticRegistrar();
    if (registrar.m_mode == StaticRegistrar::Mode::Promoted)
        dbgWarn("Registration of detached virtual slots after promotion started.");
    else if (m_class->getDetachedVTable()->registerVirtual(registrar.m_index, this))
        m_registeredIndex = registrar.m_index;
}

void DetachedVirtualSlot::unregisterInstance() {
    m_class->getDetachedVTable()->unregisterVirtual(getStaticRegistrar()->m_index, this);
    m_registeredIndex = s_unregistered;
}

// An inherited slot is not copied into the tables of derived classes, where it would outlive its module.
DetachedVirtualSlot* DetachedVirtualSlot::get(const ARuntimeClass* cls, StaticRegistrar& registrar) {
    using enum StaticRegistrar::Mode;
    for (; cls; cls = cls->getBaseClass()) {
        if (DetachedVirtualSlot* const slot = cls->getDetachedVTable()->lookupVirtual(registrar.m_index))
            return slot;
        if (registrar.m_mode == OwnClassOnly) break;
        // The first miss in a class's own table promotes the kind, even if no base has a slot
        // either.
        if (registrar.m_mode == Inherited) registrar.m_mode = Promoted;
    }
    return nullptr;
}
