#include "Bedrock/Journal/Records/JournalDataKinds.h"

#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

#include <algorithm>

using Texts = InvolvementStringAttributes;
using Ints = InvolvementIntAttributes;
using Doubles = InvolvementDoubleAttributes;

namespace {

void transfer(JournalEntryWrapper& entry, const std::array<Doubles, 3>& attributes, JournalPoint& point) {
    for (std::size_t i = 0; i < point.size(); ++i) entry.transfer(attributes[i], point[i]);
}

void transfer(JournalEntryWrapper& entry, Doubles attribute, JournalPoint& point) {
    transfer(entry, {attribute, attribute, attribute}, point);
}

constexpr std::array pos1 = {Doubles::Pos1X, Doubles::Pos1Y, Doubles::Pos1Z};
constexpr std::array pos2 = {Doubles::Pos2X, Doubles::Pos2Y, Doubles::Pos2Z};

} // namespace

const std::array<const TCHAR*, 10> JournalDataAnswerBox::s_vszAnswerTypes = {
    u"InvalidAnswerType", u"IDOK",  u"IDCANCEL", u"IDABORT", u"IDRETRY",
    u"IDIGNORE",          u"IDYES", u"IDNO",     u"IDCLOSE", u"IDHELP"};

AString JournalDataAnswerBox::answerType() const {
    return s_vszAnswerTypes[unsigned(m_answer) < s_vszAnswerTypes.size() ? unsigned(m_answer) : 0];
}

JournalDataAnswerBox::AnswerType JournalDataAnswerBox::getAnswerType(const AString& name) {
    const auto found =
        std::ranges::find_if(s_vszAnswerTypes, [&](const TCHAR* known) { return name == known; });
    return found == s_vszAnswerTypes.end() ? InvalidAnswerType : AnswerType(found - s_vszAnswerTypes.begin());
}

// Usage data have always known the answer as "Relativized" and paths as "DebugMode".
void JournalDataAnswerBox::serialize(JournalEntryWrapper& entry) {
    AString name = answerType();
    entry.transfer(Texts::Relativized, name);
    if (!entry.isStoring()) m_answer = getAnswerType(name);
}

void JournalDataFileName::serialize(JournalEntryWrapper& entry) {
    AString path = relativizePath(m_path);
    entry.transfer(Texts::DebugMode, path);
    if (!entry.isStoring()) m_path = unrelativizePath(path);
}

void JournalDataAttribute::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Texts::StringValue1, m_text1);
}

void JournalDataAttribute2::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Texts::StringValue1, m_text1);
    entry.transfer(Texts::StringValue2, m_text2);
}

void JournalDataAttribute3::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Texts::StringValue1, m_text1);
    entry.transfer(Texts::StringValue2, m_text2);
    entry.transfer(Texts::StringValue3, m_text3);
}

void JournalDataBool::serialize(JournalEntryWrapper& entry) {
    entry.transfer(InvolvementBoolAttributes::Value, m_value);
}

void JournalDataDouble::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Doubles::DoubleValue1, m_double1);
}

void JournalDataDouble2::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Doubles::DoubleValue1, m_double1);
    entry.transfer(Doubles::DoubleValue2, m_double2);
}

void JournalDataInt::serialize(JournalEntryWrapper& entry) { entry.transfer(Ints::IntValue1, m_int1); }

void JournalDataInt2::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Ints::IntValue1, m_int1);
    entry.transfer(Ints::IntValue2, m_int2);
}

void JournalDataInt3::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Ints::IntValue1, m_int1);
    entry.transfer(Ints::IntValue2, m_int2);
    entry.transfer(Ints::IntValue3, m_int3);
}

void JournalDataPosition::serialize(JournalEntryWrapper& entry) { transfer(entry, pos1, m_point1); }

void JournalDataPosition2::serialize(JournalEntryWrapper& entry) {
    transfer(entry, pos1, m_point1);
    transfer(entry, pos2, m_point2);
}

void JournalDataViewFrame::serialize(JournalEntryWrapper& entry) {
    entry.transfer(Doubles::ViewScale, m_scale);
    transfer(entry, Doubles::ViewOrigin, m_origin);
    transfer(entry, Doubles::ViewHoriz, m_horizontal);
    transfer(entry, Doubles::ViewVert, m_vertical);
}
