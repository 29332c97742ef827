/*
 * Checks how a GeneratedSchema turns its list of members into an ESSchema and moves values between
 * entities and plain memory. StairSchema fills the list in its constructor, and each member
 * carries the value class of its C++ type. The schema has to be created before its fields can be
 * asked for or an entity can be made from it. Defaults then travel from the members into the
 * entity, and come back out through an untyped address. The remaining tests cover identity, bad
 * indexes and a system schema.
 */
#include "Bedrock/ExtensibleStorage/GeneratedSchema.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSystemSchemas.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

const GUIDvalue g_guid(u"00000000-0000-0000-0000-0000000000ab");

template <class T> class TypedMember final : public GeneratedSchemaMembers::Member {
public:
    TypedMember(const AString& name, T initial) : Member(name), m_initial(initial) {
        // Only this subclass knows T, so it has to hand the matching class to the base, which sees
        // no more than a Member.
        m_valueClass = esClassOf<T>();
    }

    // The cast can't check anything: the address must be that of a live T, so a caller has to
    // match its variable to the member it picks.
    void assignVoidPointer(void* address, ESEntity entity, DisplayUnitType::Enum units) override {
        *static_cast<T*>(address) = entity.get<T>(m_name, units);
    }
    void setEntityDefaultValue(ESEntity* entity) override {
        // A type with units is stored under DUT_CUSTOM, the unit with which the test later reads
        // the rise; other types get DUT_UNDEFINED.
        entity->set(m_name, m_initial,
                    ESValueWithUnits<T> ? DisplayUnitType::DUT_CUSTOM : DisplayUnitType::DUT_UNDEFINED);
    }

private:
    T m_initial;
};

class StairSchema : public GeneratedSchema {
public:
    StairSchema() : GeneratedSchema(GS_Releasing, "StairData", "Stair", g_guid) {
        members().appendOne(makeOwner<TypedMember<int>>("Steps", 12));
        members().appendOne(makeOwner<TypedMember<double>>("Rise", 0.18));
    }
    using GeneratedSchema::assignVoidPointer;
};

TEST(GeneratedSchema, RegistersOnceAndMovesTheValuesOfItsMembers) {
    StairSchema stair;
    EXPECT_EQ(stair.getSchemaIfPresent(), nullptr);
    ESSchema* const schema = stair.getOrCreateSchema();
    EXPECT_EQ(stair.getOrCreateSchema(), schema);
    EXPECT_EQ(schema->getSchemaName(), u"Stair");
    EXPECT_EQ(schema->getVendorId(), u"CRVN");
    EXPECT_EQ(schema->getReadAccessLevel(), ESAccessLevel::Vendor);
    EXPECT_EQ(schema->getWriteAccessLevel(), ESAccessLevel::Vendor);
    EXPECT_EQ(stair.getMemberField(0)->getUnitType(), UnitType::UT_Undefined);
    EXPECT_EQ(stair.getMemberField(1)->getUnitType(), UnitType::UT_Custom);

    ESEntity entity(schema);
    stair.setEntityDefaultValues(&entity);
    double rise = 0;
    // Index 1 is "Rise", the second member appended, hence the double.
    stair.assignVoidPointer(&rise, /*index=*/1, entity, DisplayUnitType::DUT_CUSTOM);
    EXPECT_EQ(rise, 0.18);
    EXPECT_EQ(entity.get<int>("Steps"), 12);
}

TEST(GeneratedSchema, IsIdentifiedByStatusNamesAndGuid) {
    const auto make = [](int status, const AString& name) {
        return GeneratedSchema(GeneratedSchemaStatus(status), name, "Stair", g_guid);
    };
    EXPECT_EQ(StairSchema().getSignature(),
              u"GS_Releasing/StairData/Stair/00000000-0000-0000-0000-0000000000ab");
    EXPECT_EQ(make(5, "A").getSignature(), u"GS_Released/A/Stair/00000000-0000-0000-0000-0000000000ab");
    EXPECT_TRUE(make(GS_Releasing, "StairData") == StairSchema());
    // Names are compared with regard to case.
    EXPECT_FALSE(make(GS_Releasing, "stairdata") == StairSchema());
    EXPECT_FALSE(make(GS_MidRelease, "StairData") == StairSchema());
}

TEST(GeneratedSchema, AMissingMemberOrSchemaIsFatal) {
    const ReportRecorder reports;
    StairSchema stair;
    EXPECT_THROW(stair.getMemberField(0), DbgCrashException);
    stair.getOrCreateSchema();
    // With two members the valid indexes are 0 and 1, so 2 is the first one out of range; ~0u
    // below is the largest.
    EXPECT_THROW(stair.getMemberField(2), DbgCrashException);
    EXPECT_THROW(stair.getMemberFieldName(~0u), DbgCrashException);
}

TEST(ESSystemSchemas, OnlyTheFamilyBrowserMayUseItsSchema) {
    ESSystemSchemas::buildFamilyBrowserSchema();
    // The second call must do no harm, since callers may build the schema more than once.
    ESSystemSchemas::buildFamilyBrowserSchema();
    ESSchema* const schema = ESSchema::lookup(GUIDvalue(u"99445e32-4a81-441e-9879-4d4cfdef7aaa"));
    ASSERT_NE(schema, nullptr);
    EXPECT_EQ(schema->getReadAccessLevel(), ESAccessLevel::Application);
    EXPECT_EQ(schema->getWriteAccessLevel(), ESAccessLevel::Application);
    EXPECT_EQ(schema->getApplicationGUID(), GUIDvalue(ESSystemSchemas::s_familyBrowserApplication));
    EXPECT_TRUE(ESEntity(schema).get<Arr<AString>>("FavoriteListField").empty());
}

} // namespace
