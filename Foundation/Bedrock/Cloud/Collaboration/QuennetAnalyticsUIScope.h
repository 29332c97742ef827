// Times one operation of the user interface. If analytics data is pending both when the scope begins and when
// it ends, the end adds the duration and the name to that data and sends it; the data stays pending.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Measures/Samples.h"

#include <optional>

class QuennetAnalyticsUIScope {
public:
    explicit QuennetAnalyticsUIScope(const AString& name);
    QuennetAnalyticsUIScope(const QuennetAnalyticsUIScope&) = delete;
    QuennetAnalyticsUIScope& operator=(const QuennetAnalyticsUIScope&) = delete;
    virtual ~QuennetAnalyticsUIScope();

protected:
    QuennetAnalyticsUIScope() = default;

private:
    void send() const;

    AString m_name;
    std::optional<ClockSample> m_start;
};
