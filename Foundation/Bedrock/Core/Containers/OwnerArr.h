// An array that owns the objects it points to. An element that is taken out with `relinquish` leaves null.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"

template <class T> using OwnerArr = Arr<Owner<T>>;
