// How the unit catalogs are filled and searched. For this room's sources only.
//
// Each catalog is filled on first use under a guard of its own, never changes, and is never destroyed.
// Filling the unit types uses the display units and the symbols; no other fill uses a catalog, so the guards
// cannot wait for each other.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Units/UnitDimension.h"
#include "Platform/Base/NeverDestroyed.h"

#include <atomic>
#include <vector>

namespace UnitCatalog {

#define TEXT(name, id, text) inline constexpr AConstResourceId name = {u"" #name, id};
#include "Bedrock/Units/Data/Texts.def"
#undef TEXT

// A dimension as the data files write it.
struct Exponents {
    int length = 0;
    int angle = 0;
    int mass = 0;
    int time = 0;
    int current = 0;
    int temperature = 0;
    int luminousIntensity = 0;
    int solidAngle = 0;
    bool isAbsolute = false;

    UnitDimension toDimension() const;
};

// Returns the resource's text, or the empty string if it has none.
AString loadName(const ResourceId& name);
// Returns the text in upper case, with underscores for spaces.
AString toKey(AString text);
void appendToList(AString& list, const AString& item, const char* separator = ", ");

// Records in the order of their data file, with an index over their keys, which must not be negative.
template <class Record> class Table {
public:
    template <class Key>
    Table(Arr<Record> records, Key (Record::*getKey)() const) : m_records(std::move(records)) {
        for (const Record& record : m_records) {
            const auto key = std::size_t((record.*getKey)());
            if (key >= m_byKey.size()) m_byKey.resize(key + 1);
            if (!m_byKey[key]) m_byKey[key] = &record;
        }
    }
    Table(const Table&) = delete;

    const Arr<Record>& records() const { return m_records; }
    const Record* find(int key) const {
        return std::size_t(key) < m_byKey.size() ? m_byKey[std::size_t(key)] : nullptr;
    }

private:
    Arr<Record> m_records;
    std::vector<const Record*> m_byKey;
};

// Calls `fill`. If no other fill is under way on this thread, the consistency check follows: it reads three
// catalogs, so it must not start inside the guard of one.
void fillAndCheck(void (*fill)());

// Returns the table of the records that `makeRecords` returns. Thread-safe.
template <class Record, Arr<Record> (*makeRecords)(), auto getKey> const Table<Record>& table() {
    static constinit std::atomic<const Table<Record>*> filled = nullptr;
    if (const Table<Record>* const ready = filled.load(std::memory_order_acquire)) [[likely]]
        return *ready;
    fillAndCheck([] {
        static const NeverDestroyed<Table<Record>> instance(makeRecords(), getKey);
        filled.store(&*instance, std::memory_order_release);
    });
    return *filled.load(std::memory_order_acquire);
}

} // namespace UnitCatalog
