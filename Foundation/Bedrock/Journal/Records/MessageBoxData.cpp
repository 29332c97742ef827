#include "Bedrock/Journal/Records/MessageBoxData.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

#include <algorithm>
#include <vector>

JournalDataClass MessageBoxData::s_class(newJournalData<MessageBoxData>, "MessageBox", "0.0", true, false,
                                         true);

void MessageBoxData::serialize(JournalEntryWrapper& entry) {
    JournalDataAnswerBox::serialize(entry);
    entry.transfer(InvolvementStringAttributes::Message, m_messageText);
}

bool MessageBoxData::assertAnswerAppropriate(unsigned style) const {
    static const std::vector<int> answers[] = {
        {IDOK},        {IDOK, IDCANCEL},   {IDABORT, IDRETRY, IDIGNORE}, {IDYES, IDNO, IDCANCEL},
        {IDYES, IDNO}, {IDRETRY, IDCANCEL}};
    const unsigned type = style & 15;
    if (type < std::size(answers) && std::ranges::count(answers[type], answer())) return true;
    dbgWarn("Invalid message box response");
    return false;
}
