// Public enumerations of extensible storage.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define ES_ACCESS_LEVEL_VALUES(VALUE) \
    VALUE(Public, 1) \
    VALUE(Vendor, 2) \
    VALUE(Application, 3)
// Defines access levels, container kinds and copy directions. ESAccessLevel starts at 1, so a
// zero-initialised level is invalid. CountContainerTypes is the count of the three kinds before
// it, yet passes Enum::isValid.
PUBLIC_ENUM(ESAccessLevel, ES_ACCESS_LEVEL_VALUES)
#undef ES_ACCESS_LEVEL_VALUES

#define ES_CONTAINER_TYPE_VALUES(VALUE) \
    VALUE(Simple, 0) \
    VALUE(Array, 1) \
    VALUE(Map, 2) \
    VALUE(CountContainerTypes, 3)
PUBLIC_ENUM(ESContainerType, ES_CONTAINER_TYPE_VALUES)
#undef ES_CONTAINER_TYPE_VALUES

#define ES_COPY_DIRECTION_VALUES(VALUE) \
    VALUE(Copy, 0) \
    VALUE(Read, 1) \
    VALUE(Write, 2)
PUBLIC_ENUM(ESCopyDirection, ES_COPY_DIRECTION_VALUES)
#undef ES_COPY_DIRECTION_VALUES
// clang-format on
