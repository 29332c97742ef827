// Keeps the class maps and the header of a StdSerializer, so that its bytes can still be read after it is
// gone.
#pragma once

#include "Bedrock/Archive/Graph/StdSerializer.h"

namespace Mux {

class SerializationUtility {
public:
    // Replaces both with the serializer's, which it then shares.
    void selectStdSerializer(const StdSerializer& serializer) {
        m_classMaps = serializer.getClassMaps();
        m_header = serializer.getHeader();
    }

    // Both are null until a serializer is selected.
    const std::shared_ptr<ArchiveClassMaps>& classMaps() const { return m_classMaps; }
    const std::shared_ptr<AArchiveHeader>& header() const { return m_header; }

private:
    std::shared_ptr<ArchiveClassMaps> m_classMaps;
    std::shared_ptr<AArchiveHeader> m_header;
};

} // namespace Mux
