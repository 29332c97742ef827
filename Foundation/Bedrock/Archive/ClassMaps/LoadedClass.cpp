/*
 * Derives from matched class records how their objects are to be loaded: which bases still apply,
 * which flags spread from class to class, the least size in the stream, and which fields can be
 * copied as one block. planLoads runs a Planner over a batch of complete records, pass by pass,
 * and the results are written into the records themselves. Before that, StoredField settles the
 * count and kind of a field when it is matched, and findUpgrades marks records that need
 * conversion. The passes depend on those results and on each other, so their order matters.
 */
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

using Count = StoredField::Count;
using Kind = StoredField::Kind;
using Place = LoadedClass::Step::Place;
namespace Version = Archive::Version;

// Sizes from a file stop growing here: no stream holds that much, and times a 32-bit count it fits 64 bits.
constexpr UInt64 hugeSize = UInt64(1) << 31;

// Tells where the number of elements comes from: there is one, the definition fixes it, or it
// precedes the elements in the stream. Fixed arrays from before FixedCountsInClasses belong to the
// last group.
Count countOf(FieldType type, int version) {
    if (!type.IsCollType()) return Count::One;
    const bool isFixed =
        type.getCollType() == ACollType::FixedArray && version >= Version::FixedCountsInClasses;
    return isFixed ? Count::Fixed : Count::Stored;
}

// The string test comes first and looks at the running entry, so a string that was stored as a
// wrapper object is still a String. The remaining tests follow the stored type, except that an
// embedded object whose running entry is a pointer becomes EmbeddedNowOwned.
Kind kindOf(FieldType type, const ADDEntry& entry) {
    if (entry.getContainerManager() == AStringCollectionManager::Instance()) return Kind::String;
    if (type.IsPtrType())
        return type.getPointerType() == APointerType::Plain ? Kind::PlainPointer : Kind::OwnerPointer;
    if (type.IsRecursive()) return Kind::Nested;
    if (!type.IsEmbeddedObject()) return Kind::Basic;
    return entry.IsPtrType() ? Kind::EmbeddedNowOwned : Kind::Embedded;
}

// A class reference takes two bytes in the stream; for other types the serializer knows the size.
UInt64 storedSizeOf(ADataType type) {
    if (type == ADataType::ClassRef) return sizeof(std::uint16_t);
    return serializerOfDataType(type)->fieldSize();
}

// EmbeddedNowOwned counts as a pointer, because the running field holds one even though the file
// does not. An Embedded field needs its class set by now, and its answer is final only after
// findFlags.
bool fieldContainsPointers(const StoredField& field) {
    const StoredField& innermost = field.innermost();
    if (innermost.kind == Kind::Embedded) return innermost.embeddedClass->containsPointers;
    return innermost.kind != Kind::Basic && innermost.kind != Kind::String;
}

bool fieldIsCompleteLate(const StoredField& field) {
    const LoadedClass* const embedded = field.innermost().embeddedClass;
    return fieldContainsPointers(field) || (embedded && embedded->isCompleteLate);
}

// The running field has room for exactly the stored elements.
bool hasRunningLength(const StoredField& field) {
    // A collection with a stored count fails this test, since its length is unknown before the
    // load.
    return field.count == Count::One ||
           (field.count == Count::Fixed &&
            field.entry->getContainerManager()->size(nullptr) == field.fixedCount);
}

// A class may be defined in the middle of the definition of one that it derives from or embeds, so nothing is
// derived for either before both are complete. Each pass below needs the one before it.
class Planner {
public:
    Planner(std::span<LoadedClass* const> classes, const AArchiveImpl& archive)
        : m_classes(classes), m_archive(archive), m_version(archive.getVersion()) {}

    // Whole passes over the batch are needed because a base or embedded class may come later in
    // the span than its user. Plan a record once: several passes append to its lists, so a second
    // run would duplicate entries, runs and steps.
    void plan() {
        // Classes from earlier batches are absent from this map, which makes measure take their
        // sizes as final.
        for (LoadedClass* cls : m_classes) m_unmeasured.emplace(cls, cls);
        for (LoadedClass* cls : m_classes) collectStructuredEntries(*cls);
        for (LoadedClass* cls : m_classes) findLevels(*cls);
        findFlags();
        for (LoadedClass* cls : m_classes) findDetachedTables(*cls);
        for (LoadedClass* cls : m_classes) measure(*cls);
        for (LoadedClass* cls : m_classes) makeSteps(*cls);
        for (LoadedClass* cls : m_classes) collapseBase(*cls);
    }

private:
    // Lists the running entries whose repeated loading would matter, for refuseRepeatedFields.
    // Basic values and strings are left out, and so are obsolete fields, which have no place in
    // the object.
    static void collectStructuredEntries(LoadedClass& cls) {
        for (std::size_t i = 0; i < cls.storedFields.size(); ++i) {
            const StoredField& field = cls.storedFields[i];
            const bool isPlain = field.kind == Kind::Basic || field.kind == Kind::String;
            if (!isPlain && !cls.getFields()[i].isObsolete) cls.structuredEntries.push_back(field.entry);
        }
    }

    // Walks from the class to its root and decides which stored bases still exist in the running
    // class.
    void findLevels(LoadedClass& cls) const {
        const ARuntimeClass* derived = cls.runtimeClass;
        cls.levels = {{&cls, derived != nullptr}};
        for (const LoadedClass* base = cls.getBase(); base; base = base->getBase()) {
            // The class itself is the first level, so the limit is on its bases alone. It also
            // ends the walk if the chain of bases should loop.
            if (cls.levels.size() > LoadedClass::s_maxBaseClasses)
                m_archive.fail(Archive::CorruptData, "too many base classes");
            const ARuntimeClass* const running = base->runtimeClass;
            // Example: the file has D, M, B and today D derives directly from B. M is not kept and
            // derived stays at D, so B is still compared with D and kept. Two stored levels of the
            // same running class cannot both be kept.
            const bool isKept = derived && running && running != derived && derived->isDerivedFrom(running);
            cls.levels.push_back({base, isKept});
            cls.isOutsideKind |= base->isOutsideKind;
            cls.hasDroppedBase |= derived && !isKept;
            if (!isKept) continue;
            derived = running;
        }
        // From here on the levels run from the root to the class itself.
        std::ranges::reverse(cls.levels);
        refuseRepeatedFields(cls);
        // Dropped levels do not pass on their need for upgrades, as nothing of theirs reaches the
        // object.
        for (const LoadedClass::Level& level : cls.levels) {
            if (!level.isKept) continue;
            if (level.cls->hasDetachedClasses()) cls.setHasDetachedClasses();
            if (level.cls->requiresUpgrade()) cls.setRequiresUpgrade();
            cls.isOutdated |= level.cls->isOutdated;
        }
    }

    // Loading a field a second time would destroy objects that are still being loaded.
    void refuseRepeatedFields(const LoadedClass& cls) const {
        // One set serves all kept levels, so a field is also caught if a base and a derived class
        // both claim it.
        std::unordered_set<const ADDEntry*> entries;
        for (const LoadedClass::Level& level : cls.levels) {
            if (!level.isKept) continue;
            for (const ADDEntry* entry : level.cls->structuredEntries)
                if (!entries.insert(entry).second)
                    m_archive.fail(Archive::InvalidDD, "field " + entry->getName() + " is stored twice");
        }
    }

    // The flags of a class hold for all that derive from it or embed it.
    void findFlags() const {
        // Maps a class to those that derive from it or embed it, which is the direction in which
        // flags spread.
        std::unordered_map<const LoadedClass*, std::vector<LoadedClass*>> users;
        for (LoadedClass* cls : m_classes) {
            if (cls->base) users[cls->getBase()].push_back(cls);
            for (const StoredField& field : cls->storedFields)
                if (const LoadedClass* embedded = field.innermost().embeddedClass)
                    users[embedded].push_back(cls);
        }
        // Starts with classes that qualify by themselves or through a class planned earlier, then
        // follows the users. If A embeds B, B embeds C and C has pointers, then C, B and A are
        // marked in turn. A class already marked is passed over, so cycles end.
        const auto setFlag = [&](bool LoadedClass::* flag, const auto& startsWith) {
            std::vector<LoadedClass*> found;
            std::ranges::copy_if(m_classes, std::back_inserter(found), startsWith);
            while (!found.empty()) {
                LoadedClass* const cls = found.back();
                found.pop_back();
                if (std::exchange(cls->*flag, true)) continue;
                found.insert(found.end(), users[cls].begin(), users[cls].end());
            }
        };
        setFlag(&LoadedClass::containsPointers, [](const LoadedClass* cls) {
            return (cls->base && cls->base->containsPointers) ||
                   std::ranges::any_of(cls->storedFields, fieldContainsPointers);
        });
        // Must come second, because it reads containsPointers.
        setFlag(&LoadedClass::isCompleteLate, [](const LoadedClass* cls) {
            return cls->containsPointers || cls->isOutdated ||
                   (cls->base && cls->getBase()->isCompleteLate) ||
                   std::ranges::any_of(cls->storedFields, fieldIsCompleteLate);
        });
    }

    // Gathers each detached table once, in the order of the levels. Pointer fields other than
    // plain ones also mark the class as detaching objects.
    static void findDetachedTables(LoadedClass& cls) {
        std::vector<const ADetached*>& tables = cls.detachedTables;
        for (const LoadedClass::Level& level : cls.levels) {
            if (!level.isKept) continue;
            for (const StoredField& field : level.cls->storedFields) {
                if (!field.detached) continue;
                if (std::ranges::find(tables, field.detached) == tables.end())
                    tables.push_back(field.detached);
                cls.detachesObjects |=
                    fieldContainsPointers(field) && field.innermost().kind != Kind::PlainPointer;
            }
        }
    }

    // Returns the class with its size and its blob runs known. Follows only what is stored unconditionally,
    // so a class that is met again on the way contains itself.
    const LoadedClass& measure(const LoadedClass& record) {
        // A class missing from the map is finished, one with a pointer is still to do, and one
        // with null is being measured further up the call stack. Meeting the last kind means that
        // its size would have to include itself.
        const auto unmeasured = m_unmeasured.find(&record);
        if (unmeasured == m_unmeasured.end()) return record;
        if (!unmeasured->second) m_archive.fail(Archive::InvalidDD, "a class contains itself");
        LoadedClass& cls = *std::exchange(unmeasured->second, nullptr);

        const NestingLevel level(m_depth, m_archive);
        if (!cls.is3PartyClass) {
            // The base is measured first, as its bytes are part of the object. The sum is capped
            // after each field, so many large fields cannot overflow it.
            if (cls.base) cls.minSize = measure(*cls.getBase()).minSize;
            for (const StoredField& field : cls.storedFields)
                cls.minSize = std::min(cls.minSize + minFieldSize(field), hugeSize);
            findBlobRuns(cls);
        }
        // Has to follow findBlobRuns, which sets isWholeBlob. An image needs both: one unbroken
        // blob and fields whose stored bytes may go to memory as they are.
        cls.isImage = cls.isWholeBlob && std::ranges::all_of(cls.storedFields, [&](const StoredField& field) {
                          return hasImageElements(field);
                      });
        m_unmeasured.erase(&record);
        return cls;
    }

    // A collection with a stored count may be empty, so only its 4-byte count is certain. Its
    // elements are not followed, which lets a class hold a collection of its own kind.
    UInt64 minFieldSize(const StoredField& field) {
        if (field.count == Count::Stored) return sizeof(std::uint32_t);
        // Example: elements of at least 8 bytes with a fixed count of 3 give 24. At the extreme,
        // 2^31 times a 32-bit count stays below 2^63, so the product is exact before it is capped.
        return std::min(minElementSize(field) * (field.count == Count::Fixed ? field.fixedCount : 1),
                        hugeSize);
    }

    UInt64 minElementSize(const StoredField& field) {
        switch (field.kind) {
        case Kind::Basic:
            return storedSizeOf(field.type.getDataType());
        case Kind::String:
            return sizeof(TCHAR);
        case Kind::Nested: {
            const NestingLevel level(m_depth, m_archive);
            return minFieldSize(*field.element);
        }
        // An object that is now owned was still stored in place, so its size in the file is that
        // of its class and not that of a pointer.
        case Kind::Embedded:
        case Kind::EmbeddedNowOwned:
            return measure(*field.embeddedClass).minSize;
        case Kind::PlainPointer:
        case Kind::OwnerPointer:
            break;
        }
        // A pointer takes at least 4 bytes whatever it points to. Its class is not measured, so
        // classes may point to themselves.
        return sizeof(std::uint32_t);
    }

    // A bool is no image: a byte other than 0 and 1 must not reach memory.
    bool hasImageElements(const StoredField& field) {
        // The running type decides, because the bytes would land in the running field.
        const FieldType running = field.entry->getFieldDetails();
        if (running.hasFlag(FieldFlag::ReferenceCount)) return false;
        switch (field.kind) {
        case Kind::Basic:
            return running.getDataType() != ADataType::Bool && running.getDataType() != ADataType::ClassRef;
        case Kind::Nested:
            return hasRunningLength(*field.element) && hasImageElements(*field.element);
        case Kind::Embedded:
            return measure(*field.embeddedClass).isImage;
        default:
            return false;
        }
    }

    // Finds the stretches of stored fields that lie in the blobs of the running table, then
    // decides whether the whole object is one such stretch. Without a running table or blob
    // loading, or in versions before FixedCountsInClasses, there are no runs and fields load
    // singly.
    void findBlobRuns(LoadedClass& cls) {
        const ADDTable* const table = cls.runtimeClass ? cls.runtimeClass->getDDTable() : nullptr;
        if (!table || !m_archive.useBlobs() || m_version < Version::FixedCountsInClasses) return;
        for (int i = 0; i < table->getNumBlobs(); ++i) {
            const ADDTable::NewBlob& blob = table->getBlob(i);
            // lastEntry is inclusive, hence the 1 added to the length.
            findBlobRuns(cls, table->fields().subspan(blob.firstEntry, blob.lastEntry - blob.firstEntry + 1));
        }
        // Runs are found blob by blob, while makeSteps passes through them in the order of the
        // stored fields.
        std::ranges::sort(cls.blobRuns, {}, &PersistentClass::BlobRun::firstField);

        const int fieldCount = int(cls.storedFields.size());
        // The stored fields must be the entries of the table, complete and in the same order, and
        // there must be no stored base. One missing or moved field splits the run or makes the
        // counts differ.
        cls.isWholeBlob = !cls.base && table->isBlobbable() && table->numEntries() == fieldCount &&
                          cls.blobRuns.size() == 1 && cls.blobRuns[0].firstField == 0 &&
                          cls.blobRuns[0].lastField == fieldCount - 1;
        if (!cls.isWholeBlob || !cls.requiresUpgrade()) return;
        if (cls.getVersion() == table->getSchemaNumber()) {
            dbgWarn("Can the upgrades for this class be made conditional?  If not, remove this warning from "
                    "the program.");
        }
        // An object that needs an upgrade cannot be taken as one blob, though its runs of fields
        // remain usable.
        cls.isWholeBlob = false;
    }

    // Example: stored fields with the blob entries 0, 1 and 3 give two runs, fields 0 to 1 and
    // field 2, because entry 2 was expected next.
    void findBlobRuns(LoadedClass& cls, std::span<const ADDEntry> blob) {
        const ADDEntry* expected = nullptr; // the entry that would continue the last run
        for (int i = 0; i < int(cls.storedFields.size()); ++i) {
            const StoredField& field = cls.storedFields[i];
            // The entry may belong to another table or be obsolete, and for pointers into
            // different arrays the built-in comparison gives no reliable order. The function
            // objects do.
            const bool isInBlob = std::greater_equal()(field.entry, blob.data()) &&
                                  std::less()(field.entry, blob.data() + blob.size());
            const LoadedClass* const embedded = field.innermost().embeddedClass;
            if (!isInBlob || !hasRunningLength(field) || (embedded && !measure(*embedded).isWholeBlob)) {
                expected = nullptr;
                continue;
            }
            // expected starts as null and no entry is null, so the first field that fits opens a
            // run and back() is valid below.
            if (field.entry != expected) cls.blobRuns.push_back({.firstField = i});
            PersistentClass::BlobRun& run = cls.blobRuns.back();
            run.lastField = i;
            run.size += field.entry->sizeOfField();
            if (embedded) {
                // Counts the objects within the field and those nested in them. A field of 64
                // bytes with objects of 16 holds 4; if each embeds 2 more, that makes 4 * (1 + 2)
                // = 12. An embedded whole blob has exactly one run, so index 0 exists.
                const auto objects = field.entry->sizeOfField() / embedded->runtimeClass->getSize();
                run.embeddedObjects += std::uint32_t(objects * (1 + embedded->blobRuns[0].embeddedObjects));
            }
            expected = field.entry + 1;
        }
    }

    // Stores the derived values at each level of a nested container. It needs the measuring pass
    // to be over, so that sizes and images are simply looked up.
    void finishField(StoredField& field) {
        if (field.element) finishField(*field.element);
        field.minElementSize = minElementSize(field);
        field.hasImageElements = hasImageElements(field);
        field.isCompleteLate = fieldIsCompleteLate(field);
    }

    // Turns the fields into load steps, joining neighbours in a blob run that can be copied
    // together.
    void makeSteps(LoadedClass& cls) {
        if (cls.is3PartyClass) return;
        auto run = cls.blobRuns.begin();
        for (int i = 0; i < int(cls.storedFields.size()); ++i) {
            StoredField& field = cls.storedFields[i];
            const PersistentClass::FieldInfo& info = cls.getFields()[i];
            finishField(field);
            // In the oldest versions even an object without bytes uses up a tag.
            if (info.isObsolete && minFieldSize(field) == 0 &&
                m_version >= Version::UntaggedPlainEmbeddedObjects)
                continue;

            // Runs are sorted and contain at least one field, so one advance per field keeps up.
            if (run != cls.blobRuns.end() && run->lastField < i) ++run;
            const bool isImage = run != cls.blobRuns.end() && run->firstField <= i && field.hasImageElements;
            const auto imageSize = isImage ? std::uint32_t(field.entry->sizeOfField()) : 0;
            // Joins the previous step if that field was in the same run and was an image too. Two
            // such fields of 4 and 8 bytes become one step with a count of 2 and a size of 12; a
            // bool between them would leave three steps.
            if (isImage && run->firstField < i && cls.steps.back().imageSize > 0) {
                ++cls.steps.back().fieldCount;
                cls.steps.back().imageSize += imageSize;
            } else {
                cls.steps.push_back({&field, 1, field.entry->getFieldOffset(), imageSize, placeOf(info)});
            }
        }
    }

    static Place placeOf(const PersistentClass::FieldInfo& info) {
        if (info.isObsolete) return Place::Nowhere;
        return info.isDetached ? Place::Detached : Place::Object;
    }

    // A base without fields still matters if it has an upgrade to run. Obsolete fields count as
    // fields, since their bytes must be passed over.
    static bool isEmpty(const PersistentClass& cls) {
        return cls.getFields().empty() && !cls.requiresUpgrade();
    }

    // Comes last, because the earlier passes need the full chain of bases. It shortens the chain
    // and the levels for loading, and may remove the level of the class itself.
    static void collapseBase(LoadedClass& cls) {
        while (cls.base && isEmpty(*cls.base)) cls.base = cls.base->base;
        std::erase_if(cls.levels, [](const LoadedClass::Level& level) { return isEmpty(*level.cls); });
    }

    std::span<LoadedClass* const> m_classes;
    const AArchiveImpl& m_archive;
    int m_version;
    std::unordered_map<const LoadedClass*, LoadedClass*>
        m_unmeasured; // null while the class is being measured
    // Shared by the nested calls of measure and minElementSize, so that classes and containers
    // nested in each other count towards one depth.
    int m_depth = 0;
};

} // namespace

// Keeps a pointer to the entry, which must therefore outlive the field.
StoredField::StoredField(FieldType storedType, std::uint32_t storedFixedCount, const ADDEntry& matchedEntry,
                         int version)
    : type(storedType), entry(&matchedEntry), fixedCount(storedFixedCount),
      count(countOf(storedType, version)), kind(kindOf(storedType, matchedEntry)) {
    if (kind == Kind::String) count = Count::Stored; // also if it was stored inside a wrapper class
    // A count of 0 leaves the length open, so the running array supplies it. This is limited to
    // running fixed arrays, whose length is known without an object.
    if (count == Count::Fixed && fixedCount == 0 &&
        entry->getFieldDetails().getCollType() == ACollType::FixedArray)
        fixedCount = std::uint32_t(entry->getContainerManager()->size(nullptr));
}

// Without a stored name, definedName is empty. isOutsideKind is set here for A3PartyObject itself,
// and planning passes it on to the records that have it as a base.
LoadedClass::LoadedClass(const ARuntimeClass* cls, const char* storedName)
    : PersistentClass(cls, storedName), definedName(storedName ? storedName : ""),
      isOutsideKind(cls == A3PartyObject::s_GetARunTimeClass()) {}

// Tells whether the stored name is known for this running class, even if the record is currently
// matched to another one.
bool LoadedClass::mayBe(const ARuntimeClass* cls) const {
    const std::vector<const ARuntimeClass*> named = dictionaryAnalysis().findStoredName(definedName).classes;
    return std::ranges::find(named, cls) != named.end();
}

// Reads the detached flag that addField may set, so the fields must have been added before. The
// results must be there before planLoads, which passes them on to derived classes.
void LoadedClass::findUpgrades() {
    const ADDTable* const table = runtimeClass ? runtimeClass->getDDTable() : nullptr;
    if (!table) return;
    const ADDUpgraders& upgraders = table->getUpgraders();
    isOutdated = !getClassUpgradesToRun().empty() || hasDetachedClasses() ||
                 std::ranges::any_of(upgraders.upgraders, [&](const ADDUpgrader& upgrader) {
                     return upgrader.appliesTo(getVersion());
                 });
    // A whole-class upgrader requires the upgrade step in any version, but does not by itself make
    // the record outdated.
    if (isOutdated || upgraders.wholeClass) setRequiresUpgrade();
}

// The records must be complete, with bases and embedded classes either in this batch or planned
// before, because the passes read the results of both.
void planLoads(std::span<LoadedClass* const> classes, const AArchiveImpl& archive) {
    Planner(classes, archive).plan();
}
