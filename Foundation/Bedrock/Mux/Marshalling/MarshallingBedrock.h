// A serializer that also fills blocks of the compact store directly, with bytes that are in stored form
// already.
//
//     marshaller.selectLocatorByAccumulatorIndex(0);
//     file.Read(marshaller.allocateBuffer(size), size);
//     CompactMemoryGenericPointer stored = marshaller.finishBuffer();
#pragma once

#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"

namespace Mux {

class MarshallingBedrock : public SerializationBedrock {
public:
    virtual ~MarshallingBedrock() = default;

    // Opens a block in the selected locator's model. Only one may be open; its bytes stay valid until it is
    // finished or freed.
    BYTE* allocateBuffer(UINT size);
    CompactMemoryGenericPointer finishBuffer();
    void freeBuffer(); // does nothing if none is open
    // Stores the whole content of the file as one block.
    ReservedBlock copyBlock(CompactMemoryLocator& locator, CFile* file);

    // Is shown each finished block; `bytes` are valid during the call.
    virtual void exposeBuffer([[maybe_unused]] UINT size, [[maybe_unused]] const BYTE* bytes) {}

private:
    ReservedBlock m_open;
};

} // namespace Mux
