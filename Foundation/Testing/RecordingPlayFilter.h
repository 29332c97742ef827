// A play filter that keeps each event as a text, `Command("Architecture", "Wall")`, and plays nothing. Its
// script is a function that runs on a worker and calls the stream as the statements of a journal would.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Journal/Playback/JournalFilterPlayBase.h"
#include "Bedrock/Journal/Playback/JournalFilterStreamBase.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Values/Com.h"
#include "Testing/PrintText.h"

#include <deque>
#include <functional>

class JournalPlayable {
public:
    std::string text;
};

inline void PrintTo(const _variant_t& value, std::ostream* out) {
    _variant_t text = value;
    text.ChangeType(VT_BSTR);
    *out << value.vt << ':' << readable(text.bstrVal);
}

using Script = std::function<void(JournalFilter& journal)>;

// What the application's script engine does: it ends with the script.
class ScriptTask final : public Task {
public:
    ScriptTask(Script script, JournalFilterStreamBase& stream)
        : m_script(std::move(script)), m_stream(stream) {}
    ~ScriptTask() override { awaitResults(); }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fScript">(); }
    unsigned produceResults() override {
        try {
            m_script(m_stream);
        } catch (const AbortScriptPlayback&) {}
        return 0;
    }

private:
    const Script m_script;
    JournalFilterStreamBase& m_stream;
};

class RecordingPlayFilter : public JournalFilterPlayBase {
public:
    explicit RecordingPlayFilter(Script script = {}) : m_script(std::move(script)) {}

    std::deque<JournalPlayable> received;
    std::size_t played = 0; // of those
    int ends = 0;
    int line = 0;                         // of the journal
    std::function<void()> onNextReceived; // called once
    std::function<void()> onPlay = [] {};

    std::vector<std::string> texts() const {
        std::vector<std::string> texts;
        for (const JournalPlayable& event : received) texts.push_back(event.text);
        return texts;
    }

#define JOURNAL_EVENT(kind, parameters, arguments)                                                           \
    void kind parameters override { keep(#kind, std::tie arguments); }
#include "Bedrock/Journal/Playback/JournalEvents.def"

    void runScript(const ScriptDef&) override {
        workstationInput().launchScriptEngine(
            std::make_shared<ScriptTask>(m_script, *workstationInput().streamFilter()));
    }
    void streamEnded() override { ++ends; }
    bool playbackOne() override {
        if (played == received.size()) return false;
        ++played;
        onPlay();
        return true;
    }
    JournalPlayable* getBufferedEvent() override { return &received[played++]; }
    JournalPlayable* peekBufferedEvent() override { return &received[played]; }
    int currentLineNumber() override { return line; }

private:
    template <class Arguments> void keep(const char* kind, const Arguments& arguments) {
        JournalPlayable& event = received.emplace_back();
        if (const auto call = std::exchange(onNextReceived, {})) call();
        event.text = kind + std::apply( // they have lasted until here
                                [](const auto&... argument) {
                                    return testing::PrintToString(std::make_tuple(argument...));
                                },
                                arguments);
    }

    const Script m_script;
};
