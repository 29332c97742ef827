// Writes a model as JSON, validates the text, reads it back, and dumps one element as YAML.
#include "Host.h"
#include "SampleModel.h"

#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Exchange/Json/JSONSchema.h"
#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Bedrock/Exchange/Objects/DumpYAMLVisitor.h"
#include "Bedrock/Exchange/Objects/JSONReader.h"

#include <cstdio>
#include <fstream>
#include <iostream>

namespace {

// Requires three members of the building and an integer m_id in each element. Members that it does
// not name pass unchecked, as is usual in JSON Schema.
constexpr char buildingSchema[] = R"({
    "required": ["type", "m_name", "m_elements"],
    "properties": {
        "m_elements": {"type": "array", "items": {"required": ["m_id"], "properties": {"m_id": {"type": "integer"}}}}
    }
})";

void showYAML(const AObject& object) {
    const std::filesystem::path path = hostFile("wall.yaml");
    {
        // The block ends the dump context before the file is read back below; otherwise the end of
        // the text might not be written yet.
        ADumpContext dc(new CStdioFile(path.u16string().c_str(), CFile::modeCreate | CFile::modeWrite));
        dumpObjectYAML(&object, object.getRuntimeClass_(), dc);
    }
    std::cout << "Its south wall as YAML:\n" << std::ifstream(path).rdbuf() << std::flush;
}

} // namespace

void showExchange() {
    const Owner<Building> building = makeBuilding();
    const AString text = JSON::stringify(JSON::toJSON(building.get()));
    std::printf("The model is %d characters of JSON, which begin:\n%s ...\n", text.getLength(),
                NarrowString(text.left(200)).nstr());
    check(!failed(JSONSchema::validateAgainstSchema(text, buildingSchema)),
          "the text conforms to its schema");

    JSON::Document json;
    // Only this failure ends the chapter, since fromJSON needs a parsed document. A text that
    // breaks the schema is reported by check, and the chapter goes on.
    if (!check(!failed(json.parse(text)), "the text is JSON")) return;
    const Owner<AObject> copy = JSON::fromJSON(json);
    if (check(areObjectsSame(building.get(), copy.get(), Building::s_GetARunTimeClass(), ExactComparison),
              "the model is read back"))
        std::puts("It conforms to its schema, and is the same when it is read back.");
    // The heading that showYAML prints names the south wall, so makeBuilding must keep it second
    // among the elements.
    showYAML(*building->m_elements[1]);
}
