// Two records that the application's libraries hand to each other. The application gives the members their
// meaning.
#pragma once

#include "Bedrock/Core/Text/AString.h"

struct CommonFileManifest_Create {
    AString firstText;
    AString secondText;
};

struct CommonFileManifest_Input {
    AString text;
    std::int32_t number = -1;
    Int64 values[9] = {-1, -1, -1, -1, -1, -1, -1, -1, -1};
};
