/*
 * Starts a walk over a model or a single field, and supplies the fatal defaults for the calls of a
 * tandem walk. Both starters only set up a StructureGuide, which drives the visitor; the model
 * starter first wraps the root in a dictionary entry, because the guide takes an object together
 * with its entry. A visitor that lacks the tandem overrides fails as soon as a tandem walk calls
 * synchronize().
 */
#include "Bedrock/Archive/Walks/StructureVisitor.h"

#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Walks/StructureGuide.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

void StructureVisitor::unsynchronize(Side) { dbgAssertionFailed(); }

void StructureVisitor::synchronize() { dbgAssertionFailed(); }

void StructureVisitor::tentativelySynchronizePointers(std::uint32_t, std::uint32_t) { dbgAssertionFailed(); }

void StructureVisitor::revokeSynchronizedPointers(std::uint32_t, std::uint32_t) { dbgAssertionFailed(); }

void visitModelInMemory(const void* root, const ARuntimeClass* rootClass, StructureVisitor* visitor,
                        const StructureVisitingOptions& options, Owner<ObjectsByTag>* unvisited) {
    if (!root || !rootClass || !visitor) return dbgAssertionFailed();
    const ADDEntry rootEntry = makeRootEntry(rootClass);
    StructureGuide guide(options);
    // Registered before the walk gives out tags, so that these addresses get the first ones.
    guide.registerGivenExternalAddresses(options.pGivenExternalAddresses());
    guide.walk(const_cast<void*>(root), &rootEntry, visitor, &options.getParentToken());
    if (unvisited) *unvisited = guide.collectUnvisited();
}

void visitFieldInMemory(const ADDEntry& entry, void* field, StructureVisitor* visitor,
                        const StructureVisitingOptions& options) {
    StructureGuide(options).walkField(entry, field, visitor);
}

const ARuntimeClass* reconcileObjectClass(const void* object, const ARuntimeClass* declared) {
    if (!object || !declared) {
        dbgAssertionFailed();
        return declared;
    }
    for (const ARuntimeClass* cls = declared; cls; cls = cls->getBaseClass()) {
        // Tested before AObject, so a chain that meets A3PartyObject first keeps the declared
        // class and the object is not cast to AObject.
        if (cls == A3PartyObject::s_GetARunTimeClass()) break;
        if (cls == AObject::s_GetARunTimeClass())
            return static_cast<const AObject*>(object)->getRuntimeClass_();
    }
    return declared;
}
