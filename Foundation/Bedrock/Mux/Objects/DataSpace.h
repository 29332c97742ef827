// Where a document's data is kept when it is not in memory as objects.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"

namespace Mux {

class DataSpace : public MuxObject {};

} // namespace Mux
