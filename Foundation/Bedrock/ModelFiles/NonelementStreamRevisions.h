// The current revision of each stream of a model other than those of its elements; -1 stands for none.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/ModelFiles/StreamIdentifier.h"
#include "Bedrock/Storage/Files/FileVersionNumbers.h"

class NonelementStreamRevisions {
public:
    BEDROCK_PERSISTENT_VALUE(NonelementStreamRevisions)

    // A fatal diagnostic, and null, for Contents, whose revision is a pair.
    int* revision(StreamIdentifier stream);
    // For all streams but Contents only the second number counts.
    FileVersionNumbers getRevision(StreamIdentifier stream) const;
    void setRevision(StreamIdentifier stream, FileVersionNumbers numbers);

private:
    static int NonelementStreamRevisions::* memberOf(StreamIdentifier stream);

    int m_previewStreamRevision = -1;
    int m_globalStreamRevision = -1;
    int m_historyStreamRevision = -1;
    int m_elemTableStreamRevision = -1;
    int m_contentDocumentsStreamRevision = -1;
    int m_partitionTableStreamRevision = -1;
    int m_incrementTableStreamRevision = -1;
    int m_basicFileInfoStreamRevision = -1;
    int m_transmissionDataStreamRevision = -1;
    int m_partAtomStreamRevision = -1;
    int m_projectXMLInfoStreamRevision = -1;
    // These are not stored.
    FileVersionNumbers m_contentsRevision;
    int m_formatsRevision = -1;
};
static_assert(sizeof(NonelementStreamRevisions) == 56);
