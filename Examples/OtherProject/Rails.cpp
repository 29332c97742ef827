// A module with a manager, a persistent class and a schema of its own.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Managers/Events/SelfRegisteringEventObserver.h"
#include "PartEvents.h"

class Rail : public AObject {
public:
    BEDROCK_PERSISTENT(Rail, AObject)

    ESEntity m_inspection;
    XYZ m_end;
};

BEDROCK_DEFINE_PERSISTENT(Rail, .schema = 1) {
    DD_ENTRY(m_inspection);
    DD_ENTRY(m_end);
}

namespace {

ESSchema* defineInspection() {
    ESSchemaBuilder builder(GUIDvalue(GUID{0x7A115001, 0x51DE, 0x4C0B, {0x9A, 1, 2, 3, 4, 5, 6, 7}}));
    builder.setSchemaName("RailInspection");
    // The field is a length, so callers name a unit when they set or get it: 1100 mm goes in and
    // 1.1 m comes out.
    builder.addSimpleField("Height", esClassOf<double>()).setUnitType(UnitType::UT_Length);
    builder.addSimpleField("Finding", esClassOf<AString>());
    return builder.finish();
}

// Owns the link to the schema and answers both events of the program: it supplies a rail, and
// later puts a rail into words.
class ManageRails : public Published<ManageRails, Manage>,
                    SelfRegisteringEventObserver<AddParts>,
                    SelfRegisteringEventObserver<DescribePart> {
public:
    const char* getManagerName() const override { return "ManageRails"; }

private:
    AString getObserverName() const override { return "ManageRails"; }

    void onEvent(AddParts& event) override {
        auto rail = makeOwner<Rail>();
        rail->m_end = XYZ(3, 4, 0);
        rail->m_inspection = ESEntity(m_inspection);
        rail->m_inspection.set("Height", 1100.0, DisplayUnitType::DUT_MILLIMETERS);
        rail->m_inspection.set("Finding", AString("sound"));
        // Appended, not assigned, so that parts from other observers of the event stay in the
        // list.
        event.m_parts.appendOne(std::move(rail));
    }

    void onEvent(DescribePart& event) override {
        // Gives null for a part of another class; the description is then left as it was, for
        // another module to fill.
        const auto* const rail = dynamic_cast<const Rail*>(&event.m_part);
        if (!rail) return;
        const ESEntity& inspection = rail->m_inspection;
        event.m_description.format("a %s rail, %g m high, to (%g, %g)", inspection.get<AString>("Finding"),
                                   inspection.get<double>("Height", DisplayUnitType::DUT_METERS),
                                   rail->m_end[0], rail->m_end[1]);
    }

    // Defined while the manager is constructed, so the schema also exists in a process that loads
    // a model and never raises AddParts.
    ESSchema* const m_inspection = defineInspection();
};

} // namespace

extern "C" void startRails();
// Takes C linkage from the declaration above, so the program can look it up by its plain name. The
// result of singleton() is dropped; the call is there to bring the manager to life.
void startRails() { ManageRails::singleton(); }
