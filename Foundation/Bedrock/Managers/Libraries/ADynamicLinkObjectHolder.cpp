#include "Bedrock/Managers/Libraries/ADynamicLinkObjectHolder.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

// The first constructor makes the holder whole: should the library's function throw, the destructor runs.
ADynamicLinkObjectHolder::ADynamicLinkObjectHolder(const AString& libraryName) : ADynamicLinkObjectHolder() {
    if (!m_library.loadLibrary(libraryName, true)) {
        dbgWarn(
            AString().format("Could not load import dll: [%s]. Check your Stub Installer - see Ostin wiki "
                             "for details. If this doesn't help, please assign an SPR to the dll owner.",
                             libraryName));
        return;
    }
    if (const FARPROC makeObject = m_library.getProcAddress("oznInit", true))
        m_object = reinterpret_cast<ADynamicLinkObject* (*)()>(makeObject)();
}

ADynamicLinkObjectHolder::~ADynamicLinkObjectHolder() {
    m_object.destroy(); // its code goes with the library
    m_library.freeLibrary();
}
