// Public enumerations of outlines.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define CORNER_INDEX_VALUES(VALUE) \
    VALUE(LowerLeftMinimum, 0) \
    VALUE(LowerRightMinimum, 1) \
    VALUE(UpperRightMinimum, 2) \
    VALUE(UpperLeftMinimum, 3) \
    VALUE(LowerLeftMaximum, 4) \
    VALUE(LowerRightMaximum, 5) \
    VALUE(UpperRightMaximum, 6) \
    VALUE(UpperLeftMaximum, 7)
// Numbers the corners of a box and the three axes. Corners run round the minimum face and then
// likewise round the maximum, so adding 4 changes face: LowerRightMinimum is 1, LowerRightMaximum
// 5.
PUBLIC_ENUM(CornerIndex, CORNER_INDEX_VALUES)
#undef CORNER_INDEX_VALUES

#define EXCLUDED_DIRECTION_VALUES(VALUE) \
    VALUE(X, 0) \
    VALUE(Y, 1) \
    VALUE(Z, 2)
PUBLIC_ENUM(ExcludedDirection, EXCLUDED_DIRECTION_VALUES)
#undef EXCLUDED_DIRECTION_VALUES
// clang-format on
