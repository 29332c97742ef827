#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Records/MessageBoxData.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <sstream>

using testing::ElementsAre;

namespace {

// Frames each value as an application that plays journals does, and reads back what stands in the frames.
class PlayingArchive final : public FileArchiveBase {
public:
    explicit PlayingArchive(const TCHAR* path)
        : m_dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite)) {}
    void play(const std::string& values) {
        isStoring(false);
        m_values.str(values);
    }

private:
    void endArg() override { m_dc.print(u"\n"); }
    ADumpContext& jdc() override { return m_dc; }
    std::string next() {
        std::string value;
        std::getline(m_values, value);
        return value;
    }
    void deserialize_double(double& value) override { value = std::stod(next()); }
    void deserialize_int(int& value) override { value = std::stoi(next()); }
    void deserialize_bool(bool& value) override { value = next() == "1"; }
    void deserialize_string(AString& value) override {
        const std::string quoted = next();
        value = AString(quoted.substr(1, quoted.size() - 2).c_str());
    }

    ADumpContext m_dc;
    std::istringstream m_values;
};

// Reads the values into the record, and returns what it then writes.
std::string played(JournalData& record, const std::string& values) {
    const CString path = inTestFolder(u"values.txt");
    PlayingArchive archive(path);
    archive.play(values);
    JournalEntryWrapper entry(archive, false);
    record.serialize(entry);
    archive.isStoring(true);
    record.serialize(entry);
    archive.jdcFlush();
    return contentOf(path);
}

template <class Kind> std::string played(const std::string& values) {
    struct Concrete final : Kind {
        JournalDataClass& getJournalDataClass() const override {
            return *JournalDataClass::getClass(u"MessageBox");
        }
    } record;
    return played(record, values);
}

} // namespace

TEST(JournalData, OfEveryKindIsReadAsItWasWritten) {
    const auto expectKept = [](const auto& play, const std::string& values) {
        EXPECT_EQ(play(values), values);
    };
    expectKept(played<JournalDataAnswerBox>, "\"IDYES\"\n");
    expectKept(played<JournalDataAttribute>, "\"one\"\n");
    expectKept(played<JournalDataAttribute2>, "\"one\"\n\"two\"\n");
    expectKept(played<JournalDataAttribute3>, "\"one\"\n\"two\"\n\"three\"\n");
    expectKept(played<JournalDataFileName>, "\"C:\\plans\\house.ozn\"\n");
    expectKept(played<JournalDataBool>, "1\n");
    expectKept(played<JournalDataInt>, "-1\n");
    expectKept(played<JournalDataInt2>, "1\n2\n");
    expectKept(played<JournalDataInt3>, "1\n2\n3\n");
    std::string doubles;
    const auto upTo = [&](int count) {
        doubles.clear();
        for (int i = 0; i < count; ++i) doubles += std::to_string(i) + ".12345678901234\n";
        return doubles;
    };
    expectKept(played<JournalDataDouble>, upTo(1));
    expectKept(played<JournalDataDouble2>, upTo(2));
    expectKept(played<JournalDataPosition>, upTo(3));
    expectKept(played<JournalDataPosition2>, upTo(6));
    expectKept(played<JournalDataViewFrame>, upTo(10));
    EXPECT_EQ(played<JournalDataAnswerBox>("\"idyes\"\n"), "\"InvalidAnswerType\"\n");
}

TEST(JournalData, OfDiagnosticsIsReadAsItWasWritten) {
    for (const auto& [name, values] : {std::pair(u"VMCheck", "\"2019(1.0)\"\n1000\n2000\n"),
                                       std::pair(u"IgnoreWarning", "\"wall\"\n\"Ann\"\n\"May\"\n")})
        EXPECT_EQ(played(*JournalDataClass::getClass(name)->instantiate(), values), values);
    JournalData& mode = *JournalDataClass::getClass(u"DebugMode")->instantiate();
    EXPECT_EQ(played(mode, "\"robotic\"\n1\n"), "\"robotic\"\n1\n");
    mode.executeDirective();
    EXPECT_TRUE(DebugModes::Robotic.isSet());
}

TEST(JournalData, AsksTheJournalManagerWhatLiesAhead) {
    struct Asked final : JournalMgrBase {
        bool lookAhead(JournalData*, bool first, bool second, bool third) override {
            flags = {first, second, third};
            return true;
        }
        std::vector<bool> flags;
    } mgr;
    MessageBoxData box;
    const std::pair<unsigned, std::vector<bool>> cases[] = {
        {0, {true, true, false}}, {1, {true, false, false}}, {6, {false, true, true}}};
    for (const auto& [flags, asked] : cases) {
        EXPECT_TRUE(box.lookAhead(flags));
        EXPECT_EQ(mgr.flags, asked);
    }
}

TEST(JournalDataClass, CanBeReplacedForAWhile) {
    const CommentRecorder notes;
    JournalDataClass* const box = JournalDataClass::getClass(u"MessageBox");
    ASSERT_NE(box, nullptr);
    {
        JournalDataClass other(newJournalData<MessageBoxData>, "Other", "1.0", false, false, false);
        const JournalDataClassRegistrySetter outer("MessageBox", &other);
        const JournalDataClassRegistrySetter inner("MessageBox", nullptr);
        const JournalDataClassRegistrySetter unknown("messagebox", &other);
        EXPECT_EQ(JournalDataClass::getClass(u"MessageBox"), nullptr);
        EXPECT_EQ(JournalDataClass::getClass(u"messagebox"), nullptr);
    }
    EXPECT_EQ(JournalDataClass::getClass(u"MessageBox"), box);
    EXPECT_EQ(JournalDataClass::getClass(u"Other"), nullptr);
    EXPECT_THAT(notes.comments,
                ElementsAre(AString("JournalDataClass entry for MessageBox changed to non-NULL"),
                            AString("JournalDataClass entry for MessageBox changed to NULL"),
                            AString("JournalDataClass entry for MessageBox restored to non-NULL"),
                            AString("JournalDataClass entry for MessageBox restored to non-NULL")));
}

TEST(JournalDataClass, HasItsNameToItself) {
    const ReportRecorder reports;
    const auto again = [] {
        JournalDataClass(newJournalData<MessageBoxData>, "MessageBox", "0.0", true, false, true);
    };
    EXPECT_THROW(again(), DbgCrashException);
    EXPECT_THAT(reports.crashes, ElementsAre("duplicate definition for JournalData MessageBox"));
    EXPECT_NE(JournalDataClass::getClass(u"MessageBox"), nullptr);
}

TEST(MessageBoxData, GivesOnlyAnswersThatTheBoxHas) {
    const ReportRecorder reports;
    const std::string styles[] = {"", "01", "135", "2", "25", "2", "34", "34", "", ""}; // by answer
    int refused = 0;
    for (int answer = 0; answer < 10; ++answer)
        for (unsigned type = 0; type < 7; ++type) {
            MessageBoxData box;
            box.answer(answer);
            const bool fits = styles[answer].find(char('0' + type)) != std::string::npos;
            EXPECT_EQ(box.assertAnswerAppropriate(0x20 | type), fits) << answer << " for " << type;
            refused += !fits;
        }
    EXPECT_EQ(reports.warnings.size(), std::size_t(refused));
}

TEST(BroadcastJournalExit, StaysFailed) {
    BroadcastJournalExit exit;
    exit.broadcast();
    EXPECT_FALSE(exit.hasFailed());
    exit.addFailureStatus(true);
    exit.addFailureStatus(false);
    EXPECT_TRUE(exit.hasFailed());
}
