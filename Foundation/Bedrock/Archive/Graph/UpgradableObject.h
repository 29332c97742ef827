// A loaded object or embedded value whose class has upgrades to run, with the blocks into which its detached
// fields are loaded.
#pragma once

#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"

#include <memory>
#include <span>

class LoadedClass;
struct StoredField;

class UpgradableObject {
public:
    struct BlockDeleter {
        void operator()(void* block) const { detached->destroy(block); }
        const ADetached* detached = nullptr;
    };
    using DetachedBlock = std::unique_ptr<void, BlockDeleter>;

    // What the upgrades learn of the load.
    struct Load {
        void* topObject;
        const ARuntimeClass* topClass;
        DocUpgradeKey key;
    };

    // Does not own the object.
    UpgradableObject(void* object, const LoadedClass& cls);

    const LoadedClass& loadedClass() const { return *m_class; }
    // For those who keep it right when the object moves, and set it to null when that is destroyed.
    void*& address() { return m_object; }
    // One for each of the class's detached tables. They stay where they are when this object is moved.
    std::span<const DetachedBlock> detachedBlocks() const { return m_blocks; }
    // Returns the place of a detached field in one of the blocks.
    static void* placeIn(std::span<const DetachedBlock> blocks, const StoredField& field);

    // For each level of the class, base first: its detached fields, version upgraders, class upgrades.
    // Returns the blocks with what the object has left in them.
    std::vector<DetachedBlock> upgrade(const Load& load);

private:
    void handOverFields(const LoadedClass& level, const Load& load) const;
    void runUpgrades(const LoadedClass& level, const Load& load) const;
    void runUpgraders(const LoadedClass& level, const ClassUpgradeContext& context) const;

    void* m_object; // null when it is complete, or an upgrade has destroyed it
    const LoadedClass* m_class;
    std::vector<DetachedBlock> m_blocks;
};
