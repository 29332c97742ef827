// Starts another program, without a shell. It works during crash handling too: no thread is started.
#pragma once

#include "Platform/Base/Text.h"

#include <optional>
#include <vector>

// Splits a command line at blanks outside quotation marks. Backslashes are ordinary characters except before
// a quotation mark, where two stand for one, and an odd one makes the mark an ordinary character. In the
// first word, which names the program, they are always ordinary.
std::vector<CString> CommandLineToArgvW(const TCHAR* commandLine);

namespace platform {

class ChildProcess {
public:
    // Starts the file at `program`, which is never searched for. The child gets the environment, the current
    // folder and the three standard streams. `arguments` begins with the name that it sees as its own.
    ChildProcess(const TCHAR* program, const std::vector<CString>& arguments);
    ~ChildProcess(); // the child goes on
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    bool isStarted() const { return m_id > 0; }
    // Waits for the end and returns the exit code: 128 and its number after a signal, none if it cannot be
    // read.
    std::optional<int> wait();

private:
    int m_id = 0;
    bool m_hasEnded = false;
};

} // namespace platform
