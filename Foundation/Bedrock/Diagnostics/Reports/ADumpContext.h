// Where objects and diagnostics write readable text: into a file of its own, and on demand also to the
// debugger, the journal, a warning, the standard dump and the log file. Lines are indented. What a full disk
// refuses is lost; the program goes on.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/CStdioFile.h"

#include <mutex>

class ADumpContext : public CDumpContext {
public:
    // Where the text also goes; the bits of an output code.
    enum Output : unsigned { None, Debugger = 1, Standard = 2, Journal = 4, Warning = 8, LogFile = 16 };

    // Takes ownership of `file`. Without a file the text goes to the debugger.
    explicit ADumpContext(CStdioFile* file) : ADumpContext(file, file ? None : Debugger) {}
    ADumpContext(CStdioFile* file, unsigned outputs) : m_outputs(outputs), m_ownedFile(file) {}

    template <class... A> void printf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
        if (m_ownedFile || m_outputs) print(AString().format(format, values...));
    }
    void print(const AString& text);
    void Flush() override;
    bool isBusy(); // some thread, perhaps the calling one, is in the middle of printing

    // The previous value is restored when the returned guard is destroyed. Neither value falls below 0.
    [[nodiscard]] TemporaryValueSetter<int> addIndent(int delta) {
        return {m_indent, raised(m_indent, delta)};
    }
    [[nodiscard]] TemporaryValueSetter<int> addVerbosity(int delta) {
        return {m_verbosity, raised(m_verbosity, delta)};
    }
    void changeIndent(int delta) { m_indent = raised(m_indent, delta); }
    void setIndent(int indent) { m_indent = indent; }
    void setVerbosity(int verbosity) { m_verbosity = raised(verbosity, 0); }
    int getVerbosity() const { return m_verbosity; }
    void setFlushEveryPrint(bool flush) { m_flushEveryPrint = flush; }

    ADumpContext& operator<<(const AString& text) {
        printf("%s", text);
        return *this;
    }
    ADumpContext& operator<<(const TCHAR* text) {
        printf("%s", text);
        return *this;
    }
    ADumpContext& operator<<(const char* text) {
        printf("%s", text);
        return *this;
    }
    ADumpContext& operator<<(int number) {
        printf("%d", number);
        return *this;
    }
    ADumpContext& operator<<(unsigned number) {
        printf("%u", number);
        return *this;
    }
    ADumpContext& operator<<(unsigned long long number) {
        printf("%u", number);
        return *this;
    }
    ADumpContext& operator<<(double number) {
        printf("%g", number);
        return *this;
    }
    ADumpContext& operator<<(const void* pointer) {
        printf("0x%x", UInt64(pointer));
        return *this;
    }

private:
    static int raised(int value, int delta) { return value + delta > 0 ? value + delta : 0; }
    AString indented(const AString& text);
    template <class Use> void useFile(const Use& use);
    void writeBytes(const std::string& bytes);
    template <class Call> void forEachCopy(const Call& call) const;

    std::mutex m_lock; // the shared contexts are written from several threads
    int m_indent = 0;
    int m_verbosity = 3; // for the code that dumps
    unsigned m_outputs;
    bool m_isAtLineStart = false;
    bool m_isLineTorn = false;
    bool m_flushEveryPrint = false;
    Owner<CStdioFile> m_ownedFile;
};
