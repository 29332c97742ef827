/*
 * Indents text, converts it to UTF-8 and sends it to the context's own file and to the outputs
 * that its bits select. The standard dump and the log file receive the finished bytes through
 * writeBytes, not print, so their own indentation is not added. File access goes through useFile,
 * which takes the lock and ends file errors there.
 */
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"

template <class Call> void ADumpContext::forEachCopy(const Call& call) const {
    if (m_outputs & Standard) call(Logging::getFileDumpContext(false));
    if (m_outputs & LogFile) call(Logging::getFileDumpContext(true));
}

// The text with blanks in front of each line that it begins.
AString ADumpContext::indented(const AString& text) {
    const AString pad(u' ', m_indent);
    AString output = m_isAtLineStart ? pad : AString();
    const int length = text.getLength();
    // The blanks after a final line break are left to the next call, which may have another
    // indent. With indent 2 at a line start, "a\nb\n" becomes "  a\n  b\n".
    m_isAtLineStart = length && text[length - 1] == '\n';
    for (int at = 0; at < length;) {
        // A search without a result gives -1, so 0 here means that the rest has no line break.
        const int lineEnd = text.find(u'\n', at) + 1;
        const int next = lineEnd ? lineEnd : length;
        output += text.mid(at, next - at);
        if (next < length) output += pad;
        at = next;
    }
    return output;
}

// What a full disk has left of a line is ended before more text follows.
template <class Use> void ADumpContext::useFile(const Use& use) {
    const std::lock_guard lock(m_lock);
    if (!m_ownedFile) return;
    try {
        // The flag is raised before writing and lowered only after success. An exception leaves it
        // raised, and the next use begins with a line break.
        if (std::exchange(m_isLineTorn, true)) m_ownedFile->Write("\n", 1);
        use(*m_ownedFile);
        m_isLineTorn = false;
    } catch (CFileException* exception) {
        const OwnedException owned(exception);
    }
}

bool ADumpContext::isBusy() { return !std::unique_lock(m_lock, std::try_to_lock); }

void ADumpContext::writeBytes(const std::string& bytes) {
    useFile([&](CStdioFile& file) { file.Write(bytes.data(), UINT(bytes.size())); });
}

void ADumpContext::print(const AString& text) {
    AString output;
    {
        // Covers only the indentation state. It must be released before writeBytes, which locks
        // the same mutex.
        const std::lock_guard lock(m_lock);
        output = indented(text);
    }
    const std::string bytes = platform::utf8({output, std::size_t(output.getLength())});
    writeBytes(bytes);
    forEachCopy([&](ADumpContext& copy) { copy.writeBytes(bytes); });
    if (m_outputs & Debugger) OutputDebugStringW(output);
    // With both bits set only the warning is sent, so the text is not reported twice.
    if (m_outputs & Warning)
        dbgWarn(output);
    else if (m_outputs & Journal)
        FYI::fyiComment(output);
    if (m_flushEveryPrint) Flush();
}

void ADumpContext::Flush() {
    useFile([](CStdioFile& file) { file.Flush(); });
    forEachCopy([](ADumpContext& copy) { copy.Flush(); });
}
