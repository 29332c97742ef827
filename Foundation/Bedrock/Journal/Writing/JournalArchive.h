// Where the text of a journal goes. The library writes through a `JournalFileArchive`. An application derives
// two archives of its own: one frames the values of records as its script language wants them, the other
// reads them when the journal is played.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

// Calls `write` and ignores file exceptions: a full disk must not stop the application.
template <class Write> void writeIfPossible(const Write& write) {
    try {
        write();
    } catch (CException* exception) {
        const OwnedException owned(exception);
    }
}

class JournalArchiveBase {
public:
    // Frame each value of a record.
    virtual bool startArg() { return true; }
    virtual void endArg() {}
    virtual void separator() = 0;

    // Whether records write their values; otherwise they read them.
    bool isStoring() const { return m_isStoring; }
    void isStoring(bool storing) { m_isStoring = storing; }
    int argsRemaining() const { return m_argCount - m_argIndex; }

    JournalArchiveBase& flush(); // does nothing while the archive is muted
    void jdcFlush();
    template <class... A> void jdcPrintf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
        jdc().print(AString().format(format, values...));
    }
    void jdcChangeIndent(int delta);
    void jdcSetIndent(int indent);

    // The text for between the quotes of a script's string.
    static AString enquote(const AString& text);

protected:
    friend class JournalArchiveBaseMuteScope;
    friend class JournalEntryWrapper;

    JournalArchiveBase() = default;
    JournalArchiveBase(const JournalArchiveBase&) = default;
    JournalArchiveBase& operator=(const JournalArchiveBase&) = default;
    virtual ~JournalArchiveBase() = default;

    virtual ADumpContext& jdc() = 0;
    virtual void deserialize_double(double& value) = 0;
    virtual void deserialize_string(AString& value) = 0;
    virtual void deserialize_bool(bool& value) = 0;
    virtual void deserialize_int(int& value) = 0;

    // An archive that has nothing to read leaves the value as it is.
    JournalArchiveBase& operator>>(int& value) {
        deserialize_int(value);
        return *this;
    }
    JournalArchiveBase& operator>>(double& value) {
        deserialize_double(value);
        return *this;
    }
    JournalArchiveBase& operator>>(AString& value) {
        deserialize_string(value);
        return *this;
    }
    JournalArchiveBase& operator>>(bool& value) {
        deserialize_bool(value);
        return *this;
    }
    JournalArchiveBase& operator>>(float& value);

    bool muted() const { return m_muted; }
    void muted(bool muted) { m_muted = muted; }

    // For archives that read.
    int m_argIndex = 0;
    int m_argCount = 0;

private:
    bool m_isStoring = false;
    bool m_muted = false;
};

class FileArchiveBase : public JournalArchiveBase {
public:
    void separator() override {}

protected:
    void deserialize_double(double&) override {}
    void deserialize_string(AString&) override {}
    void deserialize_bool(bool&) override {}
    void deserialize_int(int&) override {}
};

class JournalFileArchive final : public FileArchiveBase {
public:
    // Without a file the text goes to the debugger.
    explicit JournalFileArchive(Owner<CStdioFile> file);

    ADumpContext& jdc() override { return *m_dumpContext; }

private:
    Owner<ADumpContext> m_dumpContext;
};

// During its lifetime the archive drops the values that respect muting.
class JournalArchiveBaseMuteScope {
public:
    explicit JournalArchiveBaseMuteScope(JournalArchiveBase& archive) : m_muted(archive.m_muted, true) {}

private:
    TemporaryValueSetter<bool> m_muted;
};
