// The 108 field types as a table, a schema that has one field of each, and a model that holds entities.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"

#include <string>
#include <vector>

struct FieldCase {
    AString fieldName = {};
    ESContainerType::Enum container;
    std::string keyName = {}; // empty unless a map
    std::string valueName;
    const ARuntimeClass* keyClass = nullptr;
    const ARuntimeClass* valueClass;
    // The sample of a container has two elements.
    void (*setSample)(ESEntity& entity, const AString& fieldName);
    bool (*holdsSample)(const ESEntity& entity, const AString& fieldName);
    bool (*holdsDefault)(const ESEntity& entity, const AString& fieldName);
};

const std::vector<FieldCase>& everyFieldType();
ESSchema* schemaOfEveryFieldType();
ESEntity entityWithEverySample();

// The schema of all sub-entities there. It has one field, the ElementId "Id".
ESSchema* tagSchema();
ESEntity makeTag(int id);

struct EntityShelf : AObject {
    BEDROCK_PERSISTENT(EntityShelf, AObject)
    Arr<ESEntity> m_entities;
};

std::string storedEntities(const Arr<ESEntity>& entities);
Arr<ESEntity> loadedEntities(const std::string& bytes);
