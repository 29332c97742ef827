/*
 * Holds what openChannelAccess() returns for as long as the scope lives.
 */
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"

#include "Bedrock/Managers/Life/APICallDepthManager.h"

IncrementSafeAppExceptionScope::IncrementSafeAppExceptionScope() : m_channelAccess(openChannelAccess()) {}
