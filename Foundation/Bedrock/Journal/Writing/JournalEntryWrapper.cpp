#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

#include "Bedrock/Journal/Playback/JournalFilter.h"
#include "Bedrock/Journal/Usage/InvolvementDataAccess.h"
#include "Bedrock/Journal/Writing/JournalComment.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Platform/Base/IgnoreFailure.h"

JournalEntryWrapper::JournalEntryWrapper(JournalArchiveBase& archive, Owner<ZQHEntryWrapperInterface> usage)
    : m_archive(archive), m_usage(std::move(usage)) {}

JournalEntryWrapper::JournalEntryWrapper(JournalArchiveBase& archive, bool usage)
    : JournalEntryWrapper(archive, getJournalMgr()->createZQHEntryWrapperInterface(usage)) {}

JournalEntryWrapper::JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint,
                                         const AString& name, bool spaceAfter, bool usage)
    : JournalEntryWrapper(archive, usage) {
    start(waypoint, name, spaceAfter);
}

JournalEntryWrapper::JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint,
                                         CoreId id, bool spaceAfter, bool usage)
    : JournalEntryWrapper(archive, usage) {
    start(waypoint, id, spaceAfter);
}

JournalEntryWrapper::JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint,
                                         JournalCommentOutput output)
    : JournalEntryWrapper(archive, getJournalMgr()->createZQHEntryWrapperInterface(output)) {
    m_toJournal = Logging::outputToJournal(output);
    m_isComment = true;
    start(waypoint, CoreId(), false);
}

JournalEntryWrapper::~JournalEntryWrapper() {
    if (!m_isStarted) return;
    // The application's receiver of usage data may throw.
    ignoreFailure([&] {
        writeIfPossible([this] {
            write(u"\n");
            m_archive.jdcFlush();
        });
        if (m_usage) m_usage->endEntry();
    });
}

void JournalEntryWrapper::initialize(InvolvementWaypoints waypoint, const AString& name, bool spaceAfter,
                                     bool usage) {
    if (m_usage && usage) m_usage->reinitialize(true);
    start(waypoint, name, spaceAfter);
}

void JournalEntryWrapper::initialize(InvolvementWaypoints waypoint, CoreId id, bool spaceAfter, bool usage) {
    if (m_usage && usage) m_usage->reinitialize(true);
    start(waypoint, id, spaceAfter);
}

void JournalEntryWrapper::start(InvolvementWaypoints waypoint, const AString& name, bool spaceAfter) {
    m_isStarted = true;
    if (m_toJournal) write(InvolvementDataAccess::getGenericJournalString(name) + (spaceAfter ? u" " : u""));
    if (m_usage) m_usage->startGenericEntry(waypoint, name);
}

void JournalEntryWrapper::start(InvolvementWaypoints waypoint, CoreId id, bool spaceAfter) {
    m_isStarted = true;
    const AString name = InvolvementDataAccess::getJournalString(waypoint);
    if (m_toJournal && !m_isComment)
        write(name + (spaceAfter ? u" " : u""));
    else if (m_toJournal)
        write(waypoint == InvolvementWaypoints::GenericComment ? u"'" : u"' [" + name + u"] ");
    if (m_usage) m_usage->startEntry(waypoint, AString(), id);
}

void JournalEntryWrapper::addString(InvolvementStringAttributes attribute, const AString& text, bool write,
                                    bool quote, bool separator, bool bare, bool silent) {
    if (write && m_isComment) {
        const bool isFree = attribute == InvolvementStringAttributes::GenericComment;
        const AString name = InvolvementDataAccess::getStringAttributeName(attribute);
        this->write(Logging::formatCommentText(isFree ? text : name + u": " + text, bare) + u" ");
    } else if (write) {
        AString encoded = text;
        JournalFilter::encodeGUIDs(encoded);
        if (quote) encoded = u"\"" + encoded + u"\"";
        this->write(encoded);
        if (separator) this->write(u" , ");
    }
    addSilentStringAttribute(attribute, text, silent);
}

void JournalEntryWrapper::addStringAttribute(InvolvementStringAttributes attribute, const AString& text,
                                             bool quote, bool separator, bool respectMute, bool silent) {
    addString(attribute, text, takesValue(respectMute), quote, separator, true, silent);
}

void JournalEntryWrapper::addComment(InvolvementStringAttributes attribute, const AString& text, bool bare,
                                     bool silent) {
    addString(attribute, text, m_toJournal && takesValue(true), false, false, bare, silent);
}

void JournalEntryWrapper::addSilentStringAttribute(InvolvementStringAttributes attribute, const AString& text,
                                                   bool silent) {
    if (!silent && m_usage) m_usage->addStringAttribute(attribute, text, false);
}

void JournalEntryWrapper::addIntAttribute(InvolvementIntAttributes attribute, int value, int width,
                                          bool separator, bool respectMute, bool silent) {
    if (takesValue(respectMute)) {
        write(AString().format("%*d", std::max(width, 0), value));
        if (separator) write(u" , ");
    }
    if (!silent && m_usage) m_usage->addIntAttribute(attribute, value, false);
}

void JournalEntryWrapper::addDoubleAttribute(InvolvementDoubleAttributes attribute, double value,
                                             int precision, bool separator, bool respectMute, bool silent) {
    if (takesValue(respectMute)) {
        write(AString().format("%.*f", precision > 0 ? precision : 6, value));
        if (separator) write(u" , ");
    }
    if (!silent && m_usage) m_usage->addDoubleAttribute(attribute, value, false);
}

void JournalEntryWrapper::addBoolAttribute(InvolvementBoolAttributes attribute, bool value, bool separator,
                                           bool respectMute, bool silent) {
    if (takesValue(respectMute)) write(AString(value ? u"1" : u"0") + (separator ? u" , " : u""));
    if (!silent && m_usage) m_usage->addBoolAttribute(attribute, value, false);
}

void JournalEntryWrapper::addState(InvolvementStates state, bool silent) {
    if (!silent && m_usage) m_usage->addState(state, false);
}

void JournalEntryWrapper::addDefStringAttribute(InvolvementStringAttributes attribute, const AString& text,
                                                bool commaList, bool respectMute, bool silent) {
    const bool writes = takesValue(respectMute);
    if (writes) m_archive.startArg();
    if (!commaList || text.isEmpty()) {
        addString(attribute, JournalArchiveBase::enquote(text), writes, true, false, true, silent);
    } else {
        addSilentStringAttribute(attribute, text, silent);
        if (writes) writeCommaList(text);
    }
    if (writes) m_archive.endArg();
}

void JournalEntryWrapper::writeCommaList(const AString& text) {
    for (int start = 0, end; start < text.getLength(); start = end) {
        const int comma = text.find(u',', start);
        end = comma < 0 ? text.getLength() : comma + 1;
        AString item = JournalArchiveBase::enquote(text.mid(start, end - start));
        JournalFilter::encodeGUIDs(item);
        write(u" _\n         \"" + item + (end < text.getLength() ? u"\" &" : u"\""));
    }
}

void JournalEntryWrapper::addDefIntAttribute(InvolvementIntAttributes attribute, int value, bool respectMute,
                                             bool silent) {
    const bool writes = takesValue(respectMute);
    if (writes) m_archive.startArg();
    addIntAttribute(attribute, value, 0, false, respectMute, silent);
    if (writes) m_archive.endArg();
}

void JournalEntryWrapper::addDefDoubleAttribute(InvolvementDoubleAttributes attribute, double value,
                                                bool respectMute, bool silent) {
    const bool writes = takesValue(respectMute);
    if (writes) m_archive.startArg();
    addDoubleAttribute(attribute, value, 14, false, respectMute, silent);
    if (writes) m_archive.endArg();
}

void JournalEntryWrapper::addDefBoolAttribute(InvolvementBoolAttributes attribute, bool value,
                                              bool respectMute, bool silent) {
    const bool writes = takesValue(respectMute);
    if (writes) m_archive.startArg();
    addBoolAttribute(attribute, value, false, respectMute, silent);
    if (writes) m_archive.endArg();
}

void JournalEntryWrapper::addComma(bool spaceBefore, bool spaceAfter) {
    write(AString(spaceBefore ? u" ," : u",") + (spaceAfter ? u" " : u""));
}

void JournalEntryWrapper::addFormatting(const char* format) {
    AString text = format;
    text.replace(u"%%", u"%");
    write(text);
}

void JournalEntryWrapper::transfer(InvolvementStringAttributes attribute, AString& value) {
    if (isStoring())
        addDefStringAttribute(attribute, value, false, true, false);
    else
        *this >> value;
}

void JournalEntryWrapper::transfer(InvolvementIntAttributes attribute, int& value) {
    if (isStoring())
        addDefIntAttribute(attribute, value, true, false);
    else
        *this >> value;
}

void JournalEntryWrapper::transfer(InvolvementDoubleAttributes attribute, double& value) {
    if (isStoring())
        addDefDoubleAttribute(attribute, value, true, false);
    else
        *this >> value;
}

void JournalEntryWrapper::transfer(InvolvementBoolAttributes attribute, bool& value) {
    if (isStoring())
        addDefBoolAttribute(attribute, value, true, false);
    else
        *this >> value;
}
