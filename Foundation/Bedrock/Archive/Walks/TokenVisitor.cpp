/*
 * Hands a data access token down through a structure in one depth-first walk.
 * setAllDataAccessTokens() starts the walk with the parent's token, and the visitor declines heap
 * objects, base classes and embedded objects in which the filter rules out a token, so that the
 * walk skips them.
 */
#include "Bedrock/Archive/Walks/TokenVisitor.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Archive/Walks/TargetFilter.h"

namespace {

// The walk trades the tokens; the visitor only keeps it short.
class TokenVisitor final : public StructureVisitor {
public:
    bool beginHeapObject(const Address*, const ADDEntry*, const ARuntimeClass* cls) override {
        return m_filter.mayHoldTarget(cls);
    }
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return m_filter.mayHoldTarget(cls);
    }
    bool pushObject(const ADDEntry* entry, void* const*) override {
        return m_filter.mayHoldTarget(entry->GetRefClass());
    }

private:
    TargetFilter m_filter{DataAccessTokenBase::s_GetARunTimeClass()};
};

} // namespace

void setAllDataAccessTokens(void* object, const ARuntimeClass* cls, const DataAccessTokenBase* token) {
    TokenVisitor visitor;
    // The empty token made for a null argument lives until this whole expression ends, so it
    // outlasts the walk.
    visitModelInMemory(object, cls, &visitor,
                       StructureVisitingOptions()
                           .blobs(true)
                           .skipCharacters(true)
                           .setTraversal(StructureTraversal::DepthFirst)
                           .setDataAccessTokens(true)
                           .setParentToken(token ? *token : DataAccessTokenBase()));
}
