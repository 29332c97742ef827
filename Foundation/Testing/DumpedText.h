#pragma once

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Testing/FileContent.h"

// Returns what `dump` writes into the ADumpContext that it is given.
template <class Dump> std::string dumpedText(const Dump& dump) {
    const CString path = inTestFolder(u"dumped.txt");
    {
        ADumpContext dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite));
        dump(dc);
    }
    return contentOf(path);
}
