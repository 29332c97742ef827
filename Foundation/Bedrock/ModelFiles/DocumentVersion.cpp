#include "Bedrock/ModelFiles/DocumentVersion.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Platform/Base/Exceptions.h"

BEDROCK_DEFINE_PERSISTENT(DocumentVersion, .schema = 1,
                          .persistentName = DocumentVersion::hasPersistentName(static_cast<int*>(nullptr))) {
    DD_ENTRY(m_lastEpisodeGUID);
    DD_ENTRY(m_numIncrements);
}

DocumentVersion* DocumentVersion::__cloneForAPIOnly() const {
    try {
        return new DocumentVersion(*this);
    } catch (CMemoryException* failure) {
        const OwnedException owned(failure);
    } catch (const std::bad_alloc&) {}
    return nullptr;
}

AString DocumentVersion::toString() const {
    return AString().format("%s_%d", m_lastEpisodeGUID.asAString(), m_numIncrements);
}
