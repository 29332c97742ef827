// The kinds of value that a journal's records have. Concrete records derive from them.
#pragma once

#include "Bedrock/Journal/Records/JournalData.h"

#include <array>

using JournalPoint = std::array<double, 3>; // x, y, z

class JournalDataAnswerBox : public JournalData {
public:
    enum AnswerType : std::int32_t {
        InvalidAnswerType,
        IDOK,
        IDCANCEL,
        IDABORT,
        IDRETRY,
        IDIGNORE,
        IDYES,
        IDNO,
        IDCLOSE,
        IDHELP
    };
    static const std::array<const TCHAR*, 10> s_vszAnswerTypes; // their names, which journals hold

    int answer() const { return m_answer; }
    void answer(int answer) { m_answer = answer; }
    AString answerType() const; // "InvalidAnswerType" for a number that is no answer
    static AnswerType getAnswerType(const AString& name);

    void serialize(JournalEntryWrapper& entry) override;

private:
    int m_answer = IDOK;
};

class JournalDataAttribute : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    AString m_text1;
};

class JournalDataAttribute2 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    AString m_text1, m_text2;
};

class JournalDataAttribute3 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    AString m_text1, m_text2, m_text3;
};

class JournalDataBool : public JournalData {
public:
    bool boolValue() const { return m_value; }
    void boolValue(bool value) { m_value = value; }
    void serialize(JournalEntryWrapper& entry) override;

private:
    bool m_value = false;
};

class JournalDataDouble : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    double m_double1 = 0;
};

class JournalDataDouble2 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    double m_double1 = 0, m_double2 = 0;
};

class JournalDataFileName : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    AString m_path;
};

class JournalDataInt : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    int m_int1 = 0;
};

class JournalDataInt2 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    int m_int1 = 0, m_int2 = 0;
};

class JournalDataInt3 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    int m_int1 = 0, m_int2 = 0, m_int3 = 0;
};

class JournalDataPosition : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    JournalPoint m_point1{};
};

class JournalDataPosition2 : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    JournalPoint m_point1{}, m_point2{};
};

class JournalDataViewFrame : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;

protected:
    double m_scale = 1;
    JournalPoint m_origin{}, m_horizontal{}, m_vertical{};
};
