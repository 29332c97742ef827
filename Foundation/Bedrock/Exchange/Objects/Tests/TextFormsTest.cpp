/*
 * Checks two text forms made from the same dictionaries: the YAML dump of an object with its
 * values, and the property set templates that describe a class. The tests compare whole texts
 * where layout matters and search for fragments where it does not. The last test switches debug
 * modes on as it goes, so its first expectations hold for the default modes and the later ones for
 * the modes set just before them.
 */
#include "Bedrock/Exchange/Objects/DumpYAMLVisitor.h"
#include "Bedrock/Exchange/Objects/VorloPropertySetTypes.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Testing/DumpedText.h"
#include "Testing/PrintText.h"
#include "Testing/SetMode.h"

#include <gtest/gtest.h>

struct HostObject : AObject {
    BEDROCK_PERSISTENT(HostObject, AObject)
    AString m_name;
};

// The underscore in the name matters: it becomes a dot in type ids but stays in the names of
// script variables. The fields cover an owner, a plain pointer, a map, a nested array and an id.
struct My_Wall : HostObject {
    BEDROCK_PERSISTENT(My_Wall, HostObject)

    Owner<HostObject> m_door;
    HostObject* m_level = nullptr;
    vmk::Map<int, ElementId> m_marks;
    double m_ends[1][2] = {};
    ElementId m_id;
};

struct Storey : AObject {
    BEDROCK_PERSISTENT(Storey, AObject)

    Arr<Owner<HostObject>> m_parts;
    Arr<Arr<int>> m_grid;
};

struct Room : AObject {
    BEDROCK_PERSISTENT(Room, AObject)
};
// Has Room both as its base and as the type of a field, so the id of Room's template must appear
// in two places.
struct Garage : Room {
    BEDROCK_PERSISTENT(Garage, Room)
    Room m_annex;
};
// Gives Room a template with another name and version. Whoever refers to Room must then write
// Space-2.0.0 and not Room-1.0.0.
class SpaceTemplate : public PropertyTemplate {
public:
    using PropertyTemplate::PropertyTemplate;
    AString getName() const override { return "Space"; }
    unsigned getMajorVersion() const override { return 2; }
};
BEDROCK_DEFINE_PERSISTENT(Room) { dd.propertyTemplate(makeOwner<SpaceTemplate>(Room::s_GetARunTimeClass())); }
BEDROCK_DEFINE_PERSISTENT(Garage) { DD_ENTRY(m_annex); }

BEDROCK_DEFINE_PERSISTENT(Storey) {
    DD_ENTRY(m_parts);
    DD_ENTRY(m_grid);
}
BEDROCK_DEFINE_PERSISTENT(HostObject) { DD_ENTRY(m_name); }
BEDROCK_DEFINE_PERSISTENT(My_Wall) {
    DD_ENTRY(m_door);
    DD_ENTRY(m_level);
    DD_ENTRY(m_marks);
    DD_ENTRY(m_ends);
    DD_ENTRY(m_id);
}

namespace {

TEST(DumpObjectYAML, WritesEveryKindOfField) {
    My_Wall wall;
    wall.m_name = u"Wall \U0001F9F1";
    wall.m_door = makeOwner<HostObject>();
    wall.m_ends[0][1] = 2.5;
    wall.m_id = ElementId(7);
    // Objects are numbered as they appear, the wall as 1 and its door as 2. The inner array of
    // m_ends has no name of its own and gets "_" as its key.
    EXPECT_EQ(dumpedText([&](ADumpContext& dc) { dumpObjectYAML(&wall, My_Wall::s_GetARunTimeClass(), dc); }),
              "My_Wall_1:\n"
              "    m_name: |\n"
              "      Wall \U0001F9F1\n"
              "    m_door: \n"
              "      HostObject_2:\n"
              "          m_name: \"\"\n"
              "    m_level: null\n"
              "    m_marks: []\n"
              "    m_ends: \n"
              "        _:\n"
              "          - 0.000000\n"
              "          - 2.500000\n"
              "    m_id: 7\n");
}

TEST(DumpObjectYAML, IndentsWhatBeginsAnElementBeyondItsDash) {
    Storey storey;
    storey.m_parts.appendOne(makeOwner<HostObject>());
    storey.m_parts.appendOne(nullptr);
    // Two inner arrays, since the first is expected on the line of its dash and the second on a
    // line below it.
    storey.m_grid = {{1}, {2}};
    EXPECT_EQ(
        dumpedText([&](ADumpContext& dc) { dumpObjectYAML(&storey, Storey::s_GetARunTimeClass(), dc); }),
        "Storey_1:\n"
        "    m_parts:\n"
        "      - \n"
        "        HostObject_2:\n"
        "            m_name: \"\"\n"
        "      - null\n"
        "    m_grid:\n"
        "      - _: 1\n"
        "      - \n"
        "        _: 2\n");
}

TEST(DumpObjectYAML, NumbersAnObjectAsTheReferencesToItDo) {
    Storey storey;
    for (int i = 0; i < 2; ++i) storey.m_parts.appendOne(makeOwner<My_Wall>());
    // The first wall refers to the second before the second is written. The storey is 1 and the
    // walls are 2 and 3, so the reference has to know the 3 in advance and to use the actual
    // class, not the declared HostObject.
    static_cast<My_Wall&>(*storey.m_parts[0]).m_level = storey.m_parts[1].get();
    const std::string text =
        dumpedText([&](ADumpContext& dc) { dumpObjectYAML(&storey, Storey::s_GetARunTimeClass(), dc); });
    EXPECT_NE(text.find("m_level: My_Wall_3\n"), text.npos) << text;
    EXPECT_NE(text.find(" My_Wall_3:\n"), text.npos) << text;
}

TEST(PropertySetTemplates, NameATypeAsItsOwnTemplateDoes) {
    const AString text = generatePropertySetsTemplate(Garage::s_GetARunTimeClass());
    EXPECT_EQ(text, R"({
	"typeid": "corvanta.ostin:Garage-1.0.0",
	"inherits": ["corvanta.ostin:Space-2.0.0"],
	"properties": [
		{ "id": "annex", "typeid": "corvanta.ostin:Space-2.0.0" }
	]
};
)");
    // The position is compared with 0 because find() gives a negative number when there is no
    // match.
    EXPECT_GE(
        generatePropertySetsTemplate(Room::s_GetARunTimeClass()).find(u"\"corvanta.ostin:Space-2.0.0\""), 0);
}

TEST(PropertySetTemplates, DeclareAClassInEachMode) {
    const ARuntimeClass* const wall = My_Wall::s_GetARunTimeClass();
    // A map counts as an array of unknown length, written as 0, while the length of m_ends is that
    // of both dimensions together, 1 * 2. Owner and plain pointer both become a Reference.
    EXPECT_EQ(generatePropertySetsTemplate(wall), R"({
	"typeid": "corvanta.ostin:My.Wall-1.0.0",
	"inherits": ["corvanta.ostin:HostObject-1.0.0"],
	"properties": [
		{ "id": "door", "typeid": "Reference" },
		{ "id": "level", "typeid": "Reference" },
		{ "id": "marks", "typeid": "corvanta.ostin:Pairint.ElementId-1.0.0", "context": "array", "length": 0 },
		{ "id": "ends", "typeid": "Float64", "context": "array", "length": 2 },
		{ "id": "id", "typeid": "corvanta.ostin:ElementId-1.0.0" }
	]
};
)");
    EXPECT_EQ(wall->getPropertyTemplate()->getTypeId(), "corvanta.ostin:My.Wall-1.0.0");
    // Whatever surrounds the first pair is dropped, here the Arr. The inner pair becomes
    // "PairA.unsigned.long" and is joined to "Pairint" with a dot.
    EXPECT_EQ(OstinDD2VorloPS::getPairName("Arr<std::pair< int, std::pair< A, unsigned long > >>"),
              "Pairint.PairA.unsigned.long");
    EXPECT_EQ(OstinDD2VorloPS::getPairName("std::pair< AString, Map< int, Owner< Part > > >"),
              "PairAString.Map.int.Owner.Part");

    // The type id keeps the "*" of the pointer, but a script variable cannot, so "*" and "." both
    // turn into an underscore.
    EXPECT_EQ(
        OstinDD2VorloPS::getTemplateHeader("std::pair< Part*, int >", /*validate=*/false, /*registers=*/true),
        "var tPairPart__int = {\n\t\"typeid\": \"corvanta.ostin:PairPart*.int-1.0.0\"");

    // From here on the modes are set. Fields with pointers must vanish, among them the owned door,
    // and all templates must register themselves.
    setMode("DD2Vorlo_SkipPointerFields");
    setMode("DD2Vorlo_register");
    const std::string all = dumpedText([](ADumpContext& dc) { dumpDD(dc, /*propertySets=*/true); });
    EXPECT_NE(all.find("var tMy_Wall = {"), all.npos);
    EXPECT_NE(all.find("};\n\nPropertyFactory.register(tPairint_ElementId);\n"), all.npos);
    EXPECT_EQ(all.find("\"door\""), all.npos);

    // The register mode is still on, yet the footer validates and does not register. In this mode
    // the name also keeps its underscore.
    setMode("DD2Vorlo_validate");
    EXPECT_EQ(OstinDD2VorloPS::getTemplateFooter("My_Wall", /*noFields=*/true),
              "\n};\n\nif(PropertyManager.validate(tMy_Wall).isValid==false) invalids[\"My_Wall\"]=1;\n");
}

} // namespace
