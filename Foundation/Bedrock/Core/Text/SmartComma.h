// The separator of a list: nothing in front of the first item, ", " in front of all others.
//
//     SmartComma comma;
//     for (const AString& name : names) text.append(comma.get()).append(name);
#pragma once

#include "Bedrock/Core/Text/AString.h"

class SmartComma {
public:
    const AString& get();
    operator const AString&() { return get(); }
    void restart() { m_isFirst = true; }

private:
    bool m_isFirst = true;
};
