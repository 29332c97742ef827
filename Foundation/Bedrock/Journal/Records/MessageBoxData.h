// The answer that a person gave to a message box, with the message. When the journal is played, the box is
// answered without being shown.
#pragma once

#include "Bedrock/Journal/Records/JournalDataKinds.h"

class MessageBoxData : public JournalDataAnswerBox {
public:
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    void serialize(JournalEntryWrapper& entry) override;

    // Whether a box of this style (MB_OK and its kin) can give the answer; warns when it cannot.
    bool assertAnswerAppropriate(unsigned style) const;

    const AString& messageText() const { return m_messageText; }
    void messageText(const AString& text) { m_messageText = text; }

private:
    static JournalDataClass s_class;

    AString m_messageText;
};
