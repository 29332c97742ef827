// Messages by name, messages as resources, and the callbacks before a document is loaded.
#include "Bedrock/Managers/Events/StdMessage.h"
#include "Bedrock/Managers/Events/WindowMessages.h"
#include "Bedrock/Managers/Life/PreDocLoadCallback.h"
#include "Testing/PrintText.h"
#include "Testing/ProgramTexts.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

class DocumentLoader {
public:
    static void load() { RegisterPreDocLoadCallback::invokeCallbacks(); }
};

namespace {

TEST(WindowMessages, HaveOneNumberAName) {
    const auto ofTheLibrary = SystemHooks::_collectVmkWindowRegistrations();
    EXPECT_EQ(ofTheLibrary.begin()->second, u"VMKM_QueuedFunction");
    const unsigned first = SystemHooks::_registerWindowMessage("VMKM_First");
    EXPECT_EQ(SystemHooks::_registerWindowMessage("VMKM_First"), first);
    const unsigned second = SystemHooks::_registerWindowMessage("VMKM_Second");
    const vmk::Map<unsigned, AString> expected = {{first, "VMKM_First"}, {second, "VMKM_Second"}};
    EXPECT_EQ(SystemHooks::_collectVmkWindowRegistrations(), expected);
    EXPECT_TRUE(SystemHooks::_collectVmkWindowRegistrations().empty());
}

TEST(StdMessage, BecomesTextWhenItIsShown) {
    addProgramText(1, u"100% of %1!s!");
    addProgramText(2, u"%2!s! before %1!s!");
    EXPECT_EQ(StdMessage(ResourceId("one", 1)).getFormattedMessage(), u"100% of %1!s!");
    const StdMessage message(ResourceId("two", 2), "doors", "walls");
    EXPECT_EQ(StdMessage(message).getFormattedMessage(), u"walls before doors");
}

std::vector<int> g_called;

TEST(PreDocLoadCallback, RunsOnceForEachDocument) {
    ReportRecorder reports;
    const auto later = [] { g_called.push_back(3); };
    static void (*const s_later)() = later;
    const auto first = [] {
        g_called.push_back(1);
        RegisterPreDocLoadCallback{s_later};
    };
    const auto second = [] { g_called.push_back(2); };
    DocumentLoader::load();
    for (void (*const callback)() : {+first, +second, +first, static_cast<void (*)()>(nullptr)})
        RegisterPreDocLoadCallback{callback};
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("Null input to RegisterPreDocLoadCallback constructor.")));
    DocumentLoader::load();
    EXPECT_THAT(g_called, ElementsAre(1, 2));
    DocumentLoader::load();
    EXPECT_THAT(g_called, ElementsAre(1, 2, 1, 2, 3));
}

} // namespace
