/*
 * Checks what the dictionary analysis leaves in the tables and flags of classes: how fields are
 * joined into blobs, which flags follow from bases and members, and which class upgrades are kept.
 * The classes at the top are laid out for this; most tests call initialize and then read the
 * tables or flags. Others check whether an analysis has happened at all, and these need a process
 * in which no full analysis has run before.
 */
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"

#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

// One double and two ints take 8 + 4 + 4 = 16 bytes without padding, so the whole object is one
// blob.
struct Packed {
    BEDROCK_PERSISTENT_VALUE(Packed)
    double m_a = 0;
    int m_b = 0, m_c = 0;
};
BEDROCK_DEFINE_PERSISTENT(Packed) {
    DD_ENTRY(m_a);
    DD_ENTRY(m_b);
    DD_ENTRY(m_c);
}

// The doubles in m_large need an offset of 8, so 4 bytes of padding follow m_small and end its
// blob.
struct Padded {
    BEDROCK_PERSISTENT_VALUE(Padded)
    int m_small = 0;
    Packed m_large[2];
    AString m_text;
};
BEDROCK_DEFINE_PERSISTENT(Padded) {
    DD_ENTRY(m_small);
    DD_ENTRY(m_large);
    DD_ENTRY(m_text);
    // FindsNothingWrongWithTheLibrarysClasses expects no warning, although this class has two
    // blobs and its fields could be ordered better.
    dd.allowMultipleBlobs();
}

struct Huge {
    BEDROCK_PERSISTENT_VALUE(Huge)
    double m_values[9000] = {};
};
BEDROCK_DEFINE_PERSISTENT(Huge) { DD_ENTRY(m_values); }

struct Target : AObject {
    BEDROCK_PERSISTENT(Target, AObject)
};
BEDROCK_DEFINE_PERSISTENT(Target) {}

struct DerivedTarget : Target {
    BEDROCK_PERSISTENT(DerivedTarget, Target)
};
BEDROCK_DEFINE_PERSISTENT(DerivedTarget) {}

struct PointerGrid {
    BEDROCK_PERSISTENT_VALUE(PointerGrid)
    Target* m_targets[2][2] = {};
};
BEDROCK_DEFINE_PERSISTENT(PointerGrid) { DD_ENTRY(m_targets); }

// The pointers lie in a fixed array inside the elements of an Arr, so HoldsPointers depends on a
// look at the innermost elements.
struct GridHolder {
    BEDROCK_PERSISTENT_VALUE(GridHolder)
    vmk::Map<int, int> m_counts;
    Arr<PointerGrid> m_grids;
};
BEDROCK_DEFINE_PERSISTENT(GridHolder) {
    DD_ENTRY(m_counts);
    DD_ENTRY(m_grids);
}

// The nonsaved owner neither joins a blob nor sets HoldsPointers, yet the class is not expected to
// be PointerFree either.
struct Cache {
    BEDROCK_PERSISTENT_VALUE(Cache)
    Owner<Packed> m_cached;
    double m_value = 0;
};
BEDROCK_DEFINE_PERSISTENT(Cache) {
    DD_ENTRY(m_cached).nonsaved();
    DD_ENTRY(m_value);
}

const DeclareByteCountedClass byteCounted(Target::s_GetARunTimeClass());

// Writes each blob as first entry, last entry and size. Packed gives "whole 0-2:16", as its
// entries 0 to 2 fill 16 bytes; a table without blobs gives just the first word.
template <class T> std::string blobsOf() {
    const ADDTable& table = *T::s_GetARunTimeClass()->getDDTable();
    std::string text = table.isBlobbable() ? "whole" : "parts";
    for (int i = 0; i < table.getNumBlobs(); ++i) {
        const ADDTable::NewBlob& blob = table.getBlob(i);
        text += " " + std::to_string(blob.firstEntry) + "-" + std::to_string(blob.lastEntry) + ":" +
                std::to_string(blob.size);
    }
    return text;
}

template <class T> bool has(ClassFlag flag) { return T::s_GetARunTimeClass()->hasFlag(flag); }

TEST(DictionaryAnalysis, FindsNothingWrongWithTheLibrarysClasses) {
    const ReportRecorder reports;
    dictionaryAnalysis().systemClassMaps();
    EXPECT_EQ(reports.warnings, std::vector<AString>());
}

TEST(DictionaryAnalysis, BlobsEndAtPaddingAndAtAllThatIsNotPlain) {
    dictionaryAnalysis().initialize();
    EXPECT_EQ(blobsOf<Packed>(), "whole 0-2:16");
    EXPECT_EQ(blobsOf<Padded>(), "parts 0-0:4 1-1:32");
    EXPECT_EQ(blobsOf<Cache>(), "parts 1-1:8");
    EXPECT_EQ(blobsOf<PointerGrid>(), "parts");
    EXPECT_EQ(blobsOf<Huge>(), "parts");
}

TEST(DictionaryAnalysis, ProposesAnOrderOfFieldsThatMakesOneBlob) {
    dictionaryAnalysis().initialize();
    Arr<DictionaryAnalysis::FieldOrderKey> keys;
    EXPECT_FALSE(DictionaryAnalysis::preSortFields(*Packed::s_GetARunTimeClass()->getDDTable(),
                                                   /*byName=*/false, &keys));
    // With the text in front, the 32 bytes of m_large and the 4 of m_small follow each other
    // without padding. Nothing from the call before may remain in keys.
    EXPECT_TRUE(DictionaryAnalysis::preSortFields(*Padded::s_GetARunTimeClass()->getDDTable(),
                                                  /*byName=*/false, &keys));
    AString order;
    for (const auto& key : keys) order += DictionaryAnalysis::renderBucket(key.bucket) + " " + key.name + ";";
    EXPECT_EQ(order, u"  --   m_text;Blob/8 m_large;Blob/4 m_small;");
}

TEST(DictionaryAnalysis, FlagsFollowBasesAndTheInnermostElements) {
    using enum ClassFlag;
    dictionaryAnalysis().initialize();
    EXPECT_TRUE(has<DerivedTarget>(Referenceable) && has<DerivedTarget>(KindOfAObject) &&
                has<DerivedTarget>(ByteCounted));
    EXPECT_FALSE(has<Packed>(Referenceable) || has<Packed>(KindOfAObject) || has<Packed>(ByteCounted));
    EXPECT_TRUE(has<GridHolder>(HoldsPointers));
    EXPECT_FALSE(has<GridHolder>(PointerFree) || has<GridHolder>(Forgettable));
    EXPECT_FALSE(has<Cache>(HoldsPointers) || has<Cache>(PointerFree));
    EXPECT_TRUE(has<Padded>(PointerFree) && has<Padded>(Forgettable));
}

// The lookups must not start the analysis, which the last line checks, so the test also fails if
// one has run before it.
TEST(DictionaryAnalysis, FindsClassesByFormerNamesWithoutRunning) {
    DictionaryAnalysis& analysis = dictionaryAnalysis();
    EXPECT_EQ(analysis.getRuntimeClassForPersistentName("std::pair< int, ViewDetailLevel >"),
              (PairSerialization::getPairClass<int, int>()));
    EXPECT_STREQ(analysis.getRuntimeClassForPersistentName("RoomBoundingItem")->GetDebugName(),
                 "HostOrLinkElementId");
    EXPECT_EQ(analysis.getRuntimeClassForPersistentName("Unknown"), nullptr);
    EXPECT_FALSE(analysis.isInitialized());
}

TEST(DictionaryAnalysis, ANewTableIsFatalAfterTheFullAnalysisButNotAfterAPreview) {
    const ReportRecorder reports;
    DictionaryAnalysis& analysis = dictionaryAnalysis();
    {
        // Preview mode has to last while one setter is still in it, so the exit of the second
        // setter on the next line must not end it.
        const DictionaryAnalysisDefs::PreviewModeSetter otherThreads;
        DictionaryAnalysisDefs::PreviewModeSetter().exit();
        analysis.initialize();
        EXPECT_TRUE(analysis.isInitialized() && has<Target>(ClassFlag::Referenceable));
        EXPECT_FALSE(has<GridHolder>(ClassFlag::HoldsPointers));
    }
    EXPECT_FALSE(analysis.isInitialized());
    // Needs a class with a table of its own, which is allowed here because only a preview has run.
    EXPECT_NE((PairSerialization::getPairClass<Packed, Cache>()), nullptr);
    EXPECT_TRUE(reports.crashes.empty());

    analysis.initialize();
    EXPECT_TRUE(has<GridHolder>(ClassFlag::HoldsPointers));
    EXPECT_THROW(ADDTable(8, nullptr, 0, 0), DbgCrashException);
}

const char* const guid = "11111111-2222-3333-4444-555555555555";
void noUpgrade(Packed&, const ClassUpgradeContext&) {}

TEST(DictionaryAnalysis, ABadUpgradeGuidEndsEveryAttemptUntilItIsGone) {
    const ReportRecorder reports;
    // Stays registered throughout, so the first bad block, which declares the same GUID obsolete,
    // clashes with it.
    const DDInit good([](DD& dd) { dd.addUpgrade<Packed>(guid, noUpgrade); });
    for (const DDInit::Block& block : std::vector<DDInit::Block>{
             [](DD& dd) { dd.addObsoleteUpgrade(guid); },
             [](DD& dd) { dd.addUpgrade<Packed>("not a GUID", noUpgrade); },
         }) {
        const DDInit bad(block);
        EXPECT_THROW(dictionaryAnalysis().initialize(), InternalException);
        // A failed attempt must not count as done, so the second one has to throw as well.
        EXPECT_THROW(dictionaryAnalysis().initialize(), InternalException);
    }
    // The bad blocks are gone with their scope. A count of one shows that the failed attempts left
    // no upgrades behind.
    dictionaryAnalysis().initialize();
    EXPECT_EQ(Packed::s_GetARunTimeClass()->getDDTable()->getClassUpgrades().size(), 1u);
}

TEST(DictionaryAnalysis, UpgradesOfOneClassInTwoBlocksAreKeptWithAWarning) {
    const ReportRecorder reports;
    const DDInit first([](DD& dd) { dd.addUpgrade<Packed>(guid, noUpgrade); });
    const DDInit second(
        [](DD& dd) { dd.addUpgrade<Packed>("21111111-2222-3333-4444-555555555555", noUpgrade); });
    dictionaryAnalysis().initialize();
    EXPECT_EQ(Packed::s_GetARunTimeClass()->getDDTable()->getClassUpgrades().size(), 2u);
    ASSERT_FALSE(reports.warnings.empty());
    EXPECT_EQ(reports.warnings[0].find(u"The class Packed has upgrades in two or more DDInit blocks."), 0);
}

} // namespace
