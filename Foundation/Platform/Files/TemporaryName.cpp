#include "Platform/Files/TemporaryName.h"

#include <atomic>
#include <memory>
#include <unistd.h>

namespace {

struct Name {
    std::string path;
    pid_t maker = getpid();

    void remove() const {
        if (maker == getpid()) unlink(path.c_str()); // a forked child leaves its parent's files
    }
};

} // namespace

// Slots are reused and never freed, so that a crashing thread can walk them without a lock.
struct platform::TemporaryName::Slot {
    std::atomic<bool> isTaken = true;
    std::atomic<Name*> name = nullptr; // whoever takes it out removes the file
    Slot* next = nullptr;
};

namespace {

using Slot = platform::TemporaryName::Slot;

constinit std::atomic<Slot*> g_slots = nullptr;

Slot* takeSlot() {
    for (Slot* slot = g_slots; slot; slot = slot->next)
        if (!slot->isTaken.exchange(true)) return slot;
    Slot* const slot = new Slot{.next = g_slots};
    while (!g_slots.compare_exchange_weak(slot->next, slot)) {
    }
    return slot;
}

// For files that are still open at a normal end.
[[gnu::destructor]] void removeAtExit() {
    for (Slot* slot = g_slots; slot; slot = slot->next)
        if (const std::unique_ptr<Name> name{slot->name.exchange(nullptr)}) name->remove();
}

} // namespace

platform::TemporaryName::TemporaryName(const std::string& nativePath) : m_slot(takeSlot()) {
    m_slot->name = new Name{nativePath};
}

platform::TemporaryName::~TemporaryName() {
    if (const std::unique_ptr<Name> name{m_slot->name.exchange(nullptr)}) name->remove();
    m_slot->isTaken = false;
}

void platform::TemporaryName::removeAll() {
    for (Slot* slot = g_slots; slot; slot = slot->next)
        if (const Name* const name = slot->name.exchange(nullptr)) name->remove(); // the heap may be broken
}
