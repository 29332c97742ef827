#include "Bedrock/Archive/ClassMaps/ClassChoice.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/FieldMatcher.h"
#include "Bedrock/Archive/Dictionary/PairSerialization.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <climits>

namespace {

// How many of the stored fields a class can take, or one of these.
enum Fit : int {
    Refused = -2,    // a field of that name has another type
    FromFuture = -1, // the file would be refused: it has a later version, or the base class does not fit
    Exact = INT_MAX, // the class has these fields and no others
};

class Comparison {
public:
    Comparison(const ArchiveClassMaps& maps, int version) : m_maps(maps), m_version(version) {}

    int fitOf(const ARuntimeClass& cls, const ClassDefinition& stored) const {
        const ADDTable* const table = cls.getDDTable();
        if (!table) return 0;
        if (isFromFuture(stored, *table)) return FromFuture;
        const int baseFit = fitOfBase(cls, stored);
        bool isExact = baseFit == Exact;
        bool hasFuturePart = baseFit == FromFuture;
        int taken = 0;
        for (const DefinedField& field : stored.fields) {
            const ADDEntry* const running = findRunningField(&cls, field.name).entry;
            const int fit = running ? fitOf(*running, field) : 0;
            if (fit == Refused) return Refused;
            isExact &= fit == Exact;
            hasFuturePart |= fit == FromFuture;
            taken += running != nullptr;
        }
        if (hasFuturePart) return FromFuture;
        isExact &= taken == std::ranges::count_if(table->fields(), &ADDEntry::IsStorable);
        return isExact ? Exact : taken;
    }

    // Whether the class, which has this fit, can take all that is stored. If no other class can be meant,
    // half of the fields are enough. Without fields, its base tells.
    bool takesEnough(const ARuntimeClass& cls, const ClassDefinition& stored, int fit, bool isOnly) const {
        const int fieldCount = int(stored.fields.size());
        if (fieldCount > 0) return fit >= (isOnly ? (fieldCount + 1) / 2 : fieldCount);
        return fit != FromFuture && fitOfBase(cls, stored) != Refused;
    }

    // What the file also defines under its present name is no other class of that file.
    bool isPossible(const ARuntimeClass& cls, bool isOwner) const {
        return isOwner || !m_maps.definesName(cls.getClassPersistentName());
    }

private:
    static bool isFromFuture(const ClassDefinition& stored, const ADDTable& table) {
        const std::vector<DDImpl::ClassUpgrade>& upgrades = table.getClassUpgrades();
        const auto isUnknown = [&](const GUIDvalue& guid) {
            return std::ranges::find(upgrades, guid, &DDImpl::ClassUpgrade::guid) == upgrades.end() &&
                   !dictionaryAnalysis().isObsoleteUpgrade(guid);
        };
        return table.getSchemaNumber() < stored.schemaNumber ||
               std::ranges::any_of(stored.upgrades, isUnknown);
    }

    int fitOfBase(const ARuntimeClass& cls, const ClassDefinition& stored) const {
        const ARuntimeClass* const base = Archive::walkedBaseOf(&cls);
        if (!base) return stored.base.tag == 0 ? Exact : Refused;
        const int fit = fitOf(*base, stored.base);
        return fit == Refused && mayBeDefinedBy(stored.base, *base) ? FromFuture : fit;
    }

    int fitOf(const ADDEntry& running, const DefinedField& stored) const {
        if (!canTake(running, stored, m_version)) return Refused;
        if (stored.fixedCount != 0) { // an array
            const std::size_t length = running.getContainerManager()->size(nullptr);
            if (stored.fixedCount != length) return stored.fixedCount > length ? Refused : 0;
        }
        const ADDEntry& element = running.innermostEntry();
        const FieldType type = stored.innermost().type;
        if (type.getPointerType() != element.getPointerType()) return 0;
        if (!type.IsEmbeddedObject()) return Exact;
        if (element.getDataType() == ADataType::Class)
            return fitOf(*element.GetRefClass(), stored.embeddedClass);
        return isStringWrapper(stored.embeddedClass) ? Exact : Refused;
    }

    // Strings were once objects of a class of their own.
    bool isStringWrapper(const ClassReference& stored) const {
        if (stored.definition) return stored.definition->name == "AStringWrapper";
        const PersistentClass* const known = m_maps.lookupTag(stored.tag);
        return known && std::string_view(known->getClassStoredName()) == "AStringWrapper";
    }

    bool mayBeDefinedBy(const ClassReference& stored, const ARuntimeClass& cls) const {
        if (!stored.definition) return false;
        const auto [named, ownerCount] = dictionaryAnalysis().findStoredName(stored.definition->name);
        const auto found = std::size_t(std::ranges::find(named, &cls) - named.begin());
        return found < named.size() && isPossible(cls, found < ownerCount);
    }

    int fitOf(const ARuntimeClass& cls, const ClassReference& stored) const {
        if (stored.definition) return mayBeDefinedBy(stored, cls) ? fitOf(cls, *stored.definition) : Refused;
        const PersistentClass* const known = m_maps.lookupTag(stored.tag);
        const bool isBeingDefined = !known && stored.tag != 0;
        return isBeingDefined || (known && known->runtimeClass == &cls) ? Exact : Refused;
    }

    const ArchiveClassMaps& m_maps;
    int m_version;
};

} // namespace

bool ClassPlace::admits(const ARuntimeClass* candidate) const {
    return !cls || (use == Owned ? candidate->isDerivedFrom(cls) : declares(candidate));
}

bool ClassPlace::declares(const ARuntimeClass* candidate) const {
    return cls && (use == Base ? cls->isDerivedFrom(candidate) : candidate == cls);
}

const ARuntimeClass* chooseRunningClass(const ClassDefinition& definition, const ClassPlace& place,
                                        ArchiveClassMaps& maps, const AArchiveImpl& archive) {
    const auto [classes, ownerCount] = dictionaryAnalysis().findStoredName(definition.name);
    if (classes.empty()) return nullptr;
    const Comparison comparison(maps, archive.getVersion());
    if (classes.size() == 1 && ownerCount == 1) { // nearly always
        // But what a pair or a class without objects embeds may have been taken for another class.
        const bool mayBeOther =
            PairSerialization::isPairName(definition.name) || place.use == ClassPlace::Reference;
        const bool isOther =
            mayBeOther && !place.declares(classes[0]) && comparison.fitOf(*classes[0], definition) == Refused;
        return isOther ? nullptr : classes[0];
    }
    if (place.cls && std::ranges::none_of(classes, [&](auto* cls) { return place.admits(cls); }))
        return chooseRunningClass(definition, {}, maps, archive); // other places may follow

    const int leastFit = definition.fields.empty() ? 0 : 1; // to take objects from a class that is too old
    const ARuntimeClass* best = nullptr;
    int bestFit = 0;
    bool isOwnerBest = false;
    AString others;
    for (std::size_t i = 0; i < classes.size(); ++i) {
        const ARuntimeClass* const cls = classes[i];
        const bool isOwner = i < ownerCount;
        if (!place.admits(cls) || !comparison.isPossible(*cls, isOwner)) continue;
        const int fit = comparison.fitOf(*cls, definition);
        // Without its root the model could not be opened.
        const bool isEnough = isOwner || place.use == ClassPlace::Root
                                  ? fit != Refused
                                  : comparison.takesEnough(*cls, definition, fit, classes.size() == 1);
        const bool isMeant = isEnough || (place.declares(cls) && (isOwner || fit != FromFuture));
        const bool isBetter =
            bestFit == FromFuture ? fit >= leastFit : isOwner == isOwnerBest && fit > bestFit;
        const bool isRival = isOwnerBest ? fit > bestFit : fit >= bestFit;
        if (isMeant && (!best || isBetter)) {
            others = bestFit == FromFuture ? best->getQualifiedName() : AString();
            best = cls;
            bestFit = fit;
            isOwnerBest = isOwner;
        } else if (!best || isRival) {
            others += (others.isEmpty() ? "" : " or ") + cls->getQualifiedName();
        }
    }
    if (place.declares(best)) return best;
    if (best) maps.noteDoubt(*best);
    if (best && !isOwnerBest && bestFit != Exact && others.isEmpty())
        others = "a class that this program does not have";
    if (others.isEmpty() || !maps.warnsOnClassMismatch()) return best;
    const AString name(definition.name.c_str());
    // Under a place of its own, since each place warns only once.
    dbgWarn(/*line=*/0, "class " + name + " in " + archive.getFileName(),
            AString().format("Objects that the file stores as \"%s\" are %s, but may be objects of %s.", name,
                             best ? "loaded as " + best->getQualifiedName() : AString("dropped"), others));
    return best;
}
