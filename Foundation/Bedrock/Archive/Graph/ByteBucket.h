// Receives the bytes of a graph section that `AArchive::EatModel` passes over, so that `AArchive::StoreRaw`
// can write them again without the objects ever being built.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Platform/Base/Types.h"

namespace Archive {

class ByteBucket {
public:
    BEDROCK_CLASS_ALLOCATION

    virtual ~ByteBucket() = default;

    // Returns a buffer for the whole section, which the bucket keeps owning; `commit` or `discard` follows.
    // Returns null to receive the section through `append` instead.
    virtual BYTE* reserve(int streamId, std::uint32_t byteCount) = 0;
    // Receives the next piece; `bytes` is valid during the call only.
    virtual void append(int streamId, std::uint32_t byteCount, const BYTE* bytes) = 0;
    // The reserved buffer is complete.
    virtual void commit() = 0;
    // The section could not be read into the reserved buffer. Must not throw.
    virtual void discard() = 0;
};

} // namespace Archive
