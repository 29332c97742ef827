/*
 * Rewrites identifiers in place by handing a visitor for `Identifier` to a walk over the object;
 * the overload that takes a map wraps it in a function and forwards to the other.
 */
#include "Bedrock/Archive/Walks/IdentifierRemapper.h"

#include "Bedrock/Archive/Walks/SpecificFieldTypeVisitor.h"

namespace {

using Renumbering = vmk::Closure1<Identifier, Identifier>;

class IdentifierRemapper final : public SpecificFieldTypeVisitor {
public:
    explicit IdentifierRemapper(const Renumbering& newIdentifierOf)
        : SpecificFieldTypeVisitor(Identifier::s_GetARunTimeClass()), m_newIdentifierOf(newIdentifierOf) {}

    bool visitInstance(void* object) override {
        Identifier& identifier = *static_cast<Identifier*>(object);
        const Identifier renumbered = m_newIdentifierOf(identifier);
        // An identifier that maps to itself is neither written nor reported as a change.
        if (renumbered == identifier) return false;
        identifier = renumbered;
        return true;
    }
    // Makes the same test as `visitInstance` but writes nothing, so that asking does not renumber.
    bool wouldChange(void* object) override {
        const Identifier& identifier = *static_cast<const Identifier*>(object);
        return m_newIdentifierOf(identifier) != identifier;
    }

private:
    // Held by reference: the function must outlive the remapper, which here lives no longer than
    // one call.
    const Renumbering& m_newIdentifierOf;
};

} // namespace

void remapIdentifiers(void* object, const ARuntimeClass* cls,
                      const vmk::Map<Identifier, Identifier>& newIdentifiers) {
    if (newIdentifiers.empty()) return;
    remapIdentifiers(object, cls, vmk::closure<Renumbering>([&](Identifier old) {
                         const auto found = newIdentifiers.find(old);
                         return found == newIdentifiers.end() ? old : found->second;
                     }));
}

void remapIdentifiers(void* object, const ARuntimeClass* cls, const Renumbering& newIdentifierOf) {
    IdentifierRemapper remapper(newIdentifierOf);
    visitModelInMemory(object, cls, &remapper, StructureVisitingOptions().skipCharacters(true));
}
