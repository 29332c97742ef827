/*
 * Builds the classes that describe the elements of maps and keeps them in one table, sorted by
 * name. `getOrCreateClass` composes the name from those of the two members, has each member
 * described by a dictionary entry, and looks for a class with that name and those entries; if
 * there is none, it constructs one under the table's mutex. The name alone does not decide, since
 * classes of one name may come from different add-ins. The remaining functions work on names and
 * never touch the table.
 */
#include "Bedrock/Archive/Dictionary/PairSerialization.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <map>
#include <mutex>
#include <string_view>

namespace {

constexpr std::string_view s_prefix = "std::pair< ";
constexpr std::string_view s_separator = ", ";
constexpr std::string_view s_suffix = " >";

// Starts null and is called without a check in `Template::getName`, so `setPropertySetNamer` must
// run before a pair class is asked for its property-set name.
constinit std::atomic<AString (*)(const AString&)> g_getPairName = nullptr;

std::string pairName(std::string_view first, std::string_view second) {
    return std::string(s_prefix).append(first).append(s_separator).append(second).append(s_suffix);
}

// Leaves out what the dictionary analysis changes.
bool isOfSameType(const ADDEntry& a, const ADDEntry& b) {
    if (a.getDataType() != b.getDataType() || a.getPointerType() != b.getPointerType() ||
        a.getCollType() != b.getCollType())
        return false;
    // For nested containers the entries are followed down to the innermost element. There the
    // classes are compared by address, which tells two classes of one name apart.
    return a.IsRecursive() ? isOfSameType(*a.getSubEntry(), *b.getSubEntry())
                           : a.getRefClassRaw() == b.getRefClassRaw();
}

class PairSerializationRuntimeClass {
public:
    // `m_table` is handed the address of `m_entries`, and `m_template` that of `m_class`, which is
    // not filled in until the body runs. These addresses tie the object to its place in memory, so
    // it must not be copied or moved.
    PairSerializationRuntimeClass(const std::string& name, std::array<ADDEntry, 2>&& entries,
                                  std::size_t alignment, int size, ARuntimeClass::CreateFn create,
                                  ARuntimeClass::DestroyFn destroy)
        : m_name(name), m_entries(std::move(entries)),
          m_table(alignment, m_entries.data(), int(m_entries.size()), /*schemaNumber=*/0),
          m_template(makeOwner<Template>(&m_class)) {
        m_table.setAllowMultipleBlobs(true);
        ARuntimeClassMemberInit(&m_class, m_name.c_str(), size, /*mfcSchema=*/0, create, /*getBase=*/nullptr,
                                destroy, &m_table, &m_template, /*pseudoClass=*/false,
                                /*newDetachedVTable=*/false);
        const ARuntimeClassInit init(&m_class);
    }

    const ARuntimeClass* runtimeClass() const { return &m_class; }
    bool holds(const std::array<ADDEntry, 2>& entries) const {
        return std::ranges::equal(m_entries, entries, isOfSameType);
    }

private:
    class Template final : public PropertyTemplate {
    public:
        using PropertyTemplate::PropertyTemplate;
        AString getName() const override { return g_getPairName.load()(PropertyTemplate::getName()); }
    };

    std::string m_name;
    std::array<ADDEntry, 2> m_entries;
    ADDTable m_table;
    Owner<PropertyTemplate> m_template;
    ARuntimeClass m_class; // last, so that it leaves the registry first
};

class PairClasses final : public Published<PairClasses> {
public:
    bool hasName(const std::string& name) {
        const std::lock_guard lock(mutex);
        return byName.contains(name);
    }
    const ARuntimeClass* find(const std::string& name, const std::array<ADDEntry, 2>& entries) {
        const std::lock_guard lock(mutex);
        const auto [begin, end] = byName.equal_range(name);
        const auto found =
            std::find_if(begin, end, [&](const auto& pair) { return pair.second.holds(entries); });
        return found == end ? nullptr : found->second.runtimeClass();
    }

    // Recursive because `getOrCreateClass` calls `find` while it holds the lock, and `find` locks
    // again.
    std::recursive_mutex mutex;
    // Several have one name if add-ins have classes of one name.
    std::multimap<std::string, PairSerializationRuntimeClass> byName;
};

} // namespace

bool PairSerialization::isPairName(std::string_view className) { return className.starts_with("std::pair<"); }

const ARuntimeClass* PairSerialization::getOrCreateClass(const char* first, const char* second,
                                                         EntryMaker makeFirst, EntryMaker makeSecond,
                                                         int firstOffset, int secondOffset,
                                                         std::size_t alignment, int size,
                                                         ARuntimeClass::CreateFn create,
                                                         ARuntimeClass::DestroyFn destroy) {
    const std::string name = pairName(first, second);
    PairClasses& classes = PairClasses::singleton();
    const DictionaryAnalysis* const analysis = DictionaryAnalysis::singletonIfExists();
    const bool isTooLate = analysis && analysis->isInitialized();
    // Once the analysis is done no class may be added, so an unknown name gives null before any
    // entries are built, which could themselves create pair classes. A known name must still pass
    // the comparison of entries below.
    if (isTooLate && !classes.hasName(name)) return nullptr;
    // The punctuation takes 15 characters: 11 before the first name, 2 between the names and 2
    // after them. Of the 63 allowed, the two names therefore share 48.
    if (name.size() > ADDEntry::s_maxNameLength) {
        dbgCrash(
            "The class name \"%s\" has more than 63 characters: wrap the map's value in a persistent class\n",
            name.c_str());
        return nullptr;
    }
    // Outside the lock: a member may be a map itself.
    std::array entries = {makeFirst("first", firstOffset), makeSecond("second", secondOffset)};
    const ARuntimeClass* known = classes.find(name, entries);
    if (known || isTooLate) return known;

    // The class keeps the caller's `create` and `destroy`, which lie in the caller's module; if
    // that were unloaded, the pointers would dangle.
    keepModuleLoaded(std::bit_cast<const void*>(create));
    const std::lock_guard lock(classes.mutex);
    known = classes.find(name, entries); // another thread may have made it
    if (known) return known;
    // Constructs the class inside its node. A multimap does not move its elements and none is
    // removed here, so the returned pointer stays valid after the lock is released.
    return classes.byName
        .emplace(std::piecewise_construct, std::forward_as_tuple(name),
                 std::forward_as_tuple(name, std::move(entries), alignment, size, create, destroy))
        ->second.runtimeClass();
}

void PairSerialization::getPersistentName(const char* first, const char* second, Arr<char>* out) {
    const std::string name = pairName(first, second);
    *out = Arr<char>(name.c_str(), int(name.size()) + 1);
}

// For example, "std::pair< ViewDetailLevel, AStringWrapper >" becomes "std::pair< int, AString >".
// On false, `out` is left as it was.
bool PairSerialization::translatePersistentName(const char* storedName, Arr<char>* out) {
    constexpr std::size_t longestName = 64;
    std::string_view members = storedName;
    if (members.size() > longestName || !members.starts_with(s_prefix)) return false;
    members.remove_prefix(s_prefix.size());
    // Tested on what the prefix leaves, so the two cannot share a space: "std::pair< >" leaves
    // only ">" and is refused.
    if (!members.ends_with(s_suffix)) return false;
    members.remove_suffix(s_suffix.size());
    // The first comma may lie inside a nested first type. Then each part holds an unmatched
    // bracket, neither can equal a known name, and the result is false.
    const std::size_t comma = members.find(',');
    if (comma == members.npos || !members.substr(comma).starts_with(s_separator)) return false;

    const std::string first(members.substr(0, comma));
    const std::string second(members.substr(comma + s_separator.size()));
    const char* const newFirst = normalizeTypeName(first.c_str());
    const char* const newSecond = normalizeTypeName(second.c_str());
    if (!newFirst && !newSecond) return false;
    getPersistentName(newFirst ? newFirst : first.c_str(), newSecond ? newSecond : second.c_str(), out);
    return true;
}

const char* PairSerialization::normalizeTypeName(const char* typeName) {
    // Pairs once named these enumerations; today every enumeration is an int.
    constexpr std::string_view enumerations[] = {"AnalyticalDirection",  "VarSketchPPDimType",
                                                 "ViewDetailLevel",      "ReportOnlyOrMonitor",
                                                 "VqmEnums::SystemType", "VqmEnums::VqmRiseDropBuiltInType",
                                                 "EpisodeStatus"};
    // Compares whole names, so "Arr< ViewDetailLevel >" gives null. The results are literals and
    // outlive the argument.
    for (const std::string_view enumeration : enumerations)
        if (enumeration == typeName) return "int";
    return std::string_view(typeName) == "AStringWrapper" ? "AString" : nullptr;
}

void PairSerialization::setPropertySetNamer(AString (*getPairName)(const AString&)) {
    g_getPairName = getPairName;
}
