// The part of DictionaryAnalysis that builds the graph of the dictionary, and derives from it which classes
// are accessible from which, and which owners the walks may follow at once.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Analysis/RegisteredClasses.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>

using namespace DictionaryAnalysisDefs;

namespace {

DDGraphNode exactly(const ARuntimeClass* cls) { return DDGraphNode(cls, /*isOwnerOf=*/false); }
DDGraphNode ownerOf(const ARuntimeClass* cls) { return DDGraphNode(cls, /*isOwnerOf=*/true); }

const ARuntimeClass* findClass(const char* name) {
    return ARuntimeClass::findClassByPersistentName(name, /*quiet=*/true);
}

// Null for a class that is named but does not exist.
const ARuntimeClass* classOfElements(const ADDEntry& entry) {
    // An entry may know its class only by name; the lookup is quiet, so a name without a class
    // gives null and no warning.
    return entry.getRefClassRaw() ? entry.getRefClassRaw() : findClass(entry.getRefClassName());
}

void addEdgesOf(const ARuntimeClass* cls, DDGraph& graph) {
    // An owner node leads to the object itself and, through the edge added from the base class
    // below, to owners of derived classes. If Door derives from Element, the path is owner of
    // Element, owner of Door, Door.
    graph[ownerOf(cls)].insert(exactly(cls));
    // This reference is used again after graph has gained other nodes, so DDGraph must keep
    // references to its values valid when it grows.
    vmk::Set<DDGraphNode>& parts = graph[exactly(cls)];
    if (const ARuntimeClass* const base = cls->getBaseClass()) {
        parts.insert(exactly(base));
        graph[ownerOf(base)].insert(ownerOf(cls));
    }
    if (DataAccessTokenHelper::hasTokenHelper(cls))
        parts.insert(exactly(DataAccessTokenBase::s_GetARunTimeClass()));
    if (!cls->getDDTable()) return;
    for (const ADDEntry& field : cls->getDDTable()->fields()) {
        // The innermost entry decides, so a collection of owners or of embedded objects adds the
        // same edge as a single one.
        const ADDEntry& entry = field.innermostEntry();
        if (!entry.IsOwner() && !entry.IsEmbeddedObject()) continue;
        if (const ARuntimeClass* const part = classOfElements(entry))
            parts.insert(DDGraphNode(part, entry.IsOwner()));
    }
}

// Calls visit(class, innermost entry, "Class::field") for every field that holds owners. Classes with one
// persistent name are neighbours; all but the first get a number.
template <class Visit> void forEachOwnerField(const Arr<const ARuntimeClass*>& classes, Visit visit) {
    AString formerName;
    int namesakes = 0;
    for (const ARuntimeClass* cls : classes) {
        AString name = cls->getPersistentName();
        // Three neighbours named Wall become Wall, Wall#1 and Wall#2. formerName keeps the bare
        // name, or the third would not match the second. Classes without a table are counted
        // before they are skipped, so they use up a number too.
        namesakes = name == formerName ? namesakes + 1 : 0;
        formerName = name;
        if (namesakes > 0) name += AString().format("#%d", namesakes);
        if (!cls->getDDTable()) continue;
        for (const ADDEntry& field : cls->getDDTable()->fields())
            if (field.innermostEntry().IsOwner())
                visit(cls, field.innermostEntry(), AString().format("%s::%s", name, field.getName()));
    }
}

} // namespace

AccessibleToClass::AccessibleToClass(const ARuntimeClass* cls) : m_class(cls) {
    if (!dictionaryAnalysis().isMissingTarget(cls)) return;
    dbgWarn(
        AString().format("Can't find accessible class %s. Create a static instance like this: "
                         "DictionaryAnalysisDefs::RegisterAccessibleToClass ratc(%s::s_GetARunTimeClass());",
                         cls->getName(), cls->getName()));
}

RegisterAccessibleToClass::RegisterAccessibleToClass(const ARuntimeClass* cls) {
    // The registry keeps the bare class pointer, which would dangle if its module were unloaded.
    keepModuleLoaded(cls);
    dictionaryAnalysis().registerTarget(cls);
}

void DictionaryAnalysis::registerTarget(const ARuntimeClass* cls) {
    const Lock lock(m_mutex);
    // A class that is already registered changes nothing, so registering it again does not cause a
    // new analysis.
    if (!m_registeredAccessibleClasses.insert(cls).second) return;
    m_targetClasses.clear();
    invalidate(/*mustNotBeInitialized=*/false);
}

bool DictionaryAnalysis::isMissingTarget(const ARuntimeClass* cls) const {
    return isComplete() && !m_registeredAccessibleClasses.contains(cls);
}

const Arr<const ARuntimeClass*>& DictionaryAnalysis::getTargetClasses() {
    const Lock lock(m_mutex);
    if (m_targetClasses.empty()) {
        std::map<AString, const ARuntimeClass*> byName;
        // Going through a map orders the targets by persistent name and not by address, so the
        // order is the same from run to run. Of several classes with one name, the last one
        // visited is kept.
        for (const ARuntimeClass* cls : m_registeredAccessibleClasses) byName[cls->getPersistentName()] = cls;
        for (const auto& [name, cls] : byName) m_targetClasses.appendOne(cls);
    }
    return m_targetClasses;
}

bool DictionaryAnalysis::isAccessible(const AccessibleFromClass& from, const AccessibleToClass& to) {
    // A class that comes from an extensible storage schema is replaced by its base class, which
    // stands for it in the graph.
    const ARuntimeClass* const start =
        from.getClass()->getESSchema() ? from.getClass()->getBaseClass() : from.getClass();
    initialize();
    // The warning does not end the call; the lookup below still gives the answer.
    if (!isSerializable(start) || !isSerializable(to.getClass())) {
        dbgWarn(AString().format(
            "Illegal call to DictionaryAnalysis::isAccessible(%s, %s) with a non-serializable class",
            start->getName(), to.getClass()->getName()));
    }
    if (!isComplete()) return false;
    // The table is keyed by target and holds the nodes that reach it, so the question is answered
    // backwards: find the target, then look for the start among its sources. A class that was not
    // registered has no entry, and the answer is false.
    const auto target = std::as_const(m_accessibilities).find(exactly(to.getClass()));
    return target != m_accessibilities.cend() && target->second.contains(DDGraphNode(start, from.ownerOf()));
}

void DictionaryAnalysis::findAccessibilities() {
    vmk::Set<AString> depthFirstFields;
    // A stored result replaces the whole computation. The depth-first marks live in the dictionary
    // entries and not in the graph, so they are stored as field names and have to be put back
    // separately.
    if (readAccessibilities(m_accessibilities, depthFirstFields))
        return markDepthFirstFields(depthFirstFields);
    computeAccessibilities();
    writeAccessibilities();
}

TransitiveClosure DictionaryAnalysis::computeAccessibilities() {
    DDGraph graph;
    for (const ARuntimeClass* cls : m_serializableClasses) addEdgesOf(cls, graph);
    // The fields of extensible storage are known only at run time.
    const ARuntimeClass* const blobClass = Archive::SchemaClasses::s_hooks.blobClass();
    // Without this edge, walks that look for element ids would skip the storage blobs, since the
    // dictionary does not show what those hold.
    graph[exactly(blobClass)].insert(exactly(ElementId::s_GetARunTimeClass()));
    TransitiveClosure closure(graph);

    // An owner whose object can lead back to the owner's class would make the depth of a walk unbounded.
    forEachOwnerField(
        m_serializableClasses, [&](const ARuntimeClass* cls, const ADDEntry& entry, const AString&) {
            // isOnlyWayToTarget must be asked first: it is false for an owner whose class is not
            // found, which keeps a null class out of ownerOf. As an example, a Group that owns
            // Elements is not depth-first if Group derives from Element, because an owner of
            // Element can then hold another Group.
            entry.setDepthFirst(isOnlyWayToTarget(entry) &&
                                !closure.reaches(ownerOf(classOfElements(entry)), exactly(cls)));
        });
    m_accessibilities.clear();
    // Only registered targets are kept from the closure, which covers all pairs of nodes. That is
    // why a new target calls for a new analysis.
    for (const ARuntimeClass* target : getTargetClasses())
        m_accessibilities[exactly(target)] = closure.nodesThatReach(exactly(target));
    return closure;
}

// Whether nothing but this owner can lead to its object. A reference-counted object may have
// several owners, and one of a referenceable class may also be reached by a reference. False if
// the class of the elements does not exist.
bool DictionaryAnalysis::isOnlyWayToTarget(const ADDEntry& owner) const {
    const ARuntimeClass* const target = classOfElements(owner);
    return target && owner.getPointerType() != APointerType::RefCounted &&
           !isReferenceableClassSense3(target);
}

// The names come from the same enumeration that markDepthFirstFields uses, so the numbers of
// namesakes agree as long as the classes keep their order.
vmk::Set<AString> DictionaryAnalysis::collectDepthFirstFields() const {
    vmk::Set<AString> names;
    forEachOwnerField(m_serializableClasses,
                      [&](const ARuntimeClass*, const ADDEntry& entry, const AString& name) {
                          if (entry.isDepthFirst()) names.insert(name);
                      });
    return names;
}

void DictionaryAnalysis::markDepthFirstFields(const vmk::Set<AString>& names) const {
    forEachOwnerField(m_serializableClasses,
                      [&](const ARuntimeClass*, const ADDEntry& entry, const AString& name) {
                          // Owner fields that are not in the set have their mark cleared, so
                          // nothing remains from an earlier analysis.
                          entry.setDepthFirst(names.contains(name));
                      });
}

// The fields must be the only ways to their targets, and must not form a ring.
bool DictionaryAnalysis::canBeDepthFirst(const vmk::Set<AString>& names) const {
    DDGraph owners;
    bool areOnlyWays = true;
    forEachOwnerField(m_serializableClasses,
                      [&](const ARuntimeClass* cls, const ADDEntry& entry, const AString& name) {
                          if (!names.contains(name)) return;
                          areOnlyWays &= isOnlyWayToTarget(entry);
                          owners[exactly(cls)].insert(exactly(classOfElements(entry)));
                      });
    const TransitiveClosure closure(owners);
    // A ring shows as a class that reaches itself: if A owns a B and B owns an A, A reaches A and
    // the answer is false. This relies on reaches() not counting a node as reaching itself without
    // an edge back.
    return areOnlyWays && std::ranges::none_of(owners, [&](const auto& owner) {
               return closure.reaches(owner.first, owner.first);
           });
}

void DictionaryAnalysis::checkAccessibility(const TransitiveClosure& closure) {
    // A rule is broken when anything that an owner of the first class may hold, derived classes
    // included, leads to the second class.
    constexpr struct {
        const char* owner;
        const char* forbidden;
    } rules[] = {
        {"Element", "EpisodeId"},
        {"Element", "PartitionId"},
        {"GRep", "EpisodeId"},
        {"GRep", "PartitionId"},
        {"Partition", "ElementId"},
        {"Episode", "ElementId"},
        {"AppInfo", "PartitionId"},
        {"Element", "ClassDefinitionRef"},
        {"GRep", "ClassDefinitionRef"},
        {"AppInfo", "ClassDefinitionRef"},
        {"PartitionTable", "ClassDefinitionRef"},
        {"DocumentHistory", "ClassDefinitionRef"},
    };
    for (const auto& rule : rules) {
        // These classes are the application's; one that is absent reaches nothing.
        const ARuntimeClass* const owner = findClass(rule.owner);
        const ARuntimeClass* const forbidden = findClass(rule.forbidden);
        if (!closure.reaches(ownerOf(owner), exactly(forbidden))) continue;
        // Both classes exist here, because the closure finds no path from or to an absent one;
        // their names can be read.
        dbgWarn(AString().format(
            "%s is accessible from owner-of-%s in the dictionary, by direct containment and/or "
            "Owners.  That ain't allowed.",
            forbidden->getName(), owner->getName()));
    }
}

void DictionaryAnalysis::checkAccessibilities() {
    // Has to come first: computeAccessibilities asks through isOnlyWayToTarget which classes are
    // referenceable. The list is emptied again at the end.
    findReferenceableClasses();
    checkAccessibility(computeAccessibilities());
    writeAccessibilities();
    DDGraph cached;
    vmk::Set<AString> depthFirstFields;
    // Reads back what was just written, so a graph that does not survive the round trip through
    // storage is noticed here.
    if (!readAccessibilities(cached, depthFirstFields))
        dbgWarn("Unable to read DDGraph");
    else if (cached != m_accessibilities)
        dbgWarn("Difference between DDGraph and runtime graph");
    m_referenceableClasses.clear();
}
