/*
 * Builds a minidump in memory and writes it out; for a full dump the writable regions of the
 * process follow straight from where they lie. MiniDumpWriteDump() drives it all: it reads the
 * memory map once, appends data to a DumpImage and closes each stream, and finish() lists the
 * streams in a directory at the end. Records refer to one another by offset, so contexts, stacks
 * and module names are put before the records that name them. Listing the other threads, the
 * modules and the text runs under tryStep(), so that a damaged process costs the dump only those
 * parts.
 */
#include "Platform/Faults/DumpFile.h"

#include "Platform/Base/Exceptions.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/CallStack.h"
#include "Platform/Faults/CrashHeap.h"
#include "Platform/Faults/CrashStep.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Files.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/System.h"
#include "Platform/System/SystemFiles.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <cxxabi.h>
#include <exception>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <typeinfo>
#include <ucontext.h>
#include <unistd.h>
#include <vector>

extern "C" void* __libc_stack_end; // where the first thread began

namespace {

enum StreamType : DWORD {
    ThreadList = 3,
    ModuleList = 4,
    MemoryList = 5,
    Exception = 6,
    SystemInfo = 7,
    Memory64List = 9,
    Comment = 10,
    MiscInfo = 15,
};

struct Register {
    const char* name;
    int here;       // in `ucontext_t`
    int inDumpFile; // offset in the record of an AMD64 thread
};
// Serves the binary record and the text alike; the names are padded to three characters to keep
// the columns of the text in line.
constexpr Register Registers[] = {
    {"rax", REG_RAX, 120}, {"rcx", REG_RCX, 128}, {"rdx", REG_RDX, 136}, {"rbx", REG_RBX, 144},
    {"rsp", REG_RSP, 152}, {"rbp", REG_RBP, 160}, {"rsi", REG_RSI, 168}, {"rdi", REG_RDI, 176},
    {"r8 ", REG_R8, 184},  {"r9 ", REG_R9, 192},  {"r10", REG_R10, 200}, {"r11", REG_R11, 208},
    {"r12", REG_R12, 216}, {"r13", REG_R13, 224}, {"r14", REG_R14, 232}, {"r15", REG_R15, 240},
    {"rip", REG_RIP, 248},
};

// Copied as it lies in memory into the Memory64List stream, so the order and width of the members
// are part of the file format.
struct Region {
    UInt64 start, size;
};

// The writable memory of the process.
std::vector<Region> writableRegions() {
    std::vector<Region> regions;
    const std::string maps = platform::contentOf("/proc/self/maps");
    for (std::size_t line = 0, next; line < maps.size(); line = next) {
        // Without a newline at the end, find() gives npos and `next` becomes the size, which ends
        // the loop.
        next = std::min(maps.find('\n', line), maps.size() - 1) + 1;
        char* end;
        // For "5000-7000 rw-p" the first call stops at the dash and the second behind 7000, which
        // leaves `end` at " rw". The region starts at 0x5000 and has 0x2000 bytes.
        const UInt64 start = std::strtoull(&maps[line], &end, 16), stop = std::strtoull(end + 1, &end, 16);
        if (std::string_view(end, 3) == " rw" &&
            reinterpret_cast<const void*>(start) != platform::crashHeap())
            regions.push_back({start, stop - start});
    }
    // In ascending order, as the system lists them; usedStack() relies on it.
    return regions;
}

// The dump under construction. Nothing is inserted or removed, so an offset once returned stays
// right even when the string moves. Offsets have 32 bits; the full memory stays out of the image.
class DumpImage {
public:
    explicit DumpImage(DWORD type) {
        // The two zeros from byte 8 on are the number of streams and the place of the directory,
        // filled in by finish().
        put(DWORD(0x504D444D), DWORD(0xA793), DWORD(0), DWORD(0), DWORD(0), DWORD(std::time(nullptr)),
            UInt64(type));
    }

    // Appends the values in order, each in its bare size without padding, and returns the offset
    // of the first. The argument types thus make the layout of the file, hence the casts at the
    // calls. An array goes in whole.
    template <class... T> DWORD put(const T&... values) {
        const DWORD at = size();
        (m_bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
        return at;
    }
    DWORD copy(const void* data, std::size_t count) {
        const DWORD at = size();
        m_bytes.append(static_cast<const char*>(data), count);
        return at;
    }
    void fill(std::size_t count) { m_bytes.append(count, 0); }
    DWORD size() const { return DWORD(m_bytes.size()); }

    // What was put since `start` is a stream.
    void endStream(StreamType type, DWORD start) { m_streams.push_back({type, size() - start, start}); }
    // The directory of the streams; its place is told in the head.
    const std::string& finish() {
        // Taken before the directory is appended, so that size() is where it will begin. Call this
        // once, after the last endStream().
        const DWORD head[] = {DWORD(m_streams.size()), size()};
        std::memcpy(m_bytes.data() + 8, head, sizeof head);
        copy(m_streams.data(), m_streams.size() * sizeof(Stream));
        return m_bytes;
    }

private:
    struct Stream {
        DWORD type, size, offset;
    };
    std::string m_bytes;
    std::vector<Stream> m_streams;
};

constexpr DWORD ContextSize = 1232;

// Returns the offset of the record. What is not set stays zero, the room for the vector registers
// included, so their contents do not get into the dump this way.
DWORD putThreadContext(DumpImage& image, const ucontext_t& thread) {
    char context[ContextSize] = {};
    const DWORD flags = 0x10000B, mxcsr = thread.uc_mcontext.fpregs ? thread.uc_mcontext.fpregs->mxcsr : 0;
    const DWORD processorFlags = DWORD(thread.uc_mcontext.gregs[REG_EFL]);
    std::memcpy(context + 48, &flags, 4);
    std::memcpy(context + 52, &mxcsr, 4);
    std::memcpy(context + 68, &processorFlags, 4);
    for (const Register& one : Registers)
        std::memcpy(context + one.inDumpFile, &thread.uc_mcontext.gregs[one.here], 8);
    return image.copy(context, sizeof context);
}

// For a waiting thread only REG_RSP and REG_RIP are filled in; the rest is zero and `fpregs` is
// null.
struct Thread {
    DWORD id;
    ucontext_t context;
};

// The other threads, but for those that run: of who waits, the system tells where it stands, and no more.
std::vector<Thread> waitingThreads() {
    std::vector<Thread> found;
    std::error_code ended;
    // The error code covers the opening of the directory only. A failure to advance throws, and
    // ends in the tryStep() of the caller.
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task", ended)) {
        const DWORD id = DWORD(std::atoi(task.path().filename().c_str()));
        // The caller puts this thread first, with the context of the fault.
        if (id == GetCurrentThreadId()) continue;
        // "number arguments... stack instruction", or "running"
        const std::string call = platform::contentOf(task.path() / "syscall");
        // In "-1 0x7ffc10 0x7f20" the last space precedes the instruction and the one before it
        // the stack. "running" has no space, and the thread is skipped.
        const std::size_t instruction = call.rfind(' '), stack = call.rfind(' ', instruction - 1);
        if (instruction == call.npos || stack == call.npos) continue;
        Thread& thread = found.emplace_back(Thread{id, {}});
        thread.context.uc_mcontext.gregs[REG_RSP] = std::strtoll(call.c_str() + stack, nullptr, 16);
        thread.context.uc_mcontext.gregs[REG_RIP] = std::strtoll(call.c_str() + instruction, nullptr, 16);
    }
    return found;
}

// The part of a stack that is in use, up to 256 KB; one that has overflowed begins above its pointer. The
// first thread's stack is followed by the environment, which may hold passwords.
Region usedStack(UInt64 pointer, const std::vector<Region>& writable) {
    // The first region that ends above the pointer. With one from 0x6000 to 0x9000, a pointer of
    // 0x6800 gives 0x2800 bytes from there, and one of 0x5F00, in the gap below, starts at 0x6000.
    const auto region =
        std::ranges::find_if(writable, [&](const Region& one) { return one.start + one.size > pointer; });
    if (region == writable.end()) return {pointer, 0};
    const UInt64 start = std::max(pointer, region->start);
    UInt64 end = region->start + region->size;
    const auto environment = reinterpret_cast<UInt64>(__libc_stack_end);
    if (environment > start && environment < end) end = environment;
    return {start, std::min<UInt64>(end - start, 256 * 1024)};
}

// The system keeps the vector registers in the frame of a signal, and copying a key has left it in them. They
// are blanked, in every such frame: no debugger needs them.
void blankVectorRegisters(std::string& stack, UInt64 address) {
    constexpr std::size_t Alignment = 64;
    // The state is aligned to 64 bytes, so only such addresses are tried: a stack copied from
    // 0x1010 is searched from offset 48, which is 0x1040. The live stack is not touched, as its
    // thread may go on.
    for (std::size_t at = -address % Alignment; at + sizeof(_fpstate) <= stack.size(); at += Alignment) {
        _fpx_sw_bytes description;
        char* const state = &stack[at];
        std::memcpy(&description, state + sizeof(_fpstate) - sizeof description, sizeof description);
        if (description.magic1 == FP_XSTATE_MAGIC1)
            std::memset(state, 0, std::min<std::size_t>(description.extended_size, stack.size() - at));
    }
}

// Empty when the thread has ended meanwhile, and its stack with it.
std::string copyStack(int memory, const Region& stack) {
    std::string copy(stack.size + sizeof(_fpstate), 0); // a frame that begins within the stack may end beyond
    // Through the descriptor, memory that cannot be read gives an error or a short count, where a
    // plain copy would fault.
    copy.resize(
        std::size_t(std::max<ssize_t>(pread(memory, copy.data(), copy.size(), off_t(stack.start)), 0)));
    blankVectorRegisters(copy, stack.start);
    // The surplus was there only to recognize a frame that crosses the end.
    copy.resize(std::min<std::size_t>(copy.size(), stack.size));
    return copy;
}

// The failed one first; its context is there already.
void putThreads(DumpImage& image, const std::vector<Thread>& threads, DWORD context,
                const std::vector<Region>& writable) {
    // Where a stack was in the process, and the offset of its copy. Both streams refer to the same
    // copy.
    struct Memory {
        UInt64 start;
        DWORD size, copy;
    };
    struct Entry {
        DWORD id, suspended, priorityClass, priority;
        UInt64 environment;
        Memory stack;
        DWORD contextSize, context;
    };
    // Entries are copied out as raw memory, so padding would shift what follows.
    static_assert(sizeof(Entry) == 48);
    std::vector<Entry> entries;
    std::vector<Memory> stacks;
    const platform::Descriptor memory(open("/proc/self/mem", O_RDONLY | O_CLOEXEC));
    for (const Thread& thread : threads) {
        const Region stack = usedStack(UInt64(thread.context.uc_mcontext.gregs[REG_RSP]), writable);
        const std::string copy = copyStack(memory.get(), stack);
        stacks.push_back({stack.start, DWORD(copy.size()), image.copy(copy.data(), copy.size())});
        // The list is empty in the first round only: the failed thread keeps the context passed
        // in, which the exception stream names too.
        if (!entries.empty()) context = putThreadContext(image, thread.context);
        entries.push_back({thread.id, 0, 0, 0, 0, stacks.back(), ContextSize, context});
    }
    // The stream begins after the stacks and contexts and holds just the count and the entries
    // that point back to them.
    DWORD start = image.put(DWORD(entries.size()));
    image.copy(entries.data(), entries.size() * sizeof(Entry));
    image.endStream(ThreadList, start);
    start = image.put(DWORD(stacks.size()));
    image.copy(stacks.data(), stacks.size() * sizeof(Memory));
    image.endStream(MemoryList, start);
}

void putModules(DumpImage& image) {
    const std::vector<platform::LoadedModule> modules = platform::loadedModules();
    std::vector<DWORD> names;
    for (const platform::LoadedModule& module : modules) {
        const CString path(platform::toNative(module.path).c_str()); // where a debugger finds it
        // The length is in bytes and leaves out the closing zero, which the copy includes: "/a"
        // gives 4, then 6 bytes.
        names.push_back(image.put(DWORD(path.GetLength() * 2)));
        image.copy(path.GetString(), std::size_t(path.GetLength() + 1) * 2);
    }
    const DWORD start = image.put(DWORD(modules.size()));
    for (std::size_t i = 0; i < modules.size(); ++i) {
        // Put field by field: the record has 108 bytes, and a struct with a 64-bit member would be
        // padded to 112.
        image.put(modules[i].base, DWORD(modules[i].size), UInt64(0), names[i]);
        image.fill(84); // versions and debug records, none
    }
    image.endStream(ModuleList, start);
}

// As which a debugger on this system knows the fault.
DWORD signalOf(DWORD code) {
    switch (code) {
    case EXCEPTION_GUARD_PAGE:
    case EXCEPTION_ACCESS_VIOLATION:
    case EXCEPTION_STACK_OVERFLOW:
        return SIGSEGV;
    case EXCEPTION_DATATYPE_MISALIGNMENT:
    case EXCEPTION_IN_PAGE_ERROR:
        return SIGBUS;
    case EXCEPTION_BREAKPOINT:
    case EXCEPTION_SINGLE_STEP:
        return SIGTRAP;
    case EXCEPTION_ILLEGAL_INSTRUCTION:
    case EXCEPTION_PRIV_INSTRUCTION:
        return SIGILL;
    }
    // Relies on the arithmetic codes lying side by side. Whatever is left, such as a thrown
    // object, counts as SIGABRT.
    const bool isArithmetic = code >= EXCEPTION_FLT_DENORMAL_OPERAND && code <= EXCEPTION_INT_OVERFLOW;
    return isArithmetic ? SIGFPE : SIGABRT;
}

const char* nameOfFault(DWORD code) {
    switch (code) {
// Each entry of the list becomes a case, so two entries with the same code would not compile.
#define FAULT(name, code, isFloatingPoint)                                                                   \
    case name:                                                                                               \
        return #name;
#include "Platform/Faults/FaultCodes.def"
#undef FAULT
    case EXCEPTION_ABORTED:
        return "EXCEPTION_ABORTED";
    case EXCEPTION_THROWN:
        return "EXCEPTION_THROWN";
    default:
        return "EXCEPTION_UNKNOWN";
    }
}

// Of the object whose way out has just ended.
std::string messageOfThrownObject() {
    // A bare `throw` without a current exception would call std::terminate().
    if (!std::current_exception()) return {};
    try {
        throw;
    } catch (const std::exception& exception) {
        return exception.what();
    } catch (CException* exception) {
        TCHAR message[512] = u"";
        exception->GetErrorMessage(message, std::size(message));
        return platform::utf8(message);
    } catch (...) {
        return {};
    }
}

std::string describe(const EXCEPTION_POINTERS* exception, const ucontext_t& thread) {
    std::string text;
    char line[256];
    // Cuts each piece at 255 characters; names of functions, files and modules are appended
    // directly and stay whole.
    const auto add = [&](const char* format, auto... values) {
        std::snprintf(line, sizeof line, format, values...);
        text += line;
    };
    if (exception) text = platform::describeFault(*exception->ExceptionRecord) + '\n';
    add("Thread %u\n\n", GetCurrentThreadId());
    for (const Register& one : Registers)
        add("%s %016llX\n", one.name, UInt64(thread.uc_mcontext.gregs[one.here]));

    // The stack begins where the thread failed, not in what handles the failure.
    void* frames[200];
    void** const end = frames + RtlCaptureStackBackTrace(0, DWORD(std::size(frames)), frames, nullptr);
    // If the failing address is not among the frames, `failed` equals `end`: all frames are
    // listed, and each counts as a return address.
    void** const failed = std::find(frames, end, reinterpret_cast<void*>(thread.uc_mcontext.gregs[REG_RIP]));
    text += '\n';
    for (void** frame = failed == end ? frames : failed; frame != end; ++frame) {
        const bool isReturnAddress = frame != failed;
        // A return address lies behind its call. The failing address is moved on by one byte, so
        // that it too lies behind the start of its instruction.
        const platform::CodeLocation place = platform::locate(static_cast<char*>(*frame) + !isReturnAddress);
        add("%p ", *frame);
        text += platform::utf8((place.function + u"  " + place.file).GetString());
        add(":%d  ", place.line);
        text += platform::utf8(place.module.GetString()) + '\n';
    }
    return text;
}

// Memory that cannot be read leaves a hole.
bool writeMemory(int file, const std::vector<Region>& regions, UInt64 offset) {
    for (const Region& region : regions) {
        for (UInt64 done = 0; done < region.size;) {
            const ssize_t count = pwrite(file, reinterpret_cast<const void*>(region.start + done),
                                         region.size - done, off_t(offset + done));
            // The system reads the memory here, so a bad page gives EFAULT and no signal. Other
            // errors, such as a full disk, end the dump.
            if (count < 0 && errno != EFAULT) return false;
            // After a failure, goes on at the next page: from 0x5010 that is 4080 bytes further.
            done += count > 0 ? UInt64(count) : 4096 - (region.start + done) % 4096;
        }
        // Holes count in full, since the list in the dump gives only sizes, from which a reader
        // adds up the places.
        offset += region.size;
    }
    // Gives the file its full length even when it ends in a hole.
    return ftruncate(file, off_t(offset)) == 0;
}

} // namespace

std::string platform::describeFault(const EXCEPTION_RECORD& record) {
    char line[256];
    std::snprintf(line, sizeof line, "%s (0x%08X) at %p", nameOfFault(record.ExceptionCode),
                  record.ExceptionCode, record.ExceptionAddress);
    std::string text = line;
    // The count is zero when a FaultScope reports an exception passing through it; no type is
    // known then.
    if (record.ExceptionCode == EXCEPTION_THROWN && record.NumberParameters) {
        const char* const mangled =
            reinterpret_cast<const std::type_info*>(record.ExceptionInformation[0])->name();
        // The demangled name comes from malloc(). It is null when demangling fails, and the
        // mangled name is used.
        const std::unique_ptr<char, void (*)(void*)> type(
            abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr), std::free);
        const std::string message = messageOfThrownObject();
        text += std::string(": ") + (type ? type.get() : mangled) + (message.empty() ? "" : ": ") + message;
    } else if (record.NumberParameters == 2) {
        const char* const access = record.ExceptionInformation[0] == 8 ? "executing"
                                   : record.ExceptionInformation[0]    ? "writing"
                                                                       : "reading";
        std::snprintf(line, sizeof line, ", %s %p", access,
                      reinterpret_cast<void*>(record.ExceptionInformation[1]));
        text += line;
    }
    return text;
}

BOOL MiniDumpWriteDump(HANDLE file, DWORD type, const EXCEPTION_POINTERS* exception) {
    const int descriptor = platform::descriptorOf(file);
    // Done before the first byte is written, as stacks and memory may hold private data. If the
    // rights cannot be set, there is no dump.
    if (descriptor < 0 || fchmod(descriptor, 0600)) {
        SetLastError(ERROR_INVALID_HANDLE);
        return false;
    }
    ucontext_t here;
    getcontext(&here);
    // Without the context of a fault, the dump shows the thread as it stands in this call.
    const ucontext_t& thread = exception && exception->ContextRecord ? *exception->ContextRecord : here;
    const DWORD threadId = GetCurrentThreadId();
    const std::vector<Region> writable = writableRegions();
    DumpImage image(type);

    constexpr WORD Amd64 = 9;
    // Reads as an empty string: a length of zero, then the closing zero.
    const DWORD emptyText = image.put(UInt64(0));
    DWORD start = image.put(Amd64, WORD(0), WORD(0), BYTE(sysconf(_SC_NPROCESSORS_ONLN)), BYTE(1), DWORD(0),
                            DWORD(0), DWORD(0), DWORD(0x8201), emptyText);
    // The fields above take 28 bytes; these complete the 56 of the record.
    image.fill(28);
    image.endStream(SystemInfo, start);

    constexpr DWORD miscInfoSize = 24, hasProcessId = 1;
    start = image.put(miscInfoSize, hasProcessId, DWORD(getpid()));
    image.fill(12);
    image.endStream(MiscInfo, start);

    const DWORD context = putThreadContext(image, thread);
    if (exception) {
        const EXCEPTION_RECORD& record = *exception->ExceptionRecord;
        // The signal stands where a debugger looks for the code, and the code itself follows it.
        start = image.put(threadId, DWORD(0), signalOf(record.ExceptionCode), record.ExceptionCode, UInt64(0),
                          record.ExceptionAddress, record.NumberParameters, DWORD(0),
                          record.ExceptionInformation, ContextSize, context);
        image.endStream(Exception, start);
    }

    std::vector<Thread> threads{{threadId, thread}};
    // If this fails, the dump still has the failed thread.
    platform::tryStep([&] {
        const std::vector<Thread> others = waitingThreads();
        threads.insert(threads.end(), others.begin(), others.end());
    });
    putThreads(image, threads, context, writable);
    // These read what the linker and the program keep on the heap. A stream that cannot be made is left out.
    platform::tryStep([&] { putModules(image); });
    // endStream() comes last in a step, so one that breaks off leaves bytes no stream names, and
    // the directory stays right.
    platform::tryStep([&] {
        const std::string text = describe(exception, thread);
        const DWORD comment = image.copy(text.c_str(), text.size() + 1);
        image.endStream(Comment, comment);
    });

    const bool isFull = type & MiniDumpWithFullMemory;
    UInt64 memory = 0;
    if (isFull) {
        constexpr UInt64 Directory = 8 * 12;
        // The memory must begin behind the directory, which is not there yet: room is kept for all
        // eight streams of 12 bytes, and a stream left out only leaves a gap. With an image of
        // 10000 bytes and 3 regions this gives 10000 + 16 + 48 + 96 = 10160.
        memory = image.size() + 16 + writable.size() * sizeof(Region) + Directory;
        start = image.put(UInt64(writable.size()), memory);
        image.copy(writable.data(), writable.size() * sizeof(Region));
        image.endStream(Memory64List, start);
    }
    const std::string& bytes = image.finish();
    DWORD written = 0;
    // WriteFile() writes at the current position but writeMemory() at absolute offsets, so the
    // file has to stand at its beginning.
    return WriteFile(file, bytes.data(), DWORD(bytes.size()), &written) &&
           (!isFull || writeMemory(descriptor, writable, memory));
}
