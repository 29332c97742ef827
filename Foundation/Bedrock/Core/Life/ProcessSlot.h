// One place in the process for each C++ type, whichever module asks for it.
//
// A static variable of an inline function or a template exists once per module that is loaded by name, so it
// must not hold process-wide state. Define such state in a source file, or keep it in the slot of a type:
// `Published`, `sharedInstance` and `firstInProcess` do.
//
// Types are matched by their qualified name and their size. A type in an anonymous namespace has a slot of
// its own in each source file.
#pragma once

#include <atomic>
#include <cstddef>
#include <typeinfo>

// Thread-safe. A slot is never destroyed, and may be used at load time and while the process ends.
class ProcessSlot {
public:
    template <class Key> static ProcessSlot& of() {
        ProcessSlot* const known = s_known<Key>.load(std::memory_order_acquire);
        return known ? *known : find(s_known<Key>, typeid(Key), sizeof(Key));
    }

    void* get() const { return m_object.load(std::memory_order_acquire); }
    void clear() { m_object = nullptr; }

    // Stores `candidate` unless the slot holds an object, and returns what it holds then. The module that
    // contains the stored object stays loaded.
    void* offer(void* candidate);

    // How the object of a slot is made.
    struct Factory {
        void* (*construct)();
        void (*enroll)(void* object); // runs before other threads see the object
    };
    // Returns the object, which is made first if the slot is empty. Threads that ask for this slot meanwhile
    // wait; other slots are not affected. If `construct` throws, the slot stays empty.
    void* getOrMake(const Factory& factory);

private:
    struct Entry;
    ProcessSlot() = default;
    static ProcessSlot& find(std::atomic<ProcessSlot*>& known, const std::type_info& type, std::size_t size);

    template <class Key> static inline constinit std::atomic<ProcessSlot*> s_known = nullptr; // per module

    std::atomic<void*> m_object = nullptr;
};

// For a constant-initialised object that a header defines, and of which each module may therefore have a
// copy: returns the copy that was offered first for the class `Key`. Its module stays loaded.
//
//     static Record& record() { return firstInProcess<Wall>(s_record); }
template <class Key, class T> T& firstInProcess(T& copy) {
    ProcessSlot& slot = ProcessSlot::of<T Key::*>();
    void* const first = slot.get();
    return *static_cast<T*>(first ? first : slot.offer(&copy));
}

// Keeps the module that contains `address` (code or static data) loaded until the process ends, unless it
// also contains `holder`, the static object that refers to it. Null stands for Bedrock as the holder.
void keepModuleLoaded(const void* address, const void* holder = nullptr);
