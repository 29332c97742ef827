#include "Bedrock/Core/Text/SmartComma.h"

#include "Platform/Base/NeverDestroyed.h"

#include <utility>

const AString& SmartComma::get() {
    static const NeverDestroyed<AString> separator(u", "); // also for destructors at the end of the process
    static constinit const AString none;
    return std::exchange(m_isFirst, false) ? none : *separator;
}
