/*
 * Collects named counts and texts and writes the changed ones as journal comments. The list in
 * LogItems.def is expanded twice here, once into accessor functions and once into the entries that
 * the constructor makes. Accessors update an item without the lock, which guards only the maps.
 */
#include "Bedrock/Journal/Logs/LogSummary.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

LogSummary& getLogSummary() { return sharedInstance<LogSummary>(); }

// The static does the lookup under the lock on the first call; later calls go straight to the
// item.
#define LOG_ITEM(accessor, group, item)                                                                      \
    LogSummary::ItemAccessor& accessor() {                                                                   \
        static LogSummary::ItemAccessor value(group, item);                                                  \
        return value;                                                                                        \
    }
#include "Bedrock/Journal/Logs/LogItems.def"
#undef LOG_ITEM

LogSummary::LogSummary() {
// The entries are made directly, because an accessor would call getLogSummary() while this object
// is still being made.
#define LOG_ITEM(accessor, group, item) m_groups[group][item];
#include "Bedrock/Journal/Logs/LogItems.def"
#undef LOG_ITEM
}

LogSummary::ItemAccessor::ItemAccessor(const TCHAR* group, const TCHAR* item)
    : m_item(&getLogSummary().registerOne(group, item)) {}

LogSummary::ItemData& LogSummary::registerOne(const AString& group, const AString& item) {
    const std::lock_guard lock(m_lock);
    return m_groups[group][item];
}

std::optional<LogSummary::ItemAccessor> LogSummary::getItemIfExists(const AString& group,
                                                                    const AString& item) {
    const std::lock_guard lock(m_lock);
    // Looks up with find, since operator[] would create the missing group or item.
    const auto foundGroup = m_groups.find(group);
    if (foundGroup == m_groups.end()) return {};
    const auto found = foundGroup->second.find(item);
    if (found == foundGroup->second.end()) return {};
    return ItemAccessor(found->second);
}

void LogSummary::flushSummary() {
    Arr<AString> lines; // written without the lock, since a comment may report something itself
    {
        const std::lock_guard lock(m_lock);
        for (auto& [group, items] : m_groups) {
            bool isFirst = true;
            for (auto& [item, data] : items) {
                // Reading and zeroing are one step, so an increment from another thread lands in
                // this report or in the next, but is not lost.
                const LONG count = data.count.exchange(0);
                AString value = data.text.getAndClear();
                // An item whose changes cancel out, such as +3 and -3, is left out as well.
                if (value.isEmpty() && count == 0) continue;
                if (value.isEmpty()) value.format("%d", count);
                if (std::exchange(isFirst, false)) lines.appendOne(u"." + group);
                lines.appendOne(AString().format("...%s = %s", item, value));
            }
        }
    }
    if (!lines.empty()) FYI::fyiComment("Log Summary", true);
    for (const AString& line : lines) FYI::fyiComment(line);
}
