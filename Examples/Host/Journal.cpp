// What the user does is written into a journal: entries that can be played again, and comments for people.
#include "Host.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Records/MessageBoxData.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

namespace {

void recordCommand(const TCHAR* tab, const TCHAR* command) {
    // Or the journal of a long day loses warnings.
    logging().flushComments();
    const SafeArchiveScope journal; // no other thread writes in between
    JournalEntryWrapper entry(journal(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/true);
    entry.addStringAttribute(InvolvementStringAttributes::StringValue1, tab, /*quote=*/true,
                             /*separator=*/true, /*respectMute=*/true, /*silent=*/false);
    entry.addStringAttribute(InvolvementStringAttributes::StringValue2, command, /*quote=*/true,
                             /*separator=*/false, /*respectMute=*/true, /*silent=*/false);
}

// Puts the values of records between commas, as the script language of this host wants them.
class ScriptArchive final : public FileArchiveBase {
public:
    ScriptArchive() { isStoring(true); }

private:
    bool startArg() override {
        jdc().print(u" , ");
        return true;
    }
    ADumpContext& jdc() override { return m_journal().jdc(); }

    const SafeArchiveScope m_journal;
};

void recordAnswer(const TCHAR* question, JournalDataAnswerBox::AnswerType answer) {
    MessageBoxData box;
    box.messageText(question);
    box.answer(answer);
    ScriptArchive journal;
    JournalEntryWrapper entry(journal, InvolvementWaypoints::GenericHint, u"Data", /*spaceAfter=*/true,
                              /*usage=*/true);
    entry.addStringAttribute(InvolvementStringAttributes::JournalTypeName, box.getExternalName(),
                             /*quote=*/true, /*separator=*/false, /*respectMute=*/true, /*silent=*/false);
    box.serialize(entry);
}

} // namespace

std::filesystem::path showJournal() {
    const std::filesystem::path path = hostFile("journal.txt");
    ManageLogging::changeActiveLog(
        makeOwner<CStdioFile>(path.u16string().c_str(), CFile::modeCreate | CFile::modeWrite));
    FYI::fyiComment("The sample host begins", true);
    recordCommand(u"Architecture", u"Wall");
    recordCommand(u"Architecture", u"Door");
    recordAnswer(u"The wall \"North\" is too short.\nMake it longer?", JournalDataAnswerBox::IDYES);
    FYI::fyiComment("A comment of two lines:\nnobody plays it");

    static LogSummary::ItemAccessor walls(u"Count", u"Walls");
    ++walls;
    logging().flushSummary();
    ManageLogging::changeActiveLog({});

    printFile(path);
    return path;
}
