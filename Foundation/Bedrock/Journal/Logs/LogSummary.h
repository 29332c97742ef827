// Named counters and texts that any part of the library updates while the application runs. The journal gets
// those that changed as a block of comments; then they start anew. Those of the library itself are listed in
// LogItems.def and reached by their functions:
//
//     ++_countPeeks();
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/ExchangeString.h"

#include <mutex>
#include <optional>

class LogSummary {
public:
    struct ItemData {
        std::atomic<LONG> count = 0;
        ExchangeString text; // reported in place of the count when there is one
    };

    class ItemAccessor {
    public:
        // Makes the item when there is none yet.
        ItemAccessor(const TCHAR* group, const TCHAR* item);
        explicit ItemAccessor(ItemData& item) : m_item(&item) {}

        LONG operator++() { return ++m_item->count; }
        LONG bumpCounter() { return ++m_item->count; }
        LONG operator+=(LONG n) { return m_item->count.fetch_add(n); } // returns the previous count
        LONG getCount() const { return m_item->count; }
        void setCount(LONG count) { m_item->count = count; }
        void setString(const TCHAR* text) { m_item->text.storeNewValue(text); }

    private:
        ItemData* m_item;
    };

    LogSummary(); // with the items of LogItems.def

    std::optional<ItemAccessor> getItemIfExists(const AString& group, const AString& item);
    // Writes into the journal what changed since the last time.
    void flushSummary();

private:
    ItemData& registerOne(const AString& group, const AString& item);

    std::mutex m_lock; // of the maps; items stay at their address
    vmk::Map<AString, vmk::Map<AString, ItemData>> m_groups;
};

LogSummary& getLogSummary();

#define LOG_ITEM(accessor, group, item) LogSummary::ItemAccessor& accessor();
#include "Bedrock/Journal/Logs/LogItems.def"
#undef LOG_ITEM
