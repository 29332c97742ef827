/*
 * Checks that the public enumerations accept just the codes they list, by casting plain integers
 * to each one and collecting those that pass Enum::isValid.
 */
#include "Bedrock/Interface/ApplicationEnums.h"
#include "Bedrock/Interface/BuildingEnums.h"
#include "Bedrock/Interface/CloudEnums.h"
#include "Bedrock/Interface/DataExchangeEnums.h"
#include "Bedrock/Interface/ExtensibleStorageEnums.h"
#include "Bedrock/Interface/FormatEnums.h"
#include "Bedrock/Interface/GeometryEnums.h"
#include "Bedrock/Interface/PropertyEnums.h"

#include <gmock/gmock.h>

#include <climits>

namespace {

using testing::ElementsAre;

template <class Scope> std::vector<int> validCodes() {
    std::vector<int> codes;
    // The range starts below zero to reach -1 and runs past 403, so an unlisted code between
    // listed ones shows up as an extra element.
    for (int code = -3; code <= 410; ++code)
        if (Enum::isValid(typename Scope::Enum(code))) codes.push_back(code);
    return codes;
}

TEST(PublicEnum, OnlyListedCodesHaveNames) {
    EXPECT_THAT(validCodes<BimResponseCode>(), ElementsAre(200, 400, 401, 403));
    EXPECT_THAT(validCodes<ESAccessLevel>(), ElementsAre(1, 2, 3));
    EXPECT_THAT(validCodes<HVACLoadScheduleType>(), ElementsAre(-1, 0, 1, 2));
    // A code without a name must give null, even at the ends of int.
    for (const int code : {13, INT_MIN, INT_MAX})
        EXPECT_EQ(Enum::getNameAsConstChar(PropertyType::Enum(code)), nullptr);
    EXPECT_STREQ(Enum::getNameAsConstChar(PropertyType::Enum(14)), "Distance");
    EXPECT_STREQ(Enum::getNameAsConstChar(LanguageType::Enum(-1)), "Unknown");
}

} // namespace
