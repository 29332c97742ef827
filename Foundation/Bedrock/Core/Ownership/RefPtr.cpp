#include "Bedrock/Core/Ownership/RefPtr.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

void ThreadSafeReferenceCount::reportNegativeCount() {
    try {
        dbgAssertionFailed(__LINE__, u"Foundation/Bedrock/RefPtr");
    } catch (const DbgCrashException&) {
        // Pointers release in their destructors, which let nothing out.
    }
}
