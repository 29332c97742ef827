/*
 * Reads the whole file at once; text mode shrinks CR LF to LF, so the final resize cuts the unused
 * tail.
 */
#include "Bedrock/Storage/Files/FileInMemory.h"

#include "Platform/Files/CStdioFile.h"

FileUtil::FileInMemory::FileInMemory(const AString& path) {
    CStdioFile file(path, CFile::modeRead | CFile::shareDenyWrite | CFile::typeText);
    const UInt64 length = file.GetLength();
    if (length > LargestFile) return;
    m_contents.emplace(length, '\0');
    m_contents->resize(file.Read(m_contents->data(), UINT(length)));
}
