#include "Bedrock/Archive/ClassMaps/ClassChoice.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/FieldMatcher.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <tuple>

namespace {

// How much of a definition a class can take; at least half of the fields for a part.
enum class Fit { Little, Part, Whole, Unchanged };

class Comparison {
public:
    Comparison(const ArchiveClassMaps& maps, int version) : m_maps(maps), m_version(version) {}

    Fit fitOf(const ARuntimeClass& cls, const ClassDefinition& definition) const {
        const ADDTable* const table = cls.getDDTable();
        if (!table || table->getSchemaNumber() < definition.schemaNumber ||
            hasUpgradeFromFuture(definition, *table))
            return Fit::Little;
        std::size_t takenFields = 0;
        for (const DefinedField& field : definition.fields) {
            const ADDEntry* const running = findRunningField(&cls, field.name).entry;
            if (!running) continue;
            if (!canTake(*running, field, m_version) || !hasClassOf(*running, field)) return Fit::Little;
            ++takenFields;
        }
        const Fit fitOfBase = fitOfBaseOf(cls, definition.base);
        if (takenFields < definition.fields.size() || (takenFields > 0 && fitOfBase < Fit::Whole))
            return takenFields > 0 && 2 * takenFields >= definition.fields.size() ? Fit::Part : Fit::Little;
        const auto runningFields = std::size_t(std::ranges::count_if(table->fields(), &ADDEntry::IsStorable));
        const bool isUnchanged =
            runningFields == takenFields && table->getSchemaNumber() == definition.schemaNumber;
        return std::min(isUnchanged ? Fit::Unchanged : Fit::Whole, fitOfBase);
    }

private:
    static bool hasUpgradeFromFuture(const ClassDefinition& definition, const ADDTable& table) {
        const std::vector<DDImpl::ClassUpgrade>& running = table.getClassUpgrades();
        return std::ranges::any_of(definition.upgrades, [&](const GUIDvalue& guid) {
            return std::ranges::find(running, guid, &DDImpl::ClassUpgrade::guid) == running.end() &&
                   !dictionaryAnalysis().isObsoleteUpgrade(guid);
        });
    }

    bool hasClassOf(const ADDEntry& running, const DefinedField& stored) const {
        const ADDEntry& element = running.innermostEntry();
        if (!stored.innermost().type.IsEmbeddedObject() || element.getDataType() != ADataType::Class)
            return true;
        const ARuntimeClass* const cls = element.GetRefClass();
        if (const ClassDefinition* const definition = stored.embeddedClass.definition.get()) {
            const std::vector<const ARuntimeClass*> named = classesNamed(*definition);
            return std::ranges::find(named, cls) != named.end();
        }
        const PersistentClass* const known = m_maps.lookupTag(stored.embeddedClass.tag);
        return !known || known->runtimeClass == cls; // it may be defined in this definition
    }

    Fit fitOfBaseOf(const ARuntimeClass& cls, const ClassReference& stored) const {
        const ARuntimeClass* const base = cls.getBaseClass();
        const bool hasBase = base && base != AObject::s_GetARunTimeClass();
        if (!hasBase || stored.tag == 0) return hasBase == (stored.tag != 0) ? Fit::Unchanged : Fit::Little;
        if (!stored.definition) {
            const PersistentClass* const known = m_maps.lookupTag(stored.tag);
            const bool isBase = !known || (known->runtimeClass && base->isDerivedFrom(known->runtimeClass));
            return isBase ? Fit::Unchanged : Fit::Little;
        }
        Fit best = Fit::Little;
        for (const ARuntimeClass* named : classesNamed(*stored.definition))
            if (base->isDerivedFrom(named)) best = std::max(best, fitOf(*named, *stored.definition));
        return best;
    }

    static std::vector<const ARuntimeClass*> classesNamed(const ClassDefinition& definition) {
        return dictionaryAnalysis().findStoredName(definition.name).classes;
    }

    const ArchiveClassMaps& m_maps;
    int m_version;
};

bool hasSomeFieldOf(const ClassDefinition& definition, const ARuntimeClass& cls) {
    return std::ranges::any_of(definition.fields, [&](const DefinedField& field) {
        return findRunningField(&cls, field.name).entry;
    });
}

// Whether all stored fields are gone, and nothing says that the class has changed that much.
bool isUnlike(const ARuntimeClass& cls, const ClassDefinition& definition) {
    const ADDTable* const table = cls.getDDTable();
    return table && !definition.fields.empty() && table->numEntries() > 0 &&
           table->getSchemaNumber() == definition.schemaNumber &&
           int(table->getClassUpgrades().size()) == definition.upgrades.size() &&
           !hasSomeFieldOf(definition, cls);
}

struct Candidate {
    const ARuntimeClass* cls;
    Fit fit;
    bool isOwner;    // files know it by the name today
    bool isExpected; // the place declares exactly this class

    // Of several that can take everything, the owner comes first, and then one that has not changed.
    auto rank() const {
        return std::tuple(std::min(fit, Fit::Whole), isExpected, isOwner || fit == Fit::Unchanged);
    }

    // Whether the definition may be that of `other`, though this one was chosen.
    bool isRivalledBy(const Candidate& other) const {
        if (cls == other.cls || isExpected) return false;
        if (fit == Fit::Unchanged) return !isOwner && other.fit == Fit::Unchanged;
        return other.fit >= fit || (other.isOwner && other.fit == Fit::Part);
    }
};

// Either may be null, for a class that this program does not have.
void warnOfDoubt(const ArchiveClassMaps& maps, const ClassDefinition& definition, const ARuntimeClass* chosen,
                 const ARuntimeClass* other) {
    if (!maps.warnsOnClassMismatch()) return;
    dbgWarn(AString().format(
        "Objects that the file stores as \"%s\" are %s, but may be objects of %s.", definition.name.c_str(),
        chosen ? "loaded as " + chosen->getQualifiedName() : AString("dropped"),
        other ? other->getQualifiedName() : AString("a class that this program does not have")));
}

} // namespace

bool ClassPlace::admits(const ARuntimeClass* candidate) const {
    if (!cls) return true;
    switch (use) {
    case Owned:
        return candidate->isDerivedFrom(cls);
    case Base:
        return cls->isDerivedFrom(candidate);
    case Embedded:
        break;
    }
    return candidate == cls;
}

const ARuntimeClass* chooseRunningClass(const ClassDefinition& definition, const ClassPlace& place,
                                        const ArchiveClassMaps& maps, int version) {
    const DictionaryAnalysis::StoredName name = dictionaryAnalysis().findStoredName(definition.name);
    if (name.classes.empty()) return nullptr;
    const ARuntimeClass* const owner = name.ownerCount > 0 ? name.classes[0] : nullptr;
    const auto takeOwner = [&] {
        if (owner != place.cls && isUnlike(*owner, definition))
            warnOfDoubt(maps, definition, owner, /*other=*/nullptr);
        return owner;
    };
    if (owner && name.classes.size() == 1) return takeOwner(); // nearly always

    std::vector<Candidate> candidates;
    const Comparison comparison(maps, version);
    for (std::size_t i = 0; i < name.classes.size(); ++i) {
        const ARuntimeClass* const cls = name.classes[i];
        // What a file defines under its present name is no other class of that file.
        const bool isDefined = i >= name.ownerCount && maps.definesName(cls->getClassPersistentName());
        if (place.admits(cls) && !isDefined)
            candidates.push_back(
                {cls, comparison.fitOf(*cls, definition), /*isOwner=*/cls == owner, cls == place.cls});
    }
    if (candidates.empty()) return owner;
    if (candidates[0].cls == owner && (candidates.size() == 1 || name.isReserved)) return takeOwner();

    const Candidate& best = *std::ranges::max_element(candidates, {}, &Candidate::rank);
    const bool mayBeGone = !owner && !best.isExpected;
    if (mayBeGone && best.fit == Fit::Little) {
        for (const Candidate& candidate : candidates)
            if (hasSomeFieldOf(definition, *candidate.cls))
                warnOfDoubt(maps, definition, /*chosen=*/nullptr, candidate.cls);
        return nullptr;
    }
    const auto rival =
        std::ranges::find_if(candidates, [&](const Candidate& other) { return best.isRivalledBy(other); });
    if (rival != candidates.end())
        warnOfDoubt(maps, definition, best.cls, rival->cls);
    else if (mayBeGone && (best.fit != Fit::Unchanged || definition.fields.empty()))
        warnOfDoubt(maps, definition, best.cls, /*other=*/nullptr);
    return best.cls;
}
