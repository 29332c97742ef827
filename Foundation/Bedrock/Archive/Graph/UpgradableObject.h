// A loaded object whose class has upgrades to run, with the blocks into which its detached fields are loaded.
#pragma once

#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"

#include <memory>
#include <span>

class LoadedClass;

class UpgradableObject {
public:
    struct BlockDeleter {
        void operator()(void* block) const { detached->destroy(block); }
        const ADetached* detached = nullptr;
    };
    using DetachedBlock = std::unique_ptr<void, BlockDeleter>;

    // Does not own the object.
    UpgradableObject(void* object, const LoadedClass& cls);

    // One for each level of the class, null where that has no detached field; none if no level has. They stay
    // where they are when this object is moved.
    std::span<const DetachedBlock> detachedBlocks() const { return m_blocks; }

    // For each level, base first: field upgrades, version upgraders, class upgrades. Call it once.
    void upgrade(void* topObject, const ARuntimeClass* topClass, DocUpgradeKey key);

private:
    void upgradeFields(const LoadedClass& level, DetachedBlock block,
                       const ClassUpgradeContext& context) const;
    void runUpgraders(const LoadedClass& level, const ClassUpgradeContext& context) const;

    void* m_object;
    const LoadedClass* m_class;
    std::vector<DetachedBlock> m_blocks;
};
