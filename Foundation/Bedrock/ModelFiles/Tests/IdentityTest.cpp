/*
 * Checks on both identity types that a default value is the invalid GUID, that order follows the
 * stored bytes, and that an archive round trip gives back an equal value.
 */
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/ModelFiles/ModelIdentity.h"
#include "Bedrock/ModelFiles/ProjectIdentity.h"

#include <gtest/gtest.h>

namespace {

template <class T> class Identity : public testing::Test {};
using Identities = testing::Types<ModelIdentity, ProjectIdentity>;
TYPED_TEST_SUITE(Identity, Identities);

// Here the order of the numbers and of the bytes disagree: 0x0200 is the larger number, but in
// little-endian memory it begins with 00 02, before the 01 00 of 0x0001.
const GUIDvalue first(GUID{.Data1 = 0x0200, .Data2 = 7, .Data3 = 0, .Data4 = {}});
const GUIDvalue second(GUID{.Data1 = 0x0001, .Data2 = 0, .Data3 = 0, .Data4 = {}});

TYPED_TEST(Identity, IsOrderedByTheBytesInMemory) {
    EXPECT_TRUE(TypeParam().getGUID() == GUIDvalue::invalidGUIDvalue);
    EXPECT_TRUE(TypeParam(first) < TypeParam(second));
    EXPECT_FALSE(TypeParam(second) < TypeParam(first));
    EXPECT_TRUE(TypeParam(first) != TypeParam(second));
}

TYPED_TEST(Identity, IsStoredAsItsGuidAndLoaded) {
    const TypeParam identity(first);
    TestWriter writer;
    writer.archive.StoreModel(&identity, TypeParam::s_GetARunTimeClass(), {});
    const std::string bytes = writer.close();
    // Only the end is compared, since the archive may put bytes of its own before the GUID.
    EXPECT_TRUE(bytes.ends_with(spelled::image(first.asGUID())));
    EXPECT_TRUE(*TestReader(bytes).template load<TypeParam>() == identity);
}

} // namespace
