// The record at the top of a model in its flat form: it says which revisions of the preview and of the
// contents in the companion folder are current.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Storage/Files/FileVersionNumbers.h"

class CFile;
class NonelementStreamRevisions;

class TopFile {
public:
    bool isWorkshared() const { return m_isWorkshared; }
    void setIsWorkshared(bool isWorkshared) { m_isWorkshared = isWorkshared; }
    int previewStreamRevision() const { return m_previewStreamRevision; }
    FileVersionNumbers contentsRevision() const { return m_contentsRevision; }
    void setRevisions(const NonelementStreamRevisions& revisions);

    // Both close the file, and pass on what it throws. Writing replaces its content.
    void write(CFile* file) const;
    // Returns false, with the values unchanged, for a file that holds no such record.
    bool read(CFile* file);

private:
    bool readRecord(CFile& file);

    bool m_isWorkshared = true;
    FileVersionNumbers m_contentsRevision;
    int m_previewStreamRevision = -1;
};

AString getFlatPreviewFileName(int revision); // "preview.0012.dat"
