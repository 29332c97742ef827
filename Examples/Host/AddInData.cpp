// An add-in keeps data of its own in a model. Another process reads it, with the schemas from the model and
// without.
#include "Host.h"
#include "ModelStorage.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"

#include <cstdio>
#include <cstdlib>

// Carries an add-in's entity through a save and a load in a new process. showAddInData builds the
// entity, tries to write to it as another vendor, saves elements and schemas to two files, and
// starts this program again twice, the second time without the schemas. readAddInData is the
// reading side: it registers the schemas before it loads the wall, and its exit code tells whether
// the outcome was the expected one. The callbacks of both sides draw on the globals for the
// document and the current vendor.
class ADocument {}; // the library needs only its address

namespace {

using Path = std::filesystem::path;
using Cracks = vmk::Map<AString, XYZ>;
using enum DisplayUnitType::Enum;

// The application's side. It stores the schemas apart from the elements, since it needs them first.

struct StoredSchemas : AObject {
    BEDROCK_PERSISTENT(StoredSchemas, AObject)
    OwnerArr<ESSchema> m_schemas;
};
BEDROCK_DEFINE_PERSISTENT(StoredSchemas) { DD_ENTRY(m_schemas); }

// An element of the application with room for an add-in's entity, which is saved as a member like
// others.
struct ExtendedWall : AObject {
    BEDROCK_PERSISTENT(ExtendedWall, AObject)
    ESEntity m_addInData;
};
BEDROCK_DEFINE_PERSISTENT(ExtendedWall) { DD_ENTRY(m_addInData); }

ADocument g_document;
// The vendor on whose behalf code runs at the moment; currentAddInHolds compares against it.
const TCHAR* g_currentVendor = u"ACME";

// Public access is open to everyone, and vendor access only to the schema's own vendor: "ACME" is
// refused while the current vendor is "OTHER". Other levels are refused too. The GUID plays no
// part.
bool currentAddInHolds(ESAccessLevel::Enum level, const AString& vendorId, const GUIDvalue&) {
    return level == ESAccessLevel::Public || (level == ESAccessLevel::Vendor && vendorId == g_currentVendor);
}

DbgWarnAction printWarning(const AString& text, const AString&, const AString&, const AString&, int,
                           const AString&, bool, DbgWarnSeverity) {
    std::printf("Warning: %s\n", NarrowString(text).nstr());
    return DbgWarnAction::Continue;
}

void saveSchemas(const Path& path) {
    StoredSchemas stored;
    Arr<ESSchema*> schemas = ESSchema::listSchemas();
    // Schemas set aside as conflicting are saved as well, so that data written with them keeps its
    // description.
    schemas.concat(ESSchema::lookupConflictingSchemas(&g_document));
    // The list owns its elements, so it gets copies, and the registered schemas stay where they
    // are.
    for (const ESSchema* schema : schemas) stored.m_schemas.appendOne(makeOwner<ESSchema>(*schema));
    saveModel(stored, path);
}

void loadSchemas(const Path& path) {
    const Owner<StoredSchemas> stored = loadModel<StoredSchemas>(path);
    if (!stored) return;
    for (Owner<ESSchema>& schema : stored->m_schemas) {
        // Done for each loaded schema before it is compared or registered.
        schema->setupDataDictionary();
        const ESSchema* const known = ESSchema::lookup(schema->getGUID());
        // A schema whose GUID is known must equal the registered one, and the loaded copy is then
        // surplus. An unknown one is registered, and its owner is passed by address so that the
        // registry can take it over.
        const bool isAccepted = known ? *known == *schema : ESSchema::store(&schema) != nullptr;
        // The add-in has changed its schema since.
        if (!isAccepted) ESSchema::depositConflictingSchema(&schema, &g_document);
    }
}

// The add-in's side.

ESEntity makeInspection() {
    // The GUIDs are fixed because the reading process calls this function too, and compares its
    // result with the loaded entity.
    ESSchemaBuilder inspectorBuilder(GUIDvalue(u"0d6f3a52-7c1e-4b89-a4d0-5e92c8b17f63"));
    inspectorBuilder.setSchemaName("Inspector").addSimpleField("Name", esClassOf<AString>());
    // The inspector comes first, since the outer schema refers to the GUID of this one.
    ESEntity inspector(inspectorBuilder.finish());
    inspector.set<AString>("Name", "R. Okafor");

    ESSchemaBuilder builder(GUIDvalue(u"b8e41c07-29d5-4f3a-9c66-13a7f0d2e5b4"));
    builder.setSchemaName("Inspection").setVendorId("ACME").setWriteAccessLevel(ESAccessLevel::Vendor);
    // A field with a unit type is written and read with a unit, as below; the years have none.
    builder.addSimpleField("Sag", esClassOf<double>()).setUnitType(UnitType::UT_Length);
    builder.addArrayField("Years", esClassOf<int>());
    builder.addMapField("Cracks", esClassOf<AString>(), esClassOf<XYZ>()).setUnitType(UnitType::UT_Length);
    builder.addSimpleField("Inspector", esClassOf<ESEntity>()).setSubSchemaGUID(inspector.getSchemaGUID());

    ESEntity inspection(builder.finish());
    // 0.5 inches are 0.5 * 25.4 = 12.7 mm, which is what describe prints.
    inspection.set("Sag", 0.5, DUT_DECIMAL_INCHES);
    inspection.set("Years", Arr<int>{2019, 2024});
    inspection.set("Cracks", Cracks{{"lintel", XYZ(1200, 0, 2100)}}, DUT_MILLIMETERS);
    inspection.set("Inspector", inspector);
    return inspection;
}

// Reads in other units than were written: the height of 2100 mm comes out as 2.1 m. It expects at
// least one year and a crack named "lintel".
AString describe(const ESEntity& inspection) {
    return AString().format("%s found in %d a sag of %.1f mm, and a crack %.1f m above the floor",
                            inspection.get<ESEntity>("Inspector").get<AString>("Name"),
                            inspection.get<Arr<int>>("Years").last(),
                            inspection.get<double>("Sag", DUT_MILLIMETERS),
                            inspection.get<Cracks>("Cracks", DUT_METERS)["lintel"].z());
}

void showAnotherVendorRefused(ESEntity inspection) {
    // Marks the calls in this function as made for an add-in.
    const IncrementAPICallDepth servingAnAddIn;
    g_currentVendor = u"OTHER";
    try {
        inspection.set("Sag", 0.0, DUT_MILLIMETERS);
        // Reached only if the write went through; a refusal jumps to the handler.
        check(false, "another vendor cannot write");
    } catch (const InvalidOperationException& refusal) {
        std::printf("Another vendor's add-in is told: %s\n", NarrowString(refusal.getMessage()).nstr());
    }
    g_currentVendor = u"ACME";
}

bool readsInAnotherProcess(const char* heading, const Path& folder) {
    std::puts(heading);
    // Empties the buffer, or the heading could appear after the output of the other process.
    std::fflush(stdout);
    // Resolved here, because in the shell that runs the command the link would name the shell.
    const Path program = std::filesystem::read_symlink("/proc/self/exe");
    return std::system(("'" + program.string() + "' --addin-data '" + folder.string() + "'").c_str()) == 0;
}

} // namespace

void showAddInData() {
    // Set before the first entity is made, so that it is in place for every write that follows.
    ESSchema::s_checkAccess = currentAddInHolds;
    ExtendedWall wall;
    wall.m_addInData = makeInspection();
    std::printf("The add-in has noted: %s\n", NarrowString(describe(wall.m_addInData)).nstr());
    showAnotherVendorRefused(wall.m_addInData);

    const Path folder = hostFile("inspected");
    std::filesystem::create_directory(folder);
    saveModel(wall, folder / "elements", &g_document);
    saveSchemas(folder / "schemas"); // afterwards: see ESSchema.h
    check(readsInAnotherProcess("Another process loads the model:", folder), "the values come back");
    // The elements stay as they are, so the second run differs from the first only in the missing
    // schemas.
    std::filesystem::remove(folder / "schemas");
    check(readsInAnotherProcess("Without the file of its schemas, the model does not load:", folder),
          "a missing schema stops the load");
}

int readAddInData(const Path& folder) {
    setUIIFunInst_dbgWarn(printWarning);
    dbgAssent(true);
    ESSchema::s_lookupDocument = [](const DataAccessTokenBase&) { return &g_document; };
    const bool hasSchemas = std::filesystem::exists(folder / "schemas");
    if (hasSchemas) loadSchemas(folder / "schemas");
    const Owner<ExtendedWall> wall = loadModel<ExtendedWall>(folder / "elements");
    // Without schemas a failed load is the expected outcome, and so counts as success.
    if (!wall) return hasSchemas ? EXIT_FAILURE : EXIT_SUCCESS;
    std::puts(NarrowString(describe(wall->m_addInData)).nstr());
    // A wall that loads without its schemas is a failure, whatever it holds. Otherwise the entity
    // must equal a newly built one.
    return hasSchemas && wall->m_addInData == makeInspection() ? EXIT_SUCCESS : EXIT_FAILURE;
}
