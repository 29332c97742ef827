#include "Bedrock/Archive/Dictionary/AccessPath.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include <algorithm>

namespace Archive {

void* FieldAccessor::access(void* object) const {
    return static_cast<char*>(object) + m_field->getFieldOffset();
}

AString FieldAccessor::debugName() const { return m_field ? m_field->getName() : AString(); }

AString FieldAccessor::fullDebugName() const {
    return AString(m_baseClass->GetDebugName()) + "::" + debugName();
}

SubscriptedFieldAccessor::SubscriptedFieldAccessor(const FieldAccessor& field, const Subscript* first,
                                                   const Subscript* second)
    : m_field(field) {
    if (first) addSubscript(*first);
    if (first && second) addSubscript(*second);
}

void SubscriptedFieldAccessor::operator++() {
    if (!m_subscripts.empty()) ++m_subscripts.last();
}

AString SubscriptedFieldAccessor::withSubscripts(AString name) const {
    for (const Subscript& subscript : m_subscripts) name.format("%s[%d]", name, subscript.offset());
    return name;
}

// A chain is as long as the model is deep, so it is released in a loop and not by recursion.
RefCountedSubscriptedFieldAccessor::~RefCountedSubscriptedFieldAccessor() {
    while (m_parent && m_parent->getRefCt().get() == 1) m_parent = Ptr(std::move(m_parent->m_parent));
}

AccessPath::AccessPath(const RefCountedSubscriptedFieldAccessor* last) {
    for (; last; last = last->parent().get()) append(last->accessor());
    std::ranges::reverse(m_steps);
}

const ARuntimeClass* AccessPath::rootClass() const {
    return m_steps.empty() ? nullptr : m_steps[0].fieldAccessor().Class();
}

const ARuntimeClass* AccessPath::baseClass() const {
    return m_steps.empty() ? nullptr : m_steps[0].fieldAccessor().baseClass();
}

AString AccessPath::debugName() const {
    if (m_steps.empty()) return {};
    AString name = m_steps[0].fullDebugName();
    for (int i = 1; i < m_steps.size(); ++i) {
        const ADDEntry& holder = m_steps[i - 1].fieldAccessor().field()->innermostEntry();
        name += holder.IsPtrType() ? "->" : ".";
        if (holder.IsOwner()) name += AString(m_steps[i].fieldAccessor().Class()->GetDebugName()) + "::";
        name += m_steps[i].debugName();
    }
    return name;
}

} // namespace Archive
