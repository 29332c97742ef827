#include "Bedrock/Diagnostics/SafeAppExceptionScope.h"

#include "Bedrock/Managers/APICallDepthManager.h"

// Opens channel access and keeps the result in the object.
IncrementSafeAppExceptionScope::IncrementSafeAppExceptionScope() : m_channelAccess(openChannelAccess()) {}
