// The part of DictionaryAnalysis that finds the blobs of a class: runs of adjacent fields whose memory is
// copied as raw bytes.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <limits>

namespace {

using Bucket = DictionaryAnalysis::Bucket;
using FieldOrderKey = DictionaryAnalysis::FieldOrderKey;

// Indexes of the first and last field, both included, and the size of the run in bytes.
struct Run {
    int firstEntry;
    int lastEntry;
    std::size_t size;
};

// Whether the field is its elements and nothing else, whatever their class.
bool liesInPlace(const ADDEntry& field) {
    // Goes down through nested entries, so an array of arrays is in place only if all its levels
    // are. Other collections than fixed arrays fail, as do pointers and fields that are not saved
    // or not copied, since raw bytes would carry them along.
    for (const ADDEntry* entry = &field; entry; entry = entry->getSubEntry()) {
        const FieldType type = entry->getFieldDetails();
        if (type.hasFlag(FieldFlag::Nonsaved) || type.hasFlag(FieldFlag::Noncopied) ||
            type.hasFlag(FieldFlag::ReferenceCount) || type.IsPtrType() ||
            type.getDataType() == ADataType::ClassRef)
            return false;
        if (type.IsCollType() && type.getCollType() != ACollType::FixedArray) return false;
    }
    return true;
}

// The highest offset of a field in the class and its bases, or -1 if none has fields. Looking at
// the last entry of a table is enough because fields are kept in order of offset.
int lastFieldOffset(const ARuntimeClass* cls) {
    int offset = -1;
    for (; cls; cls = cls->getBaseClass()) {
        const ADDTable* const table = cls->getDDTable();
        if (table && table->numEntries() > 0)
            offset = std::max(offset, int(table->fields().back().getFieldOffset()));
    }
    return offset;
}

void checkOffsets(const ARuntimeClass& cls) {
    const int lastOfBase = lastFieldOffset(cls.getBaseClass());
    int previous = -1;
    for (const ADDEntry& entry : cls.getDDTable()->fields()) {
        const int offset = int(entry.getFieldOffset());
        // If the last field of the base lies at 24, a field at 16 is reported, since it would fall
        // inside the base part.
        if (offset <= lastOfBase) {
            dbgWarn(AString().format(
                "%s::%s has a field offset of %d, but we expected the first %d bytes to belong to "
                "the base class. Maybe the DD_ENTRY declaration is in a subclass?",
                cls.getName(), entry.getName(), offset, lastOfBase));
        }
        // Equal offsets are reported too. Starting from -1 lets a first field at offset 0 pass.
        if (offset <= previous)
            dbgWarn(AString().format("%s has fields out of order; did sorting fail?", cls.getName()));
        previous = offset;
    }
}

// Padding between two fields ends a run.
std::vector<Run> findRuns(std::span<const ADDEntry> entries) {
    std::vector<Run> runs;
    for (int i = 0; i < int(entries.size()); ++i) {
        if (!entries[i].isBlobbable()) continue;
        // A run goes on only if the previous field belongs to it and this one starts where it
        // ends. Two 4-byte fields at 8 and 12 make one run of 8 bytes; a 1-byte field at 0 and a
        // 4-byte field at 4 make two, since 0 + 1 is not 4.
        const bool continuesRun = !runs.empty() && runs.back().lastEntry == i - 1 &&
                                  entries[runs.back().firstEntry].getFieldOffset() + runs.back().size ==
                                      entries[i].getFieldOffset();
        if (!continuesRun) runs.push_back({i, i, 0});
        runs.back().lastEntry = i;
        runs.back().size += entries[i].sizeOfField();
    }
    return runs;
}

// The tables of embedded classes must have their blobs.
std::vector<std::uint16_t> findBools(std::span<const ADDEntry> run) {
    std::vector<std::uint16_t> bools;
    for (const ADDEntry& field : run) {
        // Offsets are counted from the start of the run, not of the object.
        const std::size_t start = field.getFieldOffset() - run.front().getFieldOffset();
        const std::size_t end = start + field.sizeOfField();
        const ADDEntry& element = field.innermostEntry();
        if (element.getDataType() == ADataType::Bool) {
            // A bool takes one byte, so an array of three adds three offsets.
            for (std::size_t offset = start; offset < end; ++offset) bools.push_back(std::uint16_t(offset));
        } else if (element.IsEmbeddedObject()) {
            // A blobbable class has exactly one blob, as large as the object, so its size is also
            // the step through an array. With 8-byte objects from 16 to 32 and a bool at 4 in
            // them, the offsets are 20 and 28.
            const ADDTable::NewBlob& object = element.GetRefClass()->getDDTable()->getBlob(0);
            for (std::size_t place = start; place < end; place += object.size)
                for (const std::uint16_t offset : object.bools)
                    bools.push_back(std::uint16_t(place + offset));
        }
    }
    return bools;
}

// Takes 8, 4, 2 and 1; any other alignment, such as 16, throws.
Bucket bucketOfAlignment(std::size_t alignment) {
    switch (alignment) {
    case 8:
        return Bucket::Blob8;
    case 4:
        return Bucket::Blob4;
    case 2:
        return Bucket::Blob2;
    case 1:
        return Bucket::Blob1;
    }
    throw InternalException(
        FunctionId("Archive\\DictionaryAnalysis", __LINE__,
                   "bool __cdecl DictionaryAnalysis::preSortFields(const class ADDTable &,bool,class "
                   "Arr<struct DictionaryAnalysis::FieldOrderKey> *)"),
        "Unexpected alignment value.");
}

bool comesFirstByName(const FieldOrderKey& a, const FieldOrderKey& b) {
    // Ranks both groups of fields outside the blobs alike, so sorting brings them together,
    // ordered by name.
    const auto rank = [](Bucket bucket) { return bucket == Bucket::AfterBlob ? Bucket::BeforeBlob : bucket; };
    return rank(a.bucket) != rank(b.bucket) ? rank(a.bucket) < rank(b.bucket) : a.name < b.name;
}

} // namespace

void DictionaryAnalysis::initOneClass(const ARuntimeClass* cls, bool hasBase) {
    const Lock lock(m_mutex);
    const ADDTable* const table = cls->getDDTable();
    if (!table) return dbgAssertionFailed();
    // Blobs that are already set mean that the class is done, perhaps as part of another class
    // that embeds it.
    if (table->getNumBlobs() != ADDTable::s_none) return;
    // Marks the class as done before the work starts. If the function returns early below, the
    // class keeps an empty list of blobs and its fields are not copied as raw bytes.
    table->setBlobs({});
    checkOffsets(*cls);

    unsigned embeddingDepth = 0;
    for (const ADDEntry& entry : table->fields()) {
        bool isBlobbable = liesInPlace(entry);
        if (isBlobbable && entry.IsEmbeddedObject()) {
            const ARuntimeClass* const embedded = entry.GetRefClass();
            if (!embedded->getDDTable()) {
                return dbgWarn(AString().format("Can't serialize %s because its class %s is not serializable",
                                                entry.getName(), embedded->getName()),
                               DbgWarnSeverity::Error);
            }
            // The embedded class must be finished first, because its depth and its blobbable flag
            // are read next. The call takes m_mutex again while it is held, so the lock has to be
            // recursive.
            initOneClass(embedded, /*hasBase=*/embedded->getBaseClass() != nullptr);
            // A class that embeds nothing in place has depth 0. If B embeds it the depth is 1, and
            // if C embeds B it is 2.
            embeddingDepth = std::max(embeddingDepth, m_embeddingDepth[embedded->getDDTable()] + 1);
            isBlobbable = embedded->getDDTable()->isBlobbable();
        }
        entry.setBlobbable(isBlobbable);
    }
    if (!cls->getESSchema()) m_embeddingDepth[table] = embeddingDepth;

    // The fields of a run that is too large for a blob record are copied one by one.
    std::vector<ADDTable::NewBlob> blobs;
    for (const Run& run : findRuns(table->fields())) {
        // The blob record holds field indexes in 8 bits and the size in 16. A run that ends at
        // field 256 or has 65536 bytes is therefore left out, however few fields it has.
        if (run.lastEntry > std::numeric_limits<std::uint8_t>::max() ||
            run.size > std::numeric_limits<std::uint16_t>::max())
            continue;
        const auto fields = table->fields().subspan(run.firstEntry, run.lastEntry - run.firstEntry + 1);
        blobs.push_back({std::uint8_t(run.firstEntry), std::uint8_t(run.lastEntry), std::uint16_t(run.size),
                         findBools(fields)});
    }
    // The whole object can be copied as bytes only if one blob covers it, padding included. A
    // double at 0 and an int at 8 give 12 bytes in a class of size 16, so that class is not
    // blobbable. This has to be worked out before the blobs are moved away.
    table->setBlobbable(!hasBase && blobs.size() == 1 && blobs[0].size == cls->getSize() &&
                        blobs[0].firstEntry == 0 && blobs[0].lastEntry == table->numEntries() - 1);
    table->setBlobs(std::move(blobs));
}

bool DictionaryAnalysis::preSortFields(const ADDTable& table, bool byName, Arr<FieldOrderKey>* keys) {
    keys->clear();
    Bucket notBlobbable = Bucket::BeforeBlob;
    for (const ADDEntry& entry : table.fields()) {
        // Fields outside the blobs count as before them until the first blobbable field is met,
        // and as after them from then on.
        if (entry.isBlobbable()) notBlobbable = Bucket::AfterBlob;
        const Bucket bucket =
            entry.isBlobbable() ? bucketOfAlignment(entry.alignmentOfField()) : notBlobbable;
        // The size of the list before appending is the field's index in the table, so a key still
        // tells where its field came from after sorting.
        keys->appendOne({bucket, keys->size(), entry.getName()});
    }
    // Without byName, ascending buckets are enough and names may be in any order. Once a sort is
    // needed, it goes by name in both cases.
    const bool isSorted = byName ? std::ranges::is_sorted(*keys, comesFirstByName)
                                 : std::ranges::is_sorted(*keys, {}, &FieldOrderKey::bucket);
    if (!isSorted) std::ranges::stable_sort(*keys, comesFirstByName);
    // True if the keys had to be moved, so the caller learns that the table's order was not the
    // wanted one.
    return !isSorted;
}

AString DictionaryAnalysis::renderBucket(Bucket bucket) {
    switch (bucket) {
    case Bucket::BeforeBlob:
    case Bucket::AfterBlob:
        return "  --  ";
    case Bucket::Blob8:
        return "Blob/8";
    case Bucket::Blob4:
        return "Blob/4";
    case Bucket::Blob2:
        return "Blob/2";
    case Bucket::Blob1:
        return "Blob/1";
    }
    // Reached only by a value that is none of the enumerators above.
    return "*UNKNOWN*";
}
