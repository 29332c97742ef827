// For static objects whose data other threads may use until the process is gone. Their destructors run when
// their module is unloaded, and must clean up; they also run when the process ends, and must then leave the
// data alone.
//
//     Registry g_registry;
//     const platform::ExitWatch g_watch(&g_registry); // in the same source file, after the object
//     Registry::~Registry() { if (!platform::isKeptAtExit(this)) clear(); }
#pragma once

namespace platform {

// Does nothing for an object on the heap or on a stack, whose data never stay.
class ExitWatch {
public:
    explicit ExitWatch(const void* object);
};

// For the destructor: returns true if the process ends. The module of the object then stays loaded, whoever
// frees it.
bool isKeptAtExit(const void* object);

} // namespace platform
