// RapidJSON as the library's own sources use it. Include it through this header only, so that all files agree
// on its configuration.
#pragma once

#include <cstdlib>
#include <new>
#include <stdexcept>

// RapidJSON uses what it allocates without a look, null or not. Inside its namespace, `std::malloc` and
// `std::realloc` find these first. Inlined, they would slow the parser down.
namespace rapidjson::std {

using namespace ::std;

inline void* orThrow(void* block) {
    if (!block) throw bad_alloc();
    return block;
}
[[gnu::noinline]] inline void* malloc(size_t size) { return orThrow(::malloc(size)); }
[[gnu::noinline]] inline void* realloc(void* block, size_t size) { return orThrow(::realloc(block, size)); }

} // namespace rapidjson::std

#define RAPIDJSON_ASSERT(condition) ((condition) ? void() : throw std::logic_error("JSON: " #condition))
#include <rapidjson/document.h>

#include "Bedrock/Exchange/Json/JSONValue.h"

#include <set>
#include <vector>

namespace JSON {

// A root, and the pools that hold what lies below it.
struct Value::Tree {
    using Pool = std::shared_ptr<RapidPool>;

    static Pool newPool(std::size_t chunkBytes);

    Pool pool;                   // allocates new content; null until there is some
    std::set<Pool> foreignPools; // of content that was moved here
    std::size_t parsedBytes = 0; // about the size of the pool, for a parsed tree
    RapidValue root;
};

// Reports a tree to a RapidJSON handler, as `Accept` does, but without recursion: a tree that was built by a
// program may have any depth.
template <class Handler> void traverse(const RapidValue& root, Handler& handler) {
    struct OpenContainer {
        const RapidValue* container;
        unsigned next;
    };
    std::vector<OpenContainer> open;
    const auto enter = [&](const RapidValue& value) {
        if (value.IsObject()) {
            handler.StartObject();
            open.push_back({&value, 0});
        } else if (value.IsArray()) {
            handler.StartArray();
            open.push_back({&value, 0});
        } else {
            value.Accept(handler);
        }
    };
    enter(root);
    while (!open.empty()) {
        const RapidValue& container = *open.back().container;
        const unsigned index = open.back().next++;
        if (container.IsArray() && index < container.Size()) {
            enter(container[index]);
        } else if (container.IsObject() && index < container.MemberCount()) {
            const auto& member = container.MemberBegin()[index];
            handler.Key(member.name.GetString(), member.name.GetStringLength(), /*copy=*/true);
            enter(member.value);
        } else {
            open.pop_back();
            if (container.IsArray())
                handler.EndArray(index);
            else
                handler.EndObject(index);
        }
    }
}

RapidValue copyInto(RapidPool& pool, const RapidValue& source);

// For an object that outlives a failure: it stays as it was if there is no memory. RapidJSON's own call would
// leave it with a larger capacity than it has, and later members would be written beyond its end.
void addMember(RapidValue& object, RapidValue name, RapidValue value, RapidPool& pool);

} // namespace JSON
