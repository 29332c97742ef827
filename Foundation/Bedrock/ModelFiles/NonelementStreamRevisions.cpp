#include "Bedrock/ModelFiles/NonelementStreamRevisions.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ModelFiles/StorageUtil.h"

BEDROCK_DEFINE_PERSISTENT(NonelementStreamRevisions, .schema = 7) {
    DD_ENTRY(m_previewStreamRevision);
    DD_ENTRY(m_globalStreamRevision);
    DD_ENTRY(m_historyStreamRevision);
    DD_ENTRY(m_elemTableStreamRevision);
    DD_ENTRY(m_contentDocumentsStreamRevision);
    DD_ENTRY(m_partitionTableStreamRevision);
    DD_ENTRY(m_incrementTableStreamRevision);
    DD_ENTRY(m_basicFileInfoStreamRevision);
    DD_ENTRY(m_transmissionDataStreamRevision);
    DD_ENTRY(m_partAtomStreamRevision);
    DD_ENTRY(m_projectXMLInfoStreamRevision);
}

int NonelementStreamRevisions::* NonelementStreamRevisions::memberOf(StreamIdentifier stream) {
    using Self = NonelementStreamRevisions;
    switch (stream) {
    case StreamIdentifier::Global:
        return &Self::m_globalStreamRevision;
    case StreamIdentifier::History:
        return &Self::m_historyStreamRevision;
    case StreamIdentifier::ElemTable:
        return &Self::m_elemTableStreamRevision;
    case StreamIdentifier::ContentDocuments:
        return &Self::m_contentDocumentsStreamRevision;
    case StreamIdentifier::PartitionTable:
        return &Self::m_partitionTableStreamRevision;
    case StreamIdentifier::IncrementTable:
        return &Self::m_incrementTableStreamRevision;
    case StreamIdentifier::Formats:
        return &Self::m_formatsRevision;
    case StreamIdentifier::Preview:
        return &Self::m_previewStreamRevision;
    case StreamIdentifier::BasicFileInfo:
        return &Self::m_basicFileInfoStreamRevision;
    case StreamIdentifier::TransmissionData:
        return &Self::m_transmissionDataStreamRevision;
    case StreamIdentifier::PartAtom:
        return &Self::m_partAtomStreamRevision;
    case StreamIdentifier::ProjectInformation:
        return &Self::m_projectXMLInfoStreamRevision;
    case StreamIdentifier::Contents:
        dbgWarn("Contents stream have non-scalar revisions");
        break;
    default:
        dbgWarn(AString().format("Invalid stream identifier: %s [value=%d]",
                                 StorageUtil::getStreamName(stream), int(stream)));
    }
    dbgAssertionFailed();
    return nullptr;
}

int* NonelementStreamRevisions::revision(StreamIdentifier stream) {
    const auto member = memberOf(stream);
    return member ? &(this->*member) : nullptr;
}

FileVersionNumbers NonelementStreamRevisions::getRevision(StreamIdentifier stream) const {
    if (stream == StreamIdentifier::Contents) return m_contentsRevision;
    const auto member = memberOf(stream);
    return member ? FileVersionNumbers(this->*member) : FileVersionNumbers();
}

void NonelementStreamRevisions::setRevision(StreamIdentifier stream, FileVersionNumbers numbers) {
    if (stream == StreamIdentifier::Contents)
        m_contentsRevision = numbers;
    else if (int* const single = revision(stream))
        *single = numbers.second;
}
