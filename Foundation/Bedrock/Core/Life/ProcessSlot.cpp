#include "Bedrock/Core/Life/ProcessSlot.h"

#include "Platform/System/Modules.h"

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <string_view>
#include <utility>

namespace {

// What tells types apart across modules.
struct TypeKey {
    std::string_view name;
    std::size_t size;
    const void* file; // an address in the source file of a file-local type, otherwise null

    bool operator==(const TypeKey&) const = default;
};

// GCC marks the name of a file-local type with a star, which `name()` skips; clang does not mark it.
struct MarkedTypeInfo : std::type_info {
    static bool isFileLocal(const std::type_info& type) {
        const char* const name = type.*&MarkedTypeInfo::__name;
        return *name == '*' || std::strstr(name, "_GLOBAL__N_");
    }
};

const char g_inBedrock = 0;

} // namespace

// The table takes no lock and does not use operator new: crash handlers and the out-of-memory handler look
// for singletons.
struct ProcessSlot::Entry : ProcessSlot {
    explicit Entry(const TypeKey& typeKey) : key(typeKey) {}

    // The name is copied behind the entry, since its module may be unloaded.
    static Entry* make(TypeKey key) {
        void* const memory = std::malloc(sizeof(Entry) + key.name.size());
        if (!memory) throw std::bad_alloc();
        char* const name = static_cast<char*>(memory) + sizeof(Entry);
        key.name = {name, key.name.copy(name, key.name.size())};
        return new (memory) Entry(key);
    }

    static Entry& findOrAdd(const TypeKey& key) {
        constexpr std::size_t bucketCount = 1024;
        static constinit std::atomic<Entry*> buckets[bucketCount] = {};
        std::atomic<Entry*>& bucket = buckets[std::hash<std::string_view>()(key.name) % bucketCount];
        Entry* added = nullptr;
        for (Entry* head = bucket;;) {
            for (Entry* entry = head; entry; entry = entry->next) {
                if (entry->key != key) continue;
                std::free(added);
                return *entry;
            }
            if (!added) added = make(key);
            added->next = head;
            if (bucket.compare_exchange_strong(head, added)) return *added;
        }
    }

    const TypeKey key;
    Entry* next = nullptr;
    std::recursive_mutex making;
    void* enrolling = nullptr; // guarded by `making`
};

ProcessSlot& ProcessSlot::find(std::atomic<ProcessSlot*>& known, const std::type_info& type,
                               std::size_t size) {
    Entry& entry =
        Entry::findOrAdd({type.name(), size, MarkedTypeInfo::isFileLocal(type) ? &known : nullptr});
    known.store(&entry, std::memory_order_release);
    return entry;
}

void* ProcessSlot::offer(void* candidate) {
    void* first = nullptr;
    if (!m_object.compare_exchange_strong(first, candidate)) return first;
    keepModuleLoaded(candidate);
    return candidate;
}

void* ProcessSlot::getOrMake(const Factory& factory) {
    Entry& entry = static_cast<Entry&>(*this);
    const std::lock_guard lock(entry.making);
    if (void* const object = get()) return object;
    if (entry.enrolling) return entry.enrolling;

    struct Publication {
        Entry& entry;
        ~Publication() { entry.m_object = std::exchange(entry.enrolling, nullptr); }
    };
    entry.enrolling = factory.construct();
    const Publication publication{entry};
    factory.enroll(entry.enrolling);
    return entry.enrolling;
}

void keepModuleLoaded(const void* address, const void* holder) {
    const HMODULE module = platform::moduleAt(address);
    if (module != platform::moduleAt(holder ? holder : &g_inBedrock)) platform::keepLoaded(module);
}
