// The folders of the product that a setting or a stored path can refer to.
#pragma once

#include <cstdint>

enum class PathKind : std::int32_t {
    UserFiles = 0,
    Temporary = 1,
    AllUsersAppData = 2,
    DataLibrary = 3,
    Templates = 4,
    MyDocuments = 5,
    Current = 6,
    Installation = 7,
    PointClouds = 8,
    Samples = 9,
};
