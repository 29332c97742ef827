#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Interface/PublicFrame.h"

namespace {

template <class Key>
bool lookUp(const vmk::Map<Key, AddInRecord>& records, const Key& key, AString* name, AddInType* type) {
    const auto found = records.find(key);
    if (found == records.end()) return false;
    if (name) *name = found->second.getName();
    if (type) *type = found->second.getType();
    return true;
}

} // namespace

void AddInRecordManager::insertRecord(const AddInRecord& record) {
    const auto [entry, isNew] = m_byAddIn.insert({record.getId(), record});
    CHECK(isNew, InternalException,
          AString().format("Duplicated addin id - %s and %s.", record.getName(), entry->second.getName()));
}

void AddInRecordManager::insertRecord(const CoreId& command, const AddInRecord& record) {
    const auto [entry, isNew] = m_byCommand.insert({command, record});
    CHECK(isNew, InternalException,
          AString().format("Duplicated command core id - %s and %s.", record.getName(),
                           entry->second.getName()));
    m_byAddIn.insert({record.getId(), record});
}

bool AddInRecordManager::getAddInData(const CoreId& command, AString* name, AddInType* type) const {
    return lookUp(m_byCommand, command, name, type);
}

bool AddInRecordManager::getAddInData(const GUIDvalue& id, AString* name, AddInType* type) const {
    return lookUp(m_byAddIn, id, name, type);
}

const AddInRecordManager* getAddInRecordManager() { return getAddInRecordManagerForWrite(); }
AddInRecordManager* getAddInRecordManagerForWrite() { return &sharedInstance<AddInRecordManager>(); }
