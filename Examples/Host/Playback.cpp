// A journal is played: a worker reads its statements, and the main thread does, whenever it is idle, what the
// user did.
#include "Host.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Journal/Playback/JournalFilterPlayBase.h"
#include "Bedrock/Journal/Playback/JournalFilterStreamBase.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"
#include "Bedrock/Journal/Playback/ScriptDef.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <cstdio>
#include <fstream>
#include <queue>
#include <tuple>

class JournalPlayable {
public:
    AString tab, command;
};

namespace {

// An application has a script language here. This one knows one statement: Jrn.Command "tab" , "command"
class ScriptEngine final : public Task {
public:
    ScriptEngine(const AString& path, JournalFilter& stream)
        : m_journal(StringUtil::toUtf8(path)), m_stream(stream) {}
    ~ScriptEngine() override { awaitResults(); }

private:
    unsigned produceResults() override {
        char tab[100], command[100];
        try {
            for (std::string line; std::getline(m_journal, line);)
                if (std::sscanf(line.c_str(), R"( Jrn.Command "%99[^"]" , "%99[^"]")", tab, command) == 2)
                    m_stream.Command(tab, command); // returns when the main thread has done it
        } catch (const AbortScriptPlayback&) {      // the user has had enough
        }
        return 0;
    }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fScriptEngine">(); }

    std::ifstream m_journal;
    JournalFilter& m_stream;
};

// Takes every kind of event, and passes over those that this host does not have.
class AnyEvent : public JournalFilterPlayBase {
#define JOURNAL_EVENT(kind, parameters, arguments)                                                           \
    void kind parameters override { std::ignore = std::tie arguments; }
#include "Bedrock/Journal/Playback/JournalEvents.def"
};

class PlayFilter final : public AnyEvent {
    void Command(AString tab, AString command) override { m_events.push({tab, command}); }

    void runScript(const ScriptDef& script) override {
        ManageWorkstationInput& input = workstationInput();
        input.launchScriptEngine(std::make_shared<ScriptEngine>(script.getScript(), *input.streamFilter()));
    }
    void streamEnded() override { std::puts("  and that is all"); }

    bool playbackOne() override {
        if (m_events.empty()) return false;
        const JournalPlayable event = m_events.front();
        m_events.pop();
        std::printf("  chooses %s on the tab %s\n", StringUtil::toUtf8(event.command).c_str(),
                    StringUtil::toUtf8(event.tab).c_str());
        return true;
    }
    JournalPlayable* getBufferedEvent() override { return nullptr; }
    JournalPlayable* peekBufferedEvent() override { return nullptr; }
    int currentLineNumber() override { return 0; }

    std::queue<JournalPlayable> m_events;
};

} // namespace

void showPlayback(const std::filesystem::path& journal) {
    std::puts("When this journal is played, its user");
    workstationInput().setScriptForPlayback(
        makeOwner<PlayFilter>(),
        ScriptDef(journal.u16string().c_str(), /*isFileName=*/true, /*isDebuggable=*/false));
    while (workstationInput().onAppIdle()) { // an application has its message loop round this
    }
    workstationInput().destroyScriptDef();
}
