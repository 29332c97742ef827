/*
 * Turns each call of the script into an object that remembers the operation and its arguments, and
 * passes it to `postItem`; `replay` later repeats the call on another filter.
 */
#include "Bedrock/Journal/Playback/JournalFilterStreamBase.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Platform/Values/Com.h"

#include <tuple>

namespace {

template <auto kind> class Event;

template <class... Arguments, void (JournalFilter::*kind)(Arguments...)>
class Event<kind> final : public XItem {
public:
    explicit Event(Arguments... arguments) : m_arguments(std::move(arguments)...) {}
    void replay(JournalFilter& target) override {
        std::apply([&](const auto&... arguments) { (target.*kind)(arguments...); }, m_arguments);
    }

private:
    // Decayed to values, `const AString&` to `AString`, since the script may go on while the item
    // is still in use.
    std::tuple<std::decay_t<Arguments>...> m_arguments;
};

} // namespace

#define JOURNAL_EVENT(kind, parameters, arguments)                                                           \
    void JournalFilterStreamBase::kind parameters {                                                          \
        postItem(makeOwner<Event<&JournalFilter::kind>> arguments);                                          \
    }
#include "Bedrock/Journal/Playback/JournalEvents.def"

void JournalFilterStreamBase::stop() {
    // Set before the signals, so that a woken thread sees it.
    stopping(true);
    signalReadyForItem();
    signalItemPosted();
}
