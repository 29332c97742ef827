// A small building model, which several chapters work on. It has every kind of pointer and container.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/ElementId.h"

// Shared by the walls that are made of it.
class Material : public AObject {
public:
    BEDROCK_PERSISTENT(Material, AObject)

    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    AString m_name;
    double m_density = 0; // kg/m^3

private:
    mutable ThreadSafeReferenceCount m_refCount;
};

class BuildingElement : public AObject {
public:
    BEDROCK_PERSISTENT(BuildingElement, AObject)

    AString m_name;
    ElementId m_id;
};

class Storey : public BuildingElement {
public:
    BEDROCK_PERSISTENT(Storey, BuildingElement)

    double m_elevation = 0; // metres
};

class Door : public BuildingElement {
public:
    BEDROCK_PERSISTENT(Door, BuildingElement)

    double m_width = 0; // metres; schema 1 had "m_widthInInches"
};

class Wall : public BuildingElement {
public:
    BEDROCK_PERSISTENT(Wall, BuildingElement)

    Arr<Owner<Door>> m_doors;
    RefPtr<Material> m_material;
    Storey* m_storey = nullptr;
    double m_ends[2][2] = {};
    double m_height = 0;
};

class Building : public AObject {
public:
    BEDROCK_PERSISTENT(Building, AObject)

    AString m_name;
    Arr<Owner<BuildingElement>> m_elements;
    vmk::Map<AString, ElementId> m_marks; // names of elements on the drawings
};

// One storey with four brick walls, the first of which has a door.
Owner<Building> makeBuilding();
// Returns a line for each element.
AString describe(const Building& building);
