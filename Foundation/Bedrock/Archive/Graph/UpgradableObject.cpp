#include "Bedrock/Archive/Graph/UpgradableObject.h"

#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

UpgradableObject::UpgradableObject(void* object, const LoadedClass& cls) : m_object(object), m_class(&cls) {
    if (!cls.hasDetachedClasses()) return;
    m_blocks.reserve(cls.levels.size());
    for (const LoadedClass::Level& level : cls.levels) {
        const ADetached* const detached = level.isKept ? level.cls->detached : nullptr;
        m_blocks.emplace_back(detached ? detached->create() : nullptr, BlockDeleter{detached});
    }
}

void UpgradableObject::upgrade(void* topObject, const ARuntimeClass* topClass, DocUpgradeKey key) {
    for (std::size_t i = 0; i < m_class->levels.size(); ++i) {
        if (!m_class->levels[i].isKept) continue;
        const LoadedClass& level = *m_class->levels[i].cls;
        const ClassUpgradeContext context(topObject, topClass, &level, key);
        if (level.detached) upgradeFields(level, std::move(m_blocks[i]), context);
        runUpgraders(level, context);
        for (const DDImpl::ClassUpgrade& upgrade : level.getClassUpgradesToRun()) {
            if (upgrade.objectCallback)
                upgrade.objectCallback(m_object);
            else if (upgrade.contextCallback)
                upgrade.contextCallback(m_object, context);
        }
    }
}

void UpgradableObject::upgradeFields(const LoadedClass& level, DetachedBlock block,
                                     const ClassUpgradeContext& context) const {
    for (const PersistentClass::FieldInfo& field : level.getFields()) {
        if (!field.isDetached) continue;
        void* const value = static_cast<BYTE*>(block.get()) + field.entry->getFieldOffset();
        if (const OnDetachedFieldBase* const handler = field.entry->getOnDetachedField())
            (*handler)(m_object, value, context);
        else
            field.entry->upgFld(m_object, value, level.getVersion());
    }
}

void UpgradableObject::runUpgraders(const LoadedClass& level, const ClassUpgradeContext& context) const {
    const ADDTable* const table = level.runtimeClass->getDDTable();
    if (!table) return;
    const ADDUpgraders& upgraders = table->getUpgraders();
    if (upgraders.wholeClass) upgraders.wholeClass(m_object, level.getVersion());
    for (const ADDUpgrader& upgrader : upgraders.upgraders) {
        if (!upgrader.appliesTo(level.getVersion())) continue;
        if (upgrader.function)
            upgrader.function(m_object);
        else if (upgrader.functor)
            upgrader.functor(m_object, context);
    }
}
