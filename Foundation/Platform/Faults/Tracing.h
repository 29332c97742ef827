// Trace events for in-process measurement. A provider costs one flag test while no sink is set:
//
//     if (g_provider.isEnabled(5)) g_provider.write(5, "Loaded", {{"Task", "Model"}, {"Bytes", size}});
#pragma once

#include "Platform/Base/Types.h"

#include <initializer_list>

namespace platform {

struct TraceField {
    constexpr TraceField(const char* name, const char* text) : name(name), text(text) {}
    constexpr TraceField(const char* name, UInt64 number) : name(name), number(number) {}
    const char* name;
    const char* text = nullptr; // null: the number is the value
    UInt64 number = 0;
};

class TraceProvider {
public:
    constexpr TraceProvider(const char* name, const GUID& id) : name(name), id(id) {}
    bool isEnabled(int level) const;
    void write(int level, const char* event, std::initializer_list<TraceField> fields) const;

    const char* const name;
    const GUID id;
};

// Receives the events up to that level, on the threads that write them; null ends it.
using TraceSink = void (*)(const TraceProvider&, int level, const char* event,
                           std::initializer_list<TraceField> fields);
void setTraceSink(TraceSink sink, int level);

} // namespace platform
