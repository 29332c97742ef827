#include "Bedrock/Managers/Life/PreDocLoadCallback.h"

#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace {

// Never destroyed: modules register before and after this file has its turn.
std::vector<void (*)()>& callbacks() {
    static NeverDestroyed<std::vector<void (*)()>> all;
    return *all;
}

} // namespace

RegisterPreDocLoadCallback::RegisterPreDocLoadCallback(void (*const callback)()) {
    std::vector<void (*)()>& all = callbacks();
    if (!callback)
        dbgWarn("Null input to RegisterPreDocLoadCallback constructor.");
    else if (std::find(all.begin(), all.end(), callback) == all.end()) {
        all.push_back(callback);
        keepModuleLoaded(std::bit_cast<const void*>(callback));
    }
}

void RegisterPreDocLoadCallback::invokeCallbacks() {
    // Those that a callback registers wait for the next document.
    const std::size_t count = callbacks().size();
    for (std::size_t i = 0; i < count; ++i) callbacks()[i]();
}
