/*
 * Runs the JSON dump of the unit catalogs and checks it as one web of linked resources. Before
 * each test the fixture captures the dump, cuts it into its four framed sections, parses each and
 * files the resources in one map by type and id. The tests work on that map alone: one follows the
 * relationships to their targets, the others compare chosen resources with literal text. A fatal
 * failure while the map is being filled keeps the test body from running.
 */
#include "Bedrock/Units/UnitJson.h"

#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitGroupInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"
#include "Testing/DumpedText.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <map>

namespace {

class UnitJson : public testing::Test {
protected:
    void SetUp() override {
        // Must be alive before the dump starts, since the warnings it holds are compared with an
        // empty list at the end.
        const ReportRecorder reports;
        std::string text = dumpedText(dumpUnitInfoToJson);
        // The frames below are written with bare line feeds, so carriage returns would keep them
        // from matching.
        std::erase(text, '\r');

        // The order is that of the dump, because each pass expects its start at the very front of
        // what is left. The spacing counts too: the last three end marks have two spaces after
        // END, the first has one.
        const std::pair<std::string, std::string> frames[] = {
            {"\nSTART domains\n\n", "\n\nEND domains\n"},
            {"\nSTART unit types\n\n", "\n\nEND  unit types\n"},
            {"\nSTART display types\n\n", "\n\nEND  display types\n"},
            {"\nSTART unit symbols\n\n", "\n\nEND  unit symbols\n"}};
        for (const auto& [start, end] : frames) {
            const std::size_t stop = text.find(end);
            // The assertion leaves SetUp at the first frame that does not match, so a broken frame
            // is reported once, by its start text, and the later ones are not tried.
            ASSERT_TRUE(text.starts_with(start) && stop != std::string::npos) << start;
            read(text.substr(start.size(), stop - start.size()));
            // Removes the section together with both of its frames, which puts the start of the
            // next one at position 0.
            text.erase(0, stop + end.size());
        }
        // Text before, between or after the four sections fails the test, as nothing may remain.
        EXPECT_EQ(text, "");
        EXPECT_EQ(reports.warnings, std::vector<AString>());
    }

    // Returns void because ASSERT_FALSE needs it. A failed parse ends only this call; SetUp goes
    // on with the next section.
    void read(const std::string& text) {
        JSON::Document document;
        ASSERT_FALSE(failed(JSON::parse(text.c_str(), &document)));
        for (unsigned i = 0; i < document["data"].Size(); ++i) {
            JSON::Value resource = document["data"][i];
            // The self link of a section names its resource type, such as "/domains", so every
            // resource in the section must have that type.
            EXPECT_EQ(document["links"]["self"].GetString(), std::string("/") + resource["type"].GetString());
            // A second resource with the same type and id replaces the first. The loss shows up in
            // the size check of EveryRelationshipNamesAResource.
            resources[pathOf(resource)] = resource;
        }
    }

    // Serves full resources and the short identifiers inside relationships alike, as both carry
    // type and id: type "domains" with id "PIPING" gives "domains/PIPING".
    static std::string pathOf(JSON::Value identifier) {
        return std::string(identifier["type"].GetString()) + "/" + identifier["id"].GetString();
    }

    // Both sides go through the same stringify, so the line breaks and indentation of the literal
    // do not matter. A path that is not in the map gets a default value from operator[], and the
    // comparison then reports it.
    void expectResource(const std::string& path, const char* expected) {
        JSON::Document document;
        ASSERT_FALSE(failed(JSON::parse(expected, &document)));
        EXPECT_EQ(JSON::stringify(resources[path]), JSON::stringify(document));
    }

    std::map<std::string, JSON::Value> resources; // by type and id
};

TEST_F(UnitJson, EveryRelationshipNamesAResource) {
    // One resource is expected per catalog row, so a row that is left out, or two rows that share
    // a path, make the sum differ.
    EXPECT_EQ(int(resources.size()), UnitGroupInfo::getUnitGroupInfoArr().size() +
                                         UnitTypeInfo::getUnitTypeInfoArr().size() +
                                         DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr().size() +
                                         UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr().size());
    int count = 0;
    for (auto& [path, resource] : resources)
        for (const char* const name : {"units", "domain", "default_unit_metric", "default_unit_symbol_metric",
                                       "default_unit_imperial", "default_unit_symbol_imperial",
                                       "default_symbol", "all_symbols", "quantities", "measurement_unit"}) {
            // The list joins the names used by all kinds of resources, so a given resource has
            // just some of them.
            if (!resource["relationships"].HasMember(name)) continue;
            const JSON::Value data = resource["relationships"][name]["data"];
            // A relationship to many holds an array, one to a single resource holds a plain
            // object, which counts as one pass. CURRENCY adds 4: one unit in its array, its domain
            // and its two default units.
            for (unsigned i = 0; i < (data.IsArray() ? data.Size() : 1); ++i, ++count)
                EXPECT_TRUE(resources.contains(pathOf(data.IsArray() ? data[i] : data)))
                    << path << " " << name;
        }
    // Without this floor the test would pass with nothing checked if the relationship names
    // stopped matching.
    EXPECT_GT(count, 2000);
}

TEST_F(UnitJson, DescribesEachKindOfRow) {
    expectResource("domains/PIPING", R"({"type": "domains", "id": "PIPING",
        "attributes": {"name": "Piping", "enum_value": 4, "string_id": "IDS_UNITDISCIPLINE_PIPING"}})");

    // Covers a relationship to many beside ones to a single resource, and a quantity without
    // dimension, whose list of powers is empty. Both default units name the same resource, and no
    // default symbol is listed.
    expectResource("measurable_quantities/CURRENCY", R"({"type": "measurable_quantities", "id": "CURRENCY",
        "attributes": {"name": "Currency", "enum_value": 72, "string_id": "IDS_CURRENCY", "allow_in_user_params": true,
            "has_project_format_options": true, "is_default_for_quantity_dimension": false,
            "quantity_dimensions": {"is_absolute": false, "powers": []},
            "default_accuracy_metric": 0.01, "default_accuracy_imperial": 0.01},
        "products": ["Ostin", "Ostin Architecture", "Ostin Structure", "Ostin Systems"],
        "relationships": {
            "units": {"links": {"related": "/measurable_quantities/CURRENCY/units",
                                "self": "/measurable_quantities/CURRENCY/relationships/units"},
                "data": [{"type": "measurement_units", "id": "CURRENCY"}]},
            "domain": {"links": {"related": "/measurable_quantities/CURRENCY/domain",
                                 "self": "/measurable_quantities/CURRENCY/relationships/domain"},
                "data": {"type": "domains", "id": "COMMON"}},
            "default_unit_metric": {"links": {"related": "/measurable_quantities/CURRENCY/default_unit_metric",
                    "self": "/measurable_quantities/CURRENCY/relationships/default_unit_metric"},
                "data": {"type": "measurement_units", "id": "CURRENCY"}},
            "default_unit_imperial": {"links": {"related": "/measurable_quantities/CURRENCY/default_unit_imperial",
                    "self": "/measurable_quantities/CURRENCY/relationships/default_unit_imperial"},
                "data": {"type": "measurement_units", "id": "CURRENCY"}}}})");

    // The accuracy is 1/3600, one second of arc in degrees. The conversion factor is near pi/180
    // but differs in its last digits, so it has to stay as written.
    expectResource("measurement_units/DEGREES", R"({"type": "measurement_units", "id": "DEGREES",
        "attributes": {"name": "Degrees, minutes and seconds", "enum_value": 16,
            "string_id": "IDS_DEGREES_MINUTES_SECONDS", "unit_system": "Metric",
            "conversion_factor": 0.017453292519943278, "conversion_offset": 0.0,
            "max_accuracy": 0.0002777777777777778, "default_rounding_value": 0.0002777777777777778,
            "allowedRoundingValues": [0.0002777777777777778],
            "unit_dimensions": {"is_absolute": false, "powers": [{"base_quantity": "ANGLE", "power": 1}]},
            "has_symbol": false},
        "relationships": {"quantities": {
            "links": {"related": "/measurement_units/DEGREES/quantities",
                      "self": "/measurement_units/DEGREES/relationships/quantities"},
            "data": [{"type": "measurable_quantities", "id": "ANGLE"},
                     {"type": "measurable_quantities", "id": "SITE_ANGLE"},
                     {"type": "measurable_quantities", "id": "ROTATION"}]}}})");

    expectResource("unit_symbols/FT", R"({"type": "unit_symbols", "id": "FT",
        "attributes": {"name": "ft", "enum_value": 303, "string_id": "IDS_UST_FT", "symbol_needs_space": true,
            "is_prefix": false, "allow_in_format_options": true, "allow_in_formulas": true},
        "relationships": {"measurement_unit": {
            "links": {"related": "/unit_symbols/FT/measurement_unit",
                      "self": "/unit_symbols/FT/relationships/measurement_unit"},
            "data": {"type": "measurement_units", "id": "FEET"}}}})");
}

// The id in the map has an underscore where the link has a space, so a link cannot be built from
// the id.
TEST_F(UnitJson, PathsKeepTheKeyAsItIs) {
    JSON::Value& unit = resources["measurement_units/FRACTIONAL_FEET"];
    EXPECT_STREQ(unit["relationships"]["quantities"]["links"]["related"].GetString(),
                 "/measurement_units/FRACTIONAL FEET/quantities");
    EXPECT_STREQ(resources["unit_symbols/US_DOLLAR"]["attributes"]["string_id"].GetString(), "-");
}

} // namespace
