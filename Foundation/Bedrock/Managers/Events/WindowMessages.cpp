#include "Bedrock/Managers/Events/WindowMessages.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Threads/Messages.h"

#include <mutex>

namespace {

struct RegisteredMessages {
    std::mutex mutex;
    vmk::Map<unsigned, AString> names;
};

RegisteredMessages& getRegisteredWindowsMessages() { return sharedInstance<RegisteredMessages>(); }

} // namespace

unsigned SystemHooks::_registerWindowMessage(const AString& name) {
    const unsigned message = RegisterWindowMessageW(name);
    if (FYI::g_FyiFilter & FYI::VerboseNotes)
        FYI::fyiComment(AString().format("::RegisterWindowMessage %s -> 0x%08x", name, message), false, false,
                        JournalCommentOutput::WhenVerbose);
    RegisteredMessages& registered = getRegisteredWindowsMessages();
    const std::lock_guard lock(registered.mutex);
    registered.names.insert({message, name});
    return message;
}

vmk::Map<unsigned, AString> SystemHooks::_collectVmkWindowRegistrations() {
    RegisteredMessages& registered = getRegisteredWindowsMessages();
    const std::lock_guard lock(registered.mutex);
    return std::exchange(registered.names, {});
}
