// Lets other libraries free memory when an allocation fails, and take part when the program ends after a
// fatal error. Derive from Hook and construct one object; the oldest hook is called first.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

enum class CrashSeverity : int;
enum class OutOfMemoryContext : int { DefaultAllocator = 0, LastAttempt = 3 };
enum class OutOfMemoryHandlerStatus : int { Released = 0, NotHandled = 1 };

class Hook {
public:
    static constexpr int s_notHandled = 0;
    static constexpr int s_handled = -1;
    static constexpr int s_handledLast = -2; // and no further hook is to be called

    Hook(const Hook&) = delete;
    Hook& operator=(const Hook&) = delete;
    virtual ~Hook();

    // Called within every allocation that finds no memory, which is tried again if some was released. The
    // thread may hold any lock, so take one only if it is free. An allocation that fails in here is not
    // reported, and exceptions are dropped.
    virtual OutOfMemoryHandlerStatus handleOutOfMemory(OutOfMemoryContext, std::size_t) {
        return OutOfMemoryHandlerStatus::NotHandled;
    }
    // Returns one of the three codes above.
    virtual int handleTerminateProgram(CrashSeverity, bool* /*showMessage*/) { return s_notHandled; }

    Hook* getNext() const { return m_next; }

    // Returns `s_handled` if memory was released, so that the allocation is worth another try.
    static int onOutOfMemory(OutOfMemoryContext context, std::size_t size);

    // Drops the exceptions that multiplexed data still holds for the calling thread.
    using Action = void (*)();
    static Action s_dropPendingExceptions; // filled by Wiring.cpp

protected:
    Hook();

private:
    friend class ManageHooks;
    friend class ManageSystemHooks;
    static int onTerminateProgram(CrashSeverity severity);

    Hook* m_next = nullptr;
};

class ManageHooks : public Published<ManageHooks, Manage> {
public:
    ~ManageHooks() override;
    const char* getManagerName() const override { return "ManageHooks"; }

    void _addHook(Hook* hook);
    void _removeHook(Hook* hook);

    // Visits the hooks until `visit` returns false. A hook may remove itself meanwhile.
    template <class Visit> void _forEachHook(Visit visit) {
        for (Hook* hook = m_first; hook;) {
            Hook* const next = hook->m_next;
            if (!visit(*hook)) return;
            hook = next;
        }
    }

private:
    Hook* m_first = nullptr;
};

inline ManageHooks& manageHooks() { return ManageHooks::singleton(); }
