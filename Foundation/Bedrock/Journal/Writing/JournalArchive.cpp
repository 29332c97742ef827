#include "Bedrock/Journal/Writing/JournalArchive.h"

#include "Bedrock/Core/Text/StringUtil.h"

#include <algorithm>

JournalArchiveBase& JournalArchiveBase::flush() {
    if (!m_muted) jdcFlush();
    return *this;
}

void JournalArchiveBase::jdcFlush() { jdc().Flush(); }
void JournalArchiveBase::jdcChangeIndent(int delta) { jdc().changeIndent(delta); }
void JournalArchiveBase::jdcSetIndent(int indent) { jdc().setIndent(std::max(indent, 0)); }

AString JournalArchiveBase::enquote(const AString& text) { return StringUtil::enquoteForVB(text); }

JournalArchiveBase& JournalArchiveBase::operator>>(float& value) {
    double wide = value;
    deserialize_double(wide);
    value = float(wide);
    return *this;
}

JournalFileArchive::JournalFileArchive(Owner<CStdioFile> file)
    : m_dumpContext(new ADumpContext(file.relinquish())) {}
