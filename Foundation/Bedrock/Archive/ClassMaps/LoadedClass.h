// A class as a file describes it, matched against the running dictionary, and the plan by which the loader
// reads its objects. A record does not change once it is planned, so several threads may load through it.
#pragma once

#include "Bedrock/Archive/Dictionary/PersistentClass.h"

#include <span>

class AArchiveImpl;
class LoadedClass;

// A stored field, or the element of one whose elements are containers themselves.
struct StoredField {
    enum class Count : std::uint8_t { One, Fixed, Stored };
    enum class Kind : std::uint8_t {
        Basic,
        String, // the whole field is an AString
        Nested,
        Embedded,
        EmbeddedNowOwned, // stored in place, held by a pointer today
        PlainPointer,
        OwnerPointer, // sole or shared
    };

    // Sets the count and the kind from the stored type and the entry.
    StoredField(FieldType storedType, std::uint32_t storedFixedCount, const ADDEntry& matchedEntry,
                int version);

    // This field, or the last of its elements.
    const StoredField& innermost() const { return element ? element->innermost() : *this; }
    StoredField& innermost() { return element ? element->innermost() : *this; }

    FieldType type;        // as stored
    const ADDEntry* entry; // the running one, or a synthetic one for a field that is gone
    std::uint32_t fixedCount;
    Count count;
    Kind kind;
    bool loadsOwnedInPlace = false;
    std::unique_ptr<StoredField> element;       // of a nested container
    const LoadedClass* embeddedClass = nullptr; // of embedded objects
    const ADetached* detached = nullptr;        // whose blocks hold the field; null: the object does

    // Set by the plan.
    UInt64 minElementSize = 0;     // no element takes fewer bytes in the stream; if 0, each takes none
    bool hasImageElements = false; // the stored bytes of an element are its memory, and any bytes are valid
    bool isCompleteLate = false; // it holds pointers, or objects with upgrades that wait for the whole graph
};

class LoadedClass : public PersistentClass {
public:
    static constexpr std::size_t s_maxBaseClasses = 128;

    // One class of the stored chain of bases.
    struct Level {
        const LoadedClass* cls;
        bool isKept; // it still is a base of the running class; otherwise its fields are dropped
    };

    // One field, or a run of fields that can be read as one block.
    struct Step {
        enum class Place : std::uint8_t { Object, Detached, Nowhere };

        const StoredField* field; // the first one
        std::uint32_t fieldCount;
        std::uint32_t offset;    // of the first field, in its place
        std::uint32_t imageSize; // of the block; 0 for a field that is read by itself
        Place place;
    };

    LoadedClass(const ARuntimeClass* cls, const char* storedName);

    const LoadedClass* getBase() const { return static_cast<const LoadedClass*>(base); }

    // Whether the file may mean that class by its name for this one.
    bool mayBe(const ARuntimeClass* cls) const;
    // Finds out which upgrades have to run for this class itself, once its fields are matched.
    void findUpgrades();

    const std::string definedName;          // in the file
    std::vector<std::string> definedFields; // their names, also while they are still being matched
    std::vector<StoredField> storedFields;  // parallel to getFields()
    bool isOutdated = false;                // upgrades have to run, besides those that run for every object

    // Set by the plan.
    std::vector<Level> levels; // base-most first, this class last; without those that have nothing to do
    std::vector<Step> steps;   // for this class's own fields
    std::vector<const ADetached*> detachedTables;   // that the fields of all levels use
    bool detachesObjects = false;                   // one of those fields may own some
    std::vector<const ADDEntry*> structuredEntries; // own running fields that hold more than plain values
    bool isCompleteLate = false;                    // see StoredField
    UInt64 minSize = 0;                             // of a whole record; see StoredField::minElementSize
    bool isImage = false;                           // a whole object is read as one block
    bool isOutsideKind = false;                     // derives from A3PartyObject, at any depth
    bool hasDroppedBase = false;
};

// Plans classes whose definitions are complete; they may refer to each other and to classes planned earlier.
// Throws if the definitions contradict themselves.
void planLoads(std::span<LoadedClass* const> classes, const AArchiveImpl& archive);
