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

void* UpgradableObject::placeIn(std::span<const DetachedBlock> blocks, const StoredField& field) {
    const auto block = std::ranges::find(
        blocks, field.detached, [](const DetachedBlock& each) { return each.get_deleter().detached; });
    return static_cast<BYTE*>(block->get()) + field.entry->getFieldOffset();
}

std::vector<UpgradableObject::DetachedBlock> UpgradableObject::handOverFields(const Load& load) {
    std::vector<DetachedBlock> blocks = std::exchange(m_blocks, {});
    handOver(load, blocks, m_earlyFields, /*late=*/true);
    return blocks;
}

void UpgradableObject::handOverEarly(const Load& load, EarlyFields fields) {
    if (m_earlyFields != EarlyFields::None) return;
    m_earlyFields = fields;
    handOver(load, m_blocks, fields, /*late=*/false);
}

void UpgradableObject::handOver(const Load& load, std::span<const DetachedBlock> blocks, EarlyFields early,
                                bool late) const {
    if (blocks.empty()) return;
    bool isLate = early == EarlyFields::None;
    for (const auto& [level, isKept] : m_class->levels) {
        if (!isKept) continue;
        const ClassUpgradeContext context(load.topObject, load.topClass, level, load.key,
                                          load.prepareTop ? &load.prepareTop : nullptr);
        for (const StoredField& field : level->storedFields) {
            if (!field.detached) continue;
            isLate = field.isCompleteLate || (isLate && early != EarlyFields::AllPlain);
            if (isLate != late) continue;
            if (!m_object) return;
            const ADDEntry& entry = *field.entry;
            void* const value = placeIn(blocks, field);
            if (const OnDetachedFieldBase* const handler = entry.getOnDetachedField())
                (*handler)(m_object, value, context);
            else
                entry.upgFld(m_object, value, level->getVersion());
        }
    }
}

void UpgradableObject::runUpgrades(const Load& load) {
    for (const auto& [level, isKept] : m_class->levels) {
        if (!isKept) continue;
        const ClassUpgradeContext context(load.topObject, load.topClass, level, load.key,
                                          load.prepareTop ? &load.prepareTop : nullptr);
        runUpgraders(*level, context);
        for (const DDImpl::ClassUpgrade& upgrade : level->getClassUpgradesToRun()) {
            if (!m_object) return;
            if (upgrade.objectCallback)
                upgrade.objectCallback(m_object);
            else if (upgrade.contextCallback)
                upgrade.contextCallback(m_object, context);
        }
    }
    m_object = nullptr;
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
