/*
 * Lets links notice that the object they point to is gone. The links to one object share a
 * ProxyObject, made for the first of them, which holds the target and the number of links. When
 * the object drops its record, it clears the target and leaves the record to the links; the last
 * link to let go deletes it. A single lock, `g_references`, guards these changes.
 */
#include "Bedrock/Core/Ownership/ReferenceableClass.h"

#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Ownership/CriticalBlock.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"

namespace {

// Held while links and objects find or lose each other.
constinit CriticalBlock g_references;

} // namespace

ProxyObject::ProxyObject(ReferenceableClass* target) : target(target) {
    if (!target)
        throw InternalException(FunctionId(u"ReferenceableClass", __LINE__, "ProxyObject::ProxyObject"),
                                "Attempting to create a proxy for an invalid object");
}

ProxyObject* ReferenceableClass::acquireProxy(FriendOf<ProxyLink>) {
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    if (ProxyObject* const proxy = getProxyHolder()) {
        ++proxy->count;
        return proxy;
    }
    // Nothing is incremented here, so a new record has to start with a count that includes the
    // asking link.
    return m_proxy = new ProxyObject(this);
}

void ReferenceableClass::dropProxy() const {
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    if (ProxyObject* const proxy = m_proxy.exchange(nullptr)) proxy->target = nullptr;
}

// The mark is kept in the record, so without one the call has no effect.
void ReferenceableClass::setDisabled(bool disabled) const {
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    if (ProxyObject* const proxy = getProxyHolder()) proxy->isDisabled = disabled;
}

void ReferenceableClass::swap(ReferenceableClass& other) {
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    // The records change places and are then pointed at their new owners, so a link to `other`
    // leads to `this` afterwards.
    m_proxy = other.m_proxy.exchange(m_proxy);
    if (m_proxy) m_proxy.load()->target = this;
    if (other.m_proxy) other.m_proxy.load()->target = &other;
}

ProxyLink::ProxyLink(const ProxyLink& other) : m_proxy(other.m_proxy) {
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    if (m_proxy) ++m_proxy->count;
}

void ProxyLink::acquire(ReferenceableClass* target) {
    abandon();
    if (target) m_proxy = target->acquireProxy(FriendOf<ProxyLink>());
}

void ProxyLink::abandon() {
    if (!m_proxy) return;
    const CriticalBlock::Lock lock(g_references, CriticalBlock::Wait);
    ProxyObject* const proxy = std::exchange(m_proxy, nullptr);
    if (--proxy->count > 0) return;
    // The last that is touched of the target: its destructor does not wait when it finds no record.
    if (ReferenceableClass* const target = proxy->target) target->m_proxy = nullptr;
    delete proxy;
}

// Does not return null: validateInstance throws InvalidObjectException instead.
ReferenceableClass* ProxyLink::validPtr() const {
    ReferenceableClass* const target = ptr();
    validateInstance(target);
    return target;
}

void ProxyLink::validateInstance(const ReferenceableClass* instance) const {
    if (!instance)
        throw InvalidObjectException(
            FunctionId(u"ReferenceableClass", __LINE__, "ProxyLink::validateInstance"),
            "Dereferencing an invalid object");
}
