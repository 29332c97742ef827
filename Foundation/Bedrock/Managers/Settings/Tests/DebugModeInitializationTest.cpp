#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Managers/Settings/Hook.h"
#include "Bedrock/Managers/Settings/ManageDebugModeInitialization.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Platform/Files/Environment.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <cstdlib>
#include <memory>
#include <sys/resource.h>

using DebugModes::DebugMode;
using DebugModes::DebugModeManager;

namespace {

AString join(const Arr<AString>& names) {
    AString text;
    for (const AString& name : names) text += name + u" ";
    return text;
}

// Answers as it is told, and writes down that it was asked.
class ToldHook : public Hook {
public:
    ToldHook(const TCHAR* name, int answer) : m_name(name), m_answer(answer) {}
    OutOfMemoryHandlerStatus handleOutOfMemory(OutOfMemoryContext context, std::size_t) override {
        s_asked += m_name + AString().format("%d ", int(context));
        return OutOfMemoryHandlerStatus(m_answer);
    }
    static inline AString s_asked;

private:
    AString m_name;
    int m_answer;
};

} // namespace

TEST(DebugModes, TheProfileIsReadLast) {
    const DebugMode a("ModeA", DebugModeCategory::Tools, ""), b("ModeB", DebugModeCategory::Tools, ""),
        c("ModeC", DebugModeCategory::Tools, "");
    SetEnvironmentVariableW(u"OstinDebugModes", u"modea; ModeB=1 ModeC=x");
    writeContent(inTestFolder(u"debug.ini"), "[DebugModes]\nMODEB=0\nNoSuchMode=1\n");
    {
        const TemporaryValueSetter window(managePrivateProfiles().isStartingUp(), true);
        managePrivateProfiles().loadProfile(inTestFolder(u"debug.ini"));
    }
    manageDebugModeInitialization().loadDebugModes();
    EXPECT_TRUE(a.isSet());
    EXPECT_FALSE(b.isSet());
    EXPECT_FALSE(c.isSet());
    const DebugMode late("NoSuchMode", DebugModeCategory::Tools, "");
    EXPECT_TRUE(late.isSet());
}

TEST(DebugModes, ListsTellWhatChanged) {
    const DebugMode b("B", DebugModeCategory::Tools, ""), c("C", DebugModeCategory::Tools, "");
    DebugModeManager::getInstance().setMode("B", true);
    DebugModeManager::getInstance().setMode("C", true);
    Arr<AString> former{"B", "A"}, present, modes, removed, unrecognized;
    manageDebugModeInitialization().processLists(&former, &present, &modes, &removed, &unrecognized);
    EXPECT_EQ(join(present), u"B C ");
    EXPECT_EQ(join(modes), u"B +C ");
    EXPECT_EQ(join(removed), u"-A ");
}

TEST(Hooks, AreAskedInOrderAndTwiceBeforeAnAllocationFails) {
    const ToldHook first(u"first", 1);
    EXPECT_EQ(Hook::onOutOfMemory(OutOfMemoryContext::DefaultAllocator, 8), 0);
    EXPECT_EQ(ToldHook::s_asked, u"first0 first3 ");
    ToldHook::s_asked = AString();
    const ToldHook second(u"second", 0), third(u"third", 0);
    EXPECT_EQ(Hook::onOutOfMemory(OutOfMemoryContext::DefaultAllocator, 8), -1);
    EXPECT_EQ(ToldHook::s_asked, u"first0 second0 ");
}

TEST(Hooks, AreAskedBeforeAStringFindsNoMemory) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer needs the whole address space";
#endif
    const ToldHook hook(u"hook", 1);
    const rlimit limit = {1 << 30, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &limit);
    EXPECT_THROW(AString(u'x', 600'000'000), std::bad_alloc);
    EXPECT_EQ(ToldHook::s_asked, u"hook0 hook3 ");
}

TEST(Hooks, ReleaseMemoryForEveryAllocator) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer needs the whole address space";
#endif
    static constexpr unsigned size = 1'500'000'000;
    struct Cache : Hook {
        std::unique_ptr<char[]> content{new char[size]};
        OutOfMemoryHandlerStatus handleOutOfMemory(OutOfMemoryContext, std::size_t) override {
            EXPECT_EQ(std::malloc(size), nullptr) << "though the hook asks itself";
            return OutOfMemoryHandlerStatus(std::exchange(content, nullptr) ? 0 : 1);
        }
    };
    const rlimit limit = {1u << 31, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &limit);
    for (void* (*const allocate)() : {+[] { return std::malloc(size); }, +[] { return std::calloc(1, size); },
                                      +[] { return std::realloc(std::malloc(8), size); }}) {
        const Cache cache;
        void* const block = allocate();
        EXPECT_TRUE(block);
        std::free(block);
    }
    {
        const Cache cache;
        EXPECT_NO_THROW(MemFileHandle().getFile()->SetLength(1'000'000'000));
    }
    const Cache cache;
    EXPECT_TRUE(Allor::Native::allo(1, size));
}
