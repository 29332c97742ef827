/*
 * Calls through a pointer that must be filled before the first access is opened.
 */
#include "Bedrock/Managers/Life/APICallDepthManager.h"

std::shared_ptr<void> (*g_openChannelAccess)() = nullptr;

std::shared_ptr<void> openChannelAccess() { return g_openChannelAccess(); }
