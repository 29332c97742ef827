// Objects whose class is made at run time, and which several entities hold at once though each is their sole
// owner.
#include "WalkModel.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Walks/IdentifierRemapper.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"

#include <gtest/gtest.h>

namespace {

struct Block : AObject {
    BEDROCK_PERSISTENT(Block, AObject)
    ThreadSafeReferenceCount& getRefCt() const { return refCount; }
    // Mutable because getRefCt() is const. The empty dictionary of Block keeps the count out of
    // sight of walks and comparisons.
    mutable ThreadSafeReferenceCount refCount;
};
BEDROCK_DEFINE_PERSISTENT(Block) {}

// The fixture sets these up anew for each test, since they point to a table that belongs to the
// fixture.
ARuntimeClass g_schemaClass, g_otherClass;

struct SchemaBlock : Block {
    const ARuntimeClass* getRuntimeClass_() const override { return &g_schemaClass; }
    ElementId id;
};

// Has the layout of SchemaBlock under another class, so the same entry can describe both.
struct OtherBlock : SchemaBlock {
    const ARuntimeClass* getRuntimeClass_() const override { return &g_otherClass; }
};

struct Entities {
    BEDROCK_PERSISTENT_VALUE(Entities)
    RefPtr<Block> m_blocks[2];
};
BEDROCK_DEFINE_PERSISTENT(Entities) { DD_ENTRY(m_blocks).asOwner(); }

// The cast is unchecked: the block must be a SchemaBlock or derived from it.
ElementId& idOf(const RefPtr<Block>& block) { return static_cast<SchemaBlock&>(*block).id; }

struct SchemaObjects : testing::Test {
    SchemaObjects() {
        table.setEntries(&entry, 1);
        for (ARuntimeClass* cls : {&g_schemaClass, &g_otherClass}) {
            ARuntimeClassMemberInit(cls, "Schema", sizeof(SchemaBlock), 0, nullptr, Block::s_GetARunTimeClass,
                                    nullptr, &table, nullptr, /*pseudoClass=*/false,
                                    /*newDetachedVTable=*/true);
            ARuntimeClassInit(cls, nullptr, nullptr, reinterpret_cast<ESSchema*>(&table));
        }
        ARuntimeClass::setSchemaObjectFactory([](ESSchema*) -> void* {
            auto* const block = new SchemaBlock;
            // The block leaves as a bare pointer, so the reference of its future holder is counted
            // here; the copying test expects a count of 1.
            block->refCount.addReference();
            return block;
        });
        dictionaryAnalysis().initOneClass(&g_schemaClass, /*hasBase=*/false);
        Archive::SchemaClasses::s_hooks.blobClass = Block::s_GetARunTimeClass;
        // Gives the slot a block of its own if others hold the old one, whose count falls by one
        // through the assignment.
        Archive::SchemaClasses::s_hooks.unshareBlock = [](void** pointer) {
            RefPtr<Block>& block = *reinterpret_cast<RefPtr<Block>*>(pointer);
            if (block->refCount.get() > 1) block = new SchemaBlock(static_cast<SchemaBlock&>(*block));
        };
        // One block with two holders is the state that each test starts from.
        sharing.m_blocks[0] = sharing.m_blocks[1] = new SchemaBlock;
        idOf(sharing.m_blocks[0]) = ElementId(5);
    }

    // This offset is right as long as id is the last member and no padding follows it.
    const ADDEntry entry = makeFieldEntry<ElementId>("id", sizeof(SchemaBlock) - sizeof(ElementId));
    ADDTable table;
    Entities sharing;
};

TEST_F(SchemaObjects, AreCopiedAndComparedByValue) {
    const auto check = [&] {
        const Owner<Entities> copy = copyOf(sharing);
        // Both slots held one block, but in the copy each gets its own.
        EXPECT_EQ(copy->m_blocks[0]->refCount.get(), 1);
        EXPECT_TRUE(same(sharing, *copy));
        EXPECT_EQ(debugObjectDifferences("a", "b", &sharing, copy.get(), classOf<Entities>(), /*warn=*/true,
                                         nullptr, nullptr),
                  ObjectDifferences::None);
        idOf(copy->m_blocks[1]) = ElementId(6);
        EXPECT_FALSE(same(sharing, *copy));
    };
    {
        const DictionaryAnalysisDefs::PreviewModeSetter queuesEveryObject;
        check();
    }
    check();
}

TEST_F(SchemaObjects, AreComparedByValueIfTheirSchemasAreAlike) {
    Entities others;
    others.m_blocks[0] = others.m_blocks[1] = new OtherBlock;
    idOf(others.m_blocks[0]) = ElementId(5);
    // Static, so that the lambda can read it without a capture.
    static bool areAlike;
    Archive::SchemaClasses::s_hooks.areAlike = [](const ESSchema&, const ESSchema&) { return areAlike; };
    for (const bool isExpected : {true, false}) {
        areAlike = isExpected;
        EXPECT_EQ(same(sharing, others), isExpected);
        AString report;
        EXPECT_EQ(debugObjectDifferences("a", "b", &sharing, &others, classOf<Entities>(), /*warn=*/false,
                                         nullptr, &report) == ObjectDifferences::None,
                  isExpected);
    }
}

TEST_F(SchemaObjects, AreUnsharedBeforeTheyAreRemapped) {
    // A third reference: one slot gets its copy at a count of 3, the other at 2, and the old block
    // is left here with its 5. Both copies go from 5 to 7, whereas a block still shared could be
    // changed twice.
    const RefPtr<Block> outside = sharing.m_blocks[0];
    remapIdentifiers(
        &sharing, classOf<Entities>(),
        vmk::closure<vmk::Closure1<Identifier, Identifier>>([](Identifier id) { return id.after(2); }));
    EXPECT_EQ(idOf(sharing.m_blocks[0]), ElementId(7));
    EXPECT_EQ(idOf(sharing.m_blocks[1]), ElementId(7));
    EXPECT_EQ(idOf(outside), ElementId(5));
}

} // namespace
