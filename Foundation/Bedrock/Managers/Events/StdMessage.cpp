#include "Bedrock/Managers/Events/StdMessage.h"

AString StdMessage::getFormattedMessage() const {
    AString text;
    text.loadString(m_resourceId);
    if (m_arguments.empty()) return text; // percent signs and all

    FmtArg inserts[3];
    for (int i = 0; i < m_arguments.size(); ++i) inserts[i] = platform::fmtArg(m_arguments[i]);
    return AString().vformatRes(text, {inserts, m_arguments.size()});
}
