// Named switches with which developers and testers change how the application behaves without a new build. A
// mode is one static object of the library that owns it:
//
//     static DebugModes::DebugMode g_robotic("Robotic", DebugModeCategory::Tools, "Runs without questions.");
//     if (g_robotic.isSet()) ...
//
// Modes are switched on by name, before or after their library is loaded.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

#include <atomic>
#include <mutex>

enum class DebugModeCategory : std::int32_t {
    Experimental,
    Prototype,
    Tools,
    TestPreserving,
    Obsolete,
    Unspecified
};

class KeepAllFyiCommentsScope;

namespace DebugModes {

class DebugMode {
public:
    DebugMode(const AString& name, DebugModeCategory category, const AString& description);
    ~DebugMode();
    DebugMode(const DebugMode&) = delete;
    DebugMode& operator=(const DebugMode&) = delete;

    const AString& getName() const { return m_name; }
    const AString& getDescription() const { return m_description; }
    DebugModeCategory getCategory() const { return m_category; }
    bool isSet() const { return m_isSet.load(std::memory_order_relaxed); }
    const std::atomic<bool>& flag() const { return m_isSet; } // for code that cannot know this class
    AString getCategoryString() const;
    AString getTypeAndDescription() const; // "[Tools] Runs without questions."

private:
    friend class DebugModeManager;
    friend class ::KeepAllFyiCommentsScope;
    void set(bool on) { m_isSet.store(on, std::memory_order_relaxed); }

    AString m_name;
    AString m_description;
    std::atomic<bool> m_isSet = false;
    DebugModeCategory m_category;
};

// The modes of the process by name, in any letter case.
class DebugModeManager {
public:
    static DebugModeManager& getInstance();

    void registerMode(DebugMode* mode);
    void unregisterMode(DebugMode* mode);

    bool isSet(const AString& name) const;
    vmk::Map<AString, DebugMode*> getAllModes() const;
    // Names that were asked for and never registered, as far as `doWarnings` has looked.
    vmk::Set<AString> getWarnableModes() const;

    void setMode(const AString& name, bool on);
    void setModeFromStatement(const AString& statement); // "name", "name=1" or "name=0"
    void silenceMode(const AString& name);               // suppresses the warning if there is no such mode

    // Reports the names that no library has registered. From the first time on, each is reported at once.
    void doWarnings();
    void dumpStatus() const;

private:
    mutable std::mutex m_lock;
    vmk::Map<AString, DebugMode*> m_modes;
    vmk::Set<AString> m_requested;
    vmk::Set<AString> m_silenced;
    vmk::Set<AString> m_warnable;
    AString m_duplicate;
    bool m_warningsDone = false;
};

inline bool isDebugModeSet(const AString& name) { return DebugModeManager::getInstance().isSet(name); }

} // namespace DebugModes
