/*
 * Appends the names of a set to a text, in the set's order, with the separator only between them.
 */
#include "Bedrock/Core/Text/Username.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

void UsernameSet::format(AString* out, const AString& separator) const {
    if (!out) return dbgAssertionFailed();
    const TCHAR* before = u"";
    for (const Username& name : *this) {
        out->append(before).append(name.asAString());
        before = separator;
    }
}
