// The roster of a co-part whose elements are serialized: it knows the class maps and the header that their
// bytes are read with.
#pragma once

#include "Bedrock/Mux/Objects/Roster.h"

#include <memory>

class AArchiveHeader;
class ArchiveClassMaps;
class CompactDataSpace;

namespace Mux {

class SerializationRoster : public Roster {
public:
    CompactDataSpace* compactDataSpace(ChannelAccess& access) const; // null if it has none

    // Null stands for the system's.
    const std::shared_ptr<ArchiveClassMaps>& classMaps() const { return m_classMaps; }
    const std::shared_ptr<AArchiveHeader>& header() const { return m_header; }

private:
    friend class SerializationBedrock;

    std::shared_ptr<ArchiveClassMaps> m_classMaps;
    std::shared_ptr<AArchiveHeader> m_header;
};

} // namespace Mux
