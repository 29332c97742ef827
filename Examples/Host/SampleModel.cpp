/*
 * Declares which fields of the sample model are stored, builds one building in memory and turns a
 * building into text. A building owns its elements and a wall owns its doors, while walls point to
 * a storey and share a counted material. The order in which makeBuilding adds elements matters,
 * because ids come from it and the door is placed by index.
 */
#include "SampleModel.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(Material) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_density);
    DD_ENTRY(m_refCount);
}

BEDROCK_DEFINE_PERSISTENT(BuildingElement) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_id);
}

BEDROCK_DEFINE_PERSISTENT(Storey) { DD_ENTRY(m_elevation); }

BEDROCK_DEFINE_PERSISTENT(Door, .schema = 2) {
    DD_ENTRY(m_width);
    // The old field has no member any more, so its value arrives here as an integer and is turned
    // into metres: 36 inches become 0.9144.
    dd.detached<int>("m_widthInInches", [](Door& door, int& inches, const ClassUpgradeContext&) {
        door.m_width = inches * 0.0254;
    });
}

BEDROCK_DEFINE_PERSISTENT(Wall) {
    DD_ENTRY(m_doors);
    DD_ENTRY(m_material);
    DD_ENTRY(m_storey);
    DD_ENTRY(m_ends);
    DD_ENTRY(m_height);
}

BEDROCK_DEFINE_PERSISTENT(Building) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_elements);
    DD_ENTRY(m_marks);
}

namespace {

template <class T> T& add(Building& building, const AString& name) {
    T* const element = new T;
    // The building owns the element from here on; the returned reference stays good while the
    // array grows, since the array holds only the pointer.
    building.m_elements.appendOne(Owner<BuildingElement>(element));
    element->m_name = name;
    // Taken after the append, so the storey gets 1 and the walls 2 to 5.
    element->m_id = ElementId(building.m_elements.size());
    return *element;
}

} // namespace

Owner<Building> makeBuilding() {
    auto building = makeOwner<Building>();
    building->m_name = "Gatehouse";
    Storey& ground = add<Storey>(*building, "Ground floor");

    const RefPtr<Material> brick = new Material;
    brick->m_name = "Brick";
    brick->m_density = 1900;

    const char* const sides[] = {"South", "East", "North", "West"};
    const double corners[][2] = {{0, 0}, {6, 0}, {6, 4}, {0, 4}};
    for (int i = 0; i < 4; ++i) {
        Wall& wall = add<Wall>(*building, AString(sides[i]) + " wall");
        wall.m_material = brick;
        wall.m_storey = &ground;
        wall.m_height = 2.8;
        for (int axis = 0; axis < 2; ++axis) {
            wall.m_ends[0][axis] = corners[i][axis];
            // The remainder closes the ring: the fourth wall runs from (0, 4) back to corner 0.
            wall.m_ends[1][axis] = corners[(i + 1) % 4][axis];
        }
        building->m_marks[AString().format("W%d", i + 1)] = wall.m_id;
    }

    auto door = makeOwner<Door>();
    door->m_name = "Front door";
    door->m_id = ElementId(100);
    door->m_width = 0.9;
    // Element 0 is the storey, so 1 is the south wall. The cast is unchecked and relies on that
    // order.
    static_cast<Wall&>(*building->m_elements[1]).m_doors.appendOne(std::move(door));
    return building;
}

AString describe(const Building& building) {
    AString text = AString().format("%s, %d marks\n", building.m_name, int(building.m_marks.size()));
    for (const Owner<BuildingElement>& element : building.m_elements) {
        text += "  " + element->m_name;
        if (const auto* wall = dynamic_cast<const Wall*>(element.get());
            wall && wall->m_storey && wall->m_material) {
            text += AString().format(": %.1f m high on %s, %s (shared by %d)", wall->m_height,
                                     wall->m_storey->m_name, wall->m_material->m_name,
                                     wall->m_material->getRefCt().get());
            for (const Owner<Door>& door : wall->m_doors)
                text += AString().format(", %s of %.2f m", door->m_name, door->m_width);
        }
        text += "\n";
    }
    return text;
}
