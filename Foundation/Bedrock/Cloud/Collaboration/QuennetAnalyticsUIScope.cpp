#include "Bedrock/Cloud/Collaboration/QuennetAnalyticsUIScope.h"

#include "Bedrock/Cloud/Collaboration/Quennet.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <climits>

QuennetAnalyticsUIScope::QuennetAnalyticsUIScope(const AString& name) : m_name(name) {
    if (Quennet::analyticsInProgress()) m_start.emplace();
}

QuennetAnalyticsUIScope::~QuennetAnalyticsUIScope() {
    const bool succeeded = ignoreFailure([this] {
        if (m_start && Quennet::analyticsInProgress()) send();
    });
    if (!succeeded) dbgWarn("Exception thrown within Quennet Analytics Logging");
}

void QuennetAnalyticsUIScope::send() const {
    const double milliseconds = std::min<double>(m_start->measureElapsed(ClockSample()) * 1000.0, INT_MAX);
    Quennet::addAnalyticsData(QuennetFacetConstants::duration, AString().format("%d", int(milliseconds)));
    Quennet::addAnalyticsData(QuennetFacetConstants::contextCall, AString().format("GUI:%s", m_name));
    Quennet::logAnalyticsRequest(/*clear=*/false);
}
