// Copies a model, compares it with its changed copy, renumbers it and measures it, all through the data
// dictionary.
#include "Host.h"
#include "SampleModel.h"

#include "Bedrock/Archive/Reflection/Reflection.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Archive/Walks/IdentifierRemapper.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Archive/Walks/ObjectMemoryUsage.h"
#include "Bedrock/Archive/Walks/ObjectMemoryUsageProfile.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Core/Text/NarrowString.h"

#include <cstdio>
#include <sstream>

namespace {

const ARuntimeClass* buildingClass() { return Building::s_GetARunTimeClass(); }

// The cast is not checked, so the element at index 1 has to be a Wall. showRenumbering also counts
// on its id being 2 before the shift.
Wall& southWallOf(Building& building) { return static_cast<Wall&>(*building.m_elements[1]); }

// Each line of a report names the field in general first, and then the values and their exact place.
void printDetails(const AString& report) {
    constexpr std::string_view marker = "more details: ";
    std::istringstream lines(NarrowString(report).nstr());
    for (std::string line; std::getline(lines, line);) {
        if (const std::size_t at = line.find(marker); at != line.npos) line.erase(0, at + marker.size());
        // The text ends at the last closing parenthesis. If there is none, npos + 1 wraps round to
        // 0 and an empty line is printed.
        std::printf("  %s\n", line.substr(0, line.rfind(')') + 1).c_str());
    }
}

void showDifferences(const Building& building, Building& copy) {
    Wall& wall = southWallOf(copy);
    wall.m_height = 3.1;
    // The check below looks for this change, from 0.9 to 1.2, so it depends both on this number
    // and on the width that makeBuilding gives the door.
    wall.m_doors[0]->m_width = 1.2;
    wall.m_material->m_density = 1800;
    AString report;
    debugObjectDifferences("original", "copy", &building, &copy, buildingClass(), /*warn=*/false,
                           /*ignoredFields=*/nullptr, &report);
    std::puts("Three values are changed in the copy. The comparison finds that it");
    printDetails(report);
    check(report.find(u"from 0.9 to 1.2 at (Building::m_elements[1]->Wall::m_doors[0]->Door::m_width)") >= 0,
          "a difference is reported with its path");
}

void showRenumbering(Building& building) {
    // Adds 1000 to an id, so the south wall goes from 2 to 1002. The remapper changes the marks
    // too, which is why the check can compare the mark W1 with the wall's own id.
    const auto addThousand =
        vmk::closure<vmk::Closure1<Identifier, Identifier>>([](Identifier id) { return id.after(1000); });
    remapIdentifiers(&building, buildingClass(), addThousand);
    const Wall& wall = southWallOf(building);
    std::printf("Renumbered: the south wall is %d, its mark names %d, and its door is %d.\n",
                wall.m_id.asInteger(), building.m_marks["W1"].asInteger(), wall.m_doors[0]->m_id.asInteger());
    check(wall.m_id == ElementId(1002) && building.m_marks["W1"] == wall.m_id,
          "ids and references to them are renumbered");
}

void showMemory(const Building& building) {
    const DWORD bytes = getObjectMemoryUsage(&building, buildingClass());
    std::printf("The model takes %u bytes. Its objects by class:\n", bytes);
    // A lower bound, not an exact size: the building itself and four walls, with something on top
    // for what they hold.
    check(bytes > sizeof(Building) + 4 * sizeof(Wall), "the memory use covers the walls");

    ObjectMemoryUsageProfile profile(&building, buildingClass());
    ObjectMemoryUsageProfile::AllStats direct, container;
    const ARuntimeClass* cls = nullptr;
    profile.getClassReport(&cls, &direct, &container);
    // cls is both the position and the result: null asks for the first class, a further call goes
    // on from the class just reported, and null again ends the loop.
    for (; cls; profile.getClassReport(&cls, &direct, &container))
        std::printf("  %d x %s, %d bytes\n", int(direct.payload.count), cls->GetDebugName(),
                    int(direct.payload.own));
}

const char* describeType(const Reflection::Type& type) {
    // Asked first, so that a collection of pointers is reported as a collection. The class name is
    // fetched only when the type is neither.
    if (type.isCollection()) return "a collection";
    return type.isPointer() ? "a pointer" : type.getRuntimeClass()->GetDebugName();
}

void showClass(const AObject& object) {
    const Reflection::Type type(object.getRuntimeClass_());
    std::printf("The fields of %s, by reflection:\n", type.getRuntimeClass()->GetDebugName());
    for (const Reflection::Field field : type)
        std::printf("  %s: %s\n", field.getNameStd().c_str(), describeType(field.getType()));
    check(type.mayIndirectlyOwn(ElementId::s_GetARunTimeClass()), "the class holds an element id");
}

} // namespace

void showWalks() {
    const Owner<Building> building = makeBuilding();
    const Owner<Building> copy(static_cast<Building*>(copyObject(building.get())));
    if (check(areObjectsSame(building.get(), copy.get(), buildingClass(), ExactComparison),
              "a copy equals its original"))
        std::puts("The copy is the same as the original.");
    showDifferences(*building, *copy);
    showRenumbering(*copy);
    // The copy has been changed and renumbered by now, so the original is compared with a freshly
    // built model, which lives until the end of this statement.
    check(areObjectsSame(building.get(), makeBuilding().get(), buildingClass(), ExactComparison),
          "the original is untouched");
    showMemory(*building);
    showClass(southWallOf(*building));
}
