/*
 * Compares dates as numbers of days with a small tolerance, and stores them as formatted text.
 */
#include "Bedrock/Properties/Assets/APropertyTime.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"

BEDROCK_DEFINE_PERSISTENT(APropertyTime) { DD_ENTRY(m_value); }

bool APropertyTime::isEqual(const AProperty& other) const {
    if (!AProperty::isEqual(other)) return false;
    constexpr double halfSecond = 1.0 / 172800; // in days
    const double date = static_cast<const APropertyTime&>(other).m_value;
    // Equality is tested first because, for a number so large that adding half a second changes
    // nothing, the strict comparisons would fail even between equal dates.
    return m_value == date || (m_value + halfSecond > date && date > m_value - halfSecond);
}

bool APropertyTime::write(AStorage& storage) const {
    AProperty::write(storage);
    storage.addToken(getValue().Format());
    return true;
}

bool APropertyTime::read(AStorage& storage) {
    AProperty::read(storage);
    return VarDateFromStr(storage.nextToken(), COleDateTime::userLocale, /*flags=*/0, &m_value) == S_OK;
}
