// The object through which model data is written to a file and read from it. So far it names the file, for
// work on other threads that is done for an archive.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class AArchive {
public:
    explicit AArchive(const AString& fileName) : m_fileName(fileName) {}
    virtual ~AArchive() = default;

    const AString& getFileName() const { return m_fileName; }

private:
    AString m_fileName;
};
