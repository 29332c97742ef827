/*
 * Carries a loaded object through the upgrades of its class and then gives up the blocks that held
 * its detached fields. The constructor makes one block for each detached table, and placeIn finds
 * a field's place in them. For each kept level, upgrade hands over the detached fields before the
 * upgraders and class upgrades run, so these can build on the values. The steps share m_object,
 * which may turn null while a callback runs, so it is tested again before each call.
 */
#include "Bedrock/Archive/Graph/UpgradableObject.h"

#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include <algorithm>

UpgradableObject::UpgradableObject(void* object, const LoadedClass& cls) : m_object(object), m_class(&cls) {
    m_blocks.reserve(cls.detachedTables.size());
    for (const ADetached* detached : cls.detachedTables)
        m_blocks.emplace_back(detached->create(), BlockDeleter{detached});
}

// The block is recognised by the detached table in its deleter, so the field must have a table for
// which one of the blocks was made.
void* UpgradableObject::placeIn(std::span<const DetachedBlock> blocks, const StoredField& field) {
    const auto block = std::ranges::find(
        blocks, field.detached, [](const DetachedBlock& each) { return each.get_deleter().detached; });
    return static_cast<BYTE*>(block->get()) + field.entry->getFieldOffset();
}

std::vector<UpgradableObject::DetachedBlock> UpgradableObject::upgrade(const Load& load) {
    for (const LoadedClass::Level& level : m_class->levels) {
        if (!level.isKept) continue;
        handOverFields(*level.cls, load);
        runUpgrades(*level.cls, load);
    }
    // The blocks leave with the caller, so this can be called only once for an object.
    m_object = nullptr;
    return std::move(m_blocks);
}

void UpgradableObject::handOverFields(const LoadedClass& level, const Load& load) const {
    const ClassUpgradeContext context(load.topObject, load.topClass, &level, load.key);
    for (const StoredField& field : level.storedFields) {
        if (!field.detached) continue;
        // An earlier handler may have ended the object. The remaining values then stay in their
        // blocks, whose deleters destroy them.
        if (!m_object) return;
        const ADDEntry& entry = *field.entry;
        void* const value = placeIn(m_blocks, field);
        if (const OnDetachedFieldBase* const handler = entry.getOnDetachedField())
            (*handler)(m_object, value, context);
        else
            entry.upgFld(m_object, value, level.getVersion());
    }
}

void UpgradableObject::runUpgrades(const LoadedClass& level, const Load& load) const {
    const ClassUpgradeContext context(load.topObject, load.topClass, &level, load.key);
    runUpgraders(level, context);
    for (const DDImpl::ClassUpgrade& upgrade : level.getClassUpgradesToRun()) {
        if (!m_object) return;
        // Where both callbacks are set, only the one without a context runs.
        if (upgrade.objectCallback)
            upgrade.objectCallback(m_object);
        else if (upgrade.contextCallback)
            upgrade.contextCallback(m_object, context);
    }
}

void UpgradableObject::runUpgraders(const LoadedClass& level, const ClassUpgradeContext& context) const {
    const ADDTable* const table = level.runtimeClass->getDDTable();
    if (!table) return;
    const ADDUpgraders& upgraders = table->getUpgraders();
    if (upgraders.wholeClass && m_object) upgraders.wholeClass(m_object, level.getVersion());
    for (const ADDUpgrader& upgrader : upgraders.upgraders) {
        if (!m_object || !upgrader.appliesTo(level.getVersion())) continue;
        if (upgrader.function)
            upgrader.function(m_object);
        else if (upgrader.functor)
            upgrader.functor(m_object, context);
    }
}
