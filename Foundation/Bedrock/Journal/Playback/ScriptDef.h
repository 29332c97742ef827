// A journal script that is to be played: a file, or the text itself.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class ScriptDef {
public:
    ScriptDef(const AString& script, bool isFileName, bool isDebuggable)
        : m_script(script), m_isFileName(isFileName), m_isDebuggable(isDebuggable) {}

    const AString& getScript() const { return m_script; }
    bool isFilename() const { return m_isFileName; }
    bool isDebuggable() const { return m_isDebuggable; }

private:
    AString m_script;
    bool m_isFileName;
    bool m_isDebuggable;
};
