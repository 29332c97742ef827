// The objects of one load by their tags, and the pointers that refer to them without owning them first: plain
// pointers, and shared pointers to an object met before. Unless a plain pointer's target is there already and
// sure to stay, they are set when the whole graph is read, so that a graph that fails to load holds no cycle.
//
// A shared object whose first owner has been dropped is still loaded, as an orphan, since a later pointer may
// share it. If none does, it and all that it owns die with the load, and plain pointers to them stay null. To
// tell which, objects are grouped: the root and each shared object with what they own solely.
#pragma once

#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/LargeVector.h"
#include "Bedrock/Archive/Graph/NativeDeque.h"

#include <vector>

class ADDEntry;

struct LoadedObject {
    enum class Role : std::uint8_t {
        Unowned,  // only plain pointers have named it so far
        Embedded, // an old version's number for an object that nothing may point to
        External,
        Root,
        Sole,
        Shared,
    };

    void* object = nullptr;             // null if it is dropped
    const ARuntimeClass* cls = nullptr; // null for an external
    std::uint32_t ownerGroup = 0;
    Role role = Role::Unowned;
};

// Not exported, so that its functions can be inlined into each other.
class [[gnu::visibility("hidden")]] ObjectLinker {
public:
    // A group is named by the tag of its shared object, or one of these.
    static constexpr std::uint32_t s_rootGroup = 0;
    static constexpr std::uint32_t s_noGroup = 0xFFFFFFFF; // "owns" the orphans

    struct Link {
        void** pointer;
        const ADDEntry* entry;
        std::uint32_t tag;
        std::uint32_t group; // of the object that holds the pointer
    };

    explicit ObjectLinker(const AArchiveImpl& archive) : m_archive(archive) {
        m_objects.emplace_back();
    } // tag 0
    ObjectLinker(const ObjectLinker&) = delete;
    ~ObjectLinker() { releaseOrphans(); }

    // Returns the record of a tag other than 0; the caller gives a new one its role. Tags must first appear
    // in the order in which the store gave them out. The reference is valid until the next call.
    LoadedObject& GetLoadedObject(std::uint32_t tag) {
        if (tag < m_nextTag) return m_objects[tag];
        if (tag > m_nextTag) refuseTag(tag);
        ++m_nextTag;
        return m_objects.emplace_back();
    }
    // Takes note of the tag in a plain pointer.
    void acceptTag(std::uint32_t tag) {
        if (tag < m_nextTag) return;
        GetLoadedObject(tag);
        m_forwardTags.push_back(tag);
    }
    std::uint32_t nextTag() const { return m_nextTag; }
    void expectObjects(std::size_t count) { reserveMore(m_objects, count); }
    void SkipLoadedObjects(std::uint32_t count);

    void addReferrer(const Link& link) {
        __builtin_prefetch(&m_objects[link.tag].object);
        __builtin_prefetch(&m_objects[link.tag].role);
        m_recentLinks[m_recentLinkCount++] = link;
        if (m_recentLinkCount == std::size(m_recentLinks)) settleRecentLinks();
    }
    // Sets those recent pointers that need not wait. Call it once more when the graph is read.
    void settleRecentLinks();
    // Holds one reference to the object until releaseOrphans.
    void newRefCountOrphan(void* object, const ARuntimeClass* cls);
    void releaseOrphans() noexcept;

    bool hasUnresolved() const;
    // Returns the pointers whose targets no owner has defined; `link` leaves them null.
    std::vector<void* const*> findUnresolved() const;
    // Sets all pointers, or throws before setting any. Returns those that took a counted reference, and
    // appends to `dropped` where pointers of surviving groups stay null.
    std::vector<Link> link(std::vector<const void*>& dropped);
    // After `link`: whether the group's objects outlive the load.
    bool survives(std::uint32_t group) const { return m_survivingGroups.empty() || m_survivingGroups[group]; }

private:
    struct Orphan {
        void* object;
        const ARuntimeClass* cls;
    };

    [[noreturn]] void refuseTag(std::uint32_t tag) const;
    bool check(const Link& link) const; // false if its target is dropped
    void findSurvivingGroups();

    const AArchiveImpl& m_archive;
    LargeVector<LoadedObject> m_objects; // by tag
    std::uint32_t m_nextTag = 1;
    std::vector<std::uint32_t> m_forwardTags; // that a plain pointer named before any owner
    Link m_recentLinks[64];                   // they wait while the records of their targets are fetched
    std::size_t m_recentLinkCount = 0;
    NativeDeque<Link> m_links; // that wait for the end
    std::vector<Orphan> m_orphans;
    std::vector<bool> m_survivingGroups; // empty without orphans
};
