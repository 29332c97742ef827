#include "Pictor/Session/Exceptions.h"

namespace Pictor {

// Defined here, so that each class has its type information once, whichever library throws or catches.
PICTORException::~PICTORException() = default;
CodedException::~CodedException() = default;

#define PICTOR_EXCEPTION(Name) Name::~Name() = default;
#include "Pictor/Session/Exceptions.def"
#undef PICTOR_EXCEPTION

} // namespace Pictor
