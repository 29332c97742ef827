/*
 * Captures return addresses by unwinding the stack, and turns an address into a function, file,
 * line and module. A walk keeps a jump target for its thread, so that endWalkThatFaulted() can end
 * it and the frames found so far remain. Lookups share one libbacktrace state under a lock; it is
 * made at the first lookup and replaced when an address is unknown and modules have been loaded
 * since. Names are demangled and stripped to the qualified function name.
 */
#include "Platform/Faults/CallStack.h"

#include "Platform/Files/Paths.h"
#include "Platform/System/Modules.h"

#include <algorithm>
#include <backtrace.h>
#include <csetjmp>
#include <cstdlib>
#include <cxxabi.h>
#include <link.h>
#include <memory>
#include <mutex>
#include <unwind.h>
#include <utility>

namespace {

void ignoreError(void*, const char*, int) {}

UInt64 countOfLoads() {
    UInt64 count = 0;
    dl_iterate_phdr(
        [](dl_phdr_info* module, std::size_t, void* context) {
            *static_cast<UInt64*>(context) = module->dlpi_adds;
            // Each entry carries the same process-wide count, so the first one is enough and 1
            // ends the iteration.
            return 1;
        },
        &count);
    return count;
}

// The debug information of the modules that were loaded when it was first asked. It is never freed.
class Symbols {
public:
    backtrace_state* state() {
        if (!m_state) {
            // Counted before the state exists: a module loaded in between then causes one needless
            // renewal instead of being missed.
            m_loads = countOfLoads();
            m_state = backtrace_create_state(nullptr, true, ignoreError, nullptr);
        }
        return m_state;
    }
    // Answers whether modules came since.
    bool renew() {
        if (!m_state || m_loads == countOfLoads()) return false;
        m_state = nullptr;
        return true;
    }

private:
    backtrace_state* m_state = nullptr;
    UInt64 m_loads = 0;
};

constinit thread_local sigjmp_buf* t_walk = nullptr;

struct Walk {
    void** frames;
    int size;
    volatile int count = 0; // also when a fault ends the walk
};

_Unwind_Reason_Code takeFrame(_Unwind_Context* context, void* argument) {
    Walk& walk = *static_cast<Walk*>(argument);
    void* const address = reinterpret_cast<void*>(_Unwind_GetIP(context));
    if (!address || walk.count == walk.size) return _URC_END_OF_STACK;
    walk.frames[walk.count] = address;
    walk.count = walk.count + 1;
    return _URC_NO_REASON;
}

// Recursive, so that a thread whose lookup faults can look up addresses in its handler without
// waiting for itself.
constinit std::recursive_mutex g_lock;
constinit Symbols g_symbols;

// Files of this library are told from the root of its source.
CString sourcePath(const std::string& file, bool isOwn) {
    if (!isOwn || !file.starts_with("./")) return platform::fromNative(file);
    // Drops only the dot: "./Base/Text.cpp" becomes "\source\Base\Text.cpp".
    CString path(file.c_str() + 1);
    path.Replace(u'/', u'\\');
    return u"\\source" + path;
}

} // namespace

WORD RtlCaptureStackBackTrace(DWORD skip, DWORD count, void* frames[], DWORD* hash) {
    void* all[256];
    void** const end = all + platform::walkStack(all, int(std::size(all)));
    // The walk also holds the frames of walkStack() and of this function. The caller's frame is
    // found by this function's return address, and skip counts from there. If it is not among the
    // entries, nothing is taken and the result is 0.
    void** const caller = std::find(all, end, __builtin_return_address(0));
    void** const first = caller + std::min<std::ptrdiff_t>(skip, end - caller);
    const auto taken = std::min<std::ptrdiff_t>(count, end - first);
    std::copy_n(first, taken, frames);
    if (hash) {
        *hash = 0;
        for (DWORD i = 0; i < taken; ++i) *hash += DWORD(reinterpret_cast<std::uintptr_t>(frames[i]));
    }
    return WORD(taken);
}

namespace platform {

// The unwinder reads the code that it does not know. On a damaged stack there may be none.
int walkStack(void* frames[], int size) {
    Walk walk = {frames, size};
    sigjmp_buf start;
    sigjmp_buf* const outer = std::exchange(t_walk, &start);
    // sigsetjmp() returns a second time, with 1, when a fault ended the walk. The 0 means that the
    // signal mask is not saved, so the jump leaves it as it is.
    if (!sigsetjmp(start, 0)) _Unwind_Backtrace(takeFrame, &walk);
    t_walk = outer;
    return walk.count;
}

void endWalkThatFaulted() {
    if (t_walk) siglongjmp(*t_walk, 1);
}

bool isOwnCode(const void* address) {
    dl_find_object here, there;
    if (_dl_find_object(const_cast<void*>(address), &there) || _dl_find_object(&g_symbols, &here))
        return false;
    const link_map& module = *there.dlfo_link_map;
    if (&module == here.dlfo_link_map) return true;
    const std::string_view path = here.dlfo_link_map->l_name;
    const std::string_view name = path.substr(path.rfind('/') + 1);
    const auto entry = [&](auto tag, auto matches) {
        for (const ElfW(Dyn)* dynamic = module.l_ld; dynamic->d_tag != DT_NULL; ++dynamic)
            if (dynamic->d_tag == tag && matches(*dynamic)) return true;
        return false;
    };
    const char* names = nullptr;
    entry(DT_STRTAB,
          [&](const ElfW(Dyn) & table) { return names = reinterpret_cast<const char*>(table.d_un.d_ptr); });
    // Values of DT_NEEDED are offsets into the string table. Only direct dependencies are listed
    // there, so a module that needs this one through another does not count.
    return names &&
           entry(DT_NEEDED, [&](const ElfW(Dyn) & needed) { return names + needed.d_un.d_val == name; });
}

// For "int app::max<int>(int, int) const", the backward scan matches the last ")" with its "(" and
// leaves "int app::max<int>"; the forward scan then starts the name after the space, giving
// "app::max<int>". A signature without a ")" skips the first scan.
std::string_view nameOfSignature(std::string_view signature) {
    // The last list of parameters stands before what qualifies the function, such as "const".
    std::size_t end = signature.rfind(')');
    for (int depth = 0; end != signature.npos; --end) {
        depth += signature[end] == ')' ? 1 : signature[end] == '(' ? -1 : 0;
        if (depth == 0) break;
        if (end == 0) return signature;
    }
    std::string_view name = signature.substr(0, end);
    // Function templates are written with the type of their result first.
    std::size_t start = 0;
    for (std::size_t i = 0, depth = 0; i < name.size(); ++i) {
        const char c = name[i];
        // An operator's name may hold spaces and brackets, as in "operator unsigned int" or
        // "operator<", so the scan stops before it.
        if (depth == 0 && name.substr(i).starts_with("operator") && (i == start || name[i - 1] == ':')) break;
        if (c == '<' || c == '(' || c == '{') ++depth;
        if ((c == '>' || c == ')' || c == '}') && depth) --depth;
        if (c == ' ' && depth == 0) start = i + 1;
    }
    return name.substr(start);
}

CodeLocation locate(const void* returnAddress) {
    struct Found {
        std::string function, symbol, file;
        int line = 0;
    };
    const auto inFunction = [](void* context, std::uintptr_t, const char* file, int line,
                               const char* function) {
        Found& found =
            *static_cast<Found*>(context); // inlined functions come first: the last one is the real one
        if (file) found.file = file, found.line = line;
        if (function) found.function = function;
        return 0;
    };
    const auto ofSymbol = [](void* context, std::uintptr_t, const char* name, std::uintptr_t,
                             std::uintptr_t) {
        if (name) static_cast<Found*>(context)->symbol = name;
    };
    Found found;
    // The call that will return there, not what follows it.
    const auto address = reinterpret_cast<std::uintptr_t>(returnAddress) - 1;
    {
        const std::lock_guard lock(g_lock);
        // Repeats only when neither source knew the address and renew() saw new modules, so it
        // ends once the count stands still.
        do {
            backtrace_pcinfo(g_symbols.state(), address, inFunction, ignoreError, &found);
            backtrace_syminfo(g_symbols.state(), address, ofSymbol, ignoreError, &found);
        } while (found.symbol.empty() && found.function.empty() && g_symbols.renew());
    }
    const std::string& mangled = found.symbol.empty() ? found.function : found.symbol;
    const std::unique_ptr<char, void (*)(void*)> readable(
        abi::__cxa_demangle(mangled.c_str(), nullptr, nullptr, nullptr), std::free);
    // Names that cannot be demangled, such as "main", are used as they are. The view points into
    // readable or found, which must outlive it.
    const std::string_view function = readable ? nameOfSignature(readable.get()) : mangled;

    CodeLocation location{.function = CString(function.data(), int(function.size())),
                          .file = sourcePath(found.file, isOwnCode(returnAddress)),
                          .line = found.line,
                          .module = {}};
    dl_find_object object;
    if (!_dl_find_object(reinterpret_cast<void*>(address), &object))
        location.module = GetModuleFileNameW(reinterpret_cast<HMODULE>(object.dlfo_link_map));
    return location;
}

} // namespace platform
