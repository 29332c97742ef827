// The dictionary table of a class: its own persistent fields in the order of their offsets, which is the
// order in which they are stored. The setters that are `const` keep results of the dictionary analysis.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"

#include <span>

class ADDTable {
public:
    // A run of entries that is copied as one block.
    struct NewBlob {
        std::uint8_t firstEntry;
        std::uint8_t lastEntry;
        std::uint16_t size;                    // in bytes
        std::vector<std::uint16_t> bools = {}; // where they lie in the block
    };
    static constexpr int s_none = -1;

    // Sorts the entries in place; they and `detached` must outlive the table. Fatal diagnostics: two
    // reference counts, upgraders that do not fit the schema number, a dictionary that has been analysed
    // already.
    ADDTable(std::size_t alignment, ADDEntry* entries, int count, int schemaNumber,
             const ADetached* detached = nullptr, ADDUpgraders upgraders = {});
    // A table that the analysis of the whole dictionary does not depend on, such as that of a schema's class.
    ADDTable() = default;
    ADDTable(const ADDTable&) = delete;
    ADDTable& operator=(const ADDTable&) = delete;
    ~ADDTable();

    // For a default-constructed table. The entries keep their order.
    void setEntries(const ADDEntry* entries, int count);

    std::span<const ADDEntry> fields() const { return m_entries; }
    const ADDEntry* entries() const { return m_entries.data(); } // null if there are none
    int numEntries() const { return int(m_entries.size()); }
    const ADDEntry* findDDEntry(const AString& name) const;  // null if there is none; regards letter case
    int getRefCountIndex() const { return m_refCountIndex; } // of the entry, or `s_none`

    std::size_t getAlignment() const { return m_alignment; }
    int getSchemaNumber() const { return m_schemaNumber; }
    const ADetached* getDetached() const { return m_detached; }
    const ADDUpgraders& getUpgraders() const { return m_upgraders; }
    const std::vector<DDImpl::ClassUpgrade>& getClassUpgrades() const { return m_classUpgrades; }
    void setClassUpgrades(const std::vector<DDImpl::ClassUpgrade>& upgrades) const {
        m_classUpgrades = upgrades;
    }

    // Whether a whole object may be copied as raw bytes.
    bool isBlobbable() const { return m_isBlobbable; }
    void setBlobbable(bool isBlobbable) const { m_isBlobbable = isBlobbable; }
    int getNumBlobs() const { return m_numBlobs; } // `s_none` until the class is analysed
    void setNumBlobs(int count) const { m_numBlobs = count; }
    void forgetBlobs() const {
        m_blobs.clear();
        m_numBlobs = s_none;
        m_isBlobbable = false;
    }
    const NewBlob& getBlob(int index) const { return m_blobs[std::size_t(index)]; }
    // Also sets their number.
    void setBlobs(std::vector<NewBlob> blobs) const {
        m_blobs = std::move(blobs);
        m_numBlobs = int(m_blobs.size());
    }
    // Exempts the class from the check of its field order.
    bool getAllowMultipleBlobs() const { return m_allowMultipleBlobs; }
    void setAllowMultipleBlobs(bool allow) const { m_allowMultipleBlobs = allow; }

private:
    std::span<const ADDEntry> m_entries;
    std::size_t m_alignment = alignof(void*);
    int m_schemaNumber = 0;
    int m_refCountIndex = s_none;
    const ADetached* m_detached = nullptr;
    ADDUpgraders m_upgraders;
    bool m_isPartOfAnalysis = false;

    mutable bool m_isBlobbable = false;
    mutable bool m_allowMultipleBlobs = false;
    mutable int m_numBlobs = s_none;
    mutable std::vector<NewBlob> m_blobs;
    mutable std::vector<DDImpl::ClassUpgrade> m_classUpgrades;
};
