/*
 * Checks the text that dumpRuntimeClass writes for a class and the advice that optimizeDD gives
 * about declared layouts. Beam and Extent are small persistent classes that supply the dictionary
 * entries. In the second test an observer takes the place of the interface files: it answers the
 * event with records set by the test, once while the dictionary analysis starts and again at each
 * call of optimizeDD. The observer must therefore be registered, and its records set, before the
 * analysis is initialized.
 */
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Testing/DumpedText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>
#include <regex>

struct Beam : AObject {
    BEDROCK_PERSISTENT(Beam, AObject)

    Arr<Owner<Beam>> m_parts;
    Arr<AString> m_notes;
    Beam* m_support = nullptr;
    // This array and m_count are neighbours without pointers or strings, so they form the one blob
    // of the dump: 3 * 4 * 8 + 4 = 100 bytes.
    double m_section[3][4] = {};
    int m_count = 0;
};

BEDROCK_DEFINE_PERSISTENT(Beam, .schema = 4, .persistentName = "Girder") {
    DD_ENTRY(m_parts);
    DD_ENTRY(m_notes).nonsaved().noncopied();
    DD_ENTRY(m_support);
    DD_ENTRY(m_section);
    DD_ENTRY(m_count);
    // A detached entry has a name and a type but no member in Beam. The dump lists it after the
    // blob.
    dd.detached<float>("m_inches", [](Beam&, float&, const ClassUpgradeContext&) {});
    // A start at 0 is left out of the dump: 0 to 1 gives "upgrade 1", while 2 to 3 gives "upgrade
    // 2 3".
    dd.upgrader(0, 1, [](Beam&, const ClassUpgradeContext&) {});
    dd.upgrader(2, 3, [](Beam&, const ClassUpgradeContext&) {});
}

struct Extent {
    BEDROCK_PERSISTENT_VALUE(Extent)
    double m_length = 0;
};
BEDROCK_DEFINE_PERSISTENT(Extent) { DD_ENTRY(m_length); }

namespace {

TEST(DumpRuntimeClass, WritesAWholeClass) {
    dictionaryAnalysis().initialize();
    const std::string text = dumpedText([](ADumpContext& dc) {
        dumpRuntimeClass(dc, Beam::s_GetARunTimeClass(), nullptr, /*withSerialization=*/true,
                         /*withLayout=*/true);
    });
    EXPECT_EQ(std::regex_replace(text, std::regex(" +\n"), "\n"), // empty lines are indented too
              R"(class Beam
   super AObject
   serializable
   version 4
   serialized_name Girder
   # isDerivedFromAObject = 1
   # isDerivedFromA3PartyObject = 0
   # classContainsPointers = 1
   # referenceable = 1
   # isByteCountedClass = 0
   # forgettable = 0
   # strictlyForgettable = 0

   var Arr<Owner<Beam>> m_parts
   var Arr<AString> m_notes
      nonsaved
      noncopied
   var Beam* m_support

   # Begin blob (size = 100 bytes)
   var double m_section[3][4]
      # align = 8
   var int m_count
      # align = 4
   # End blob


   detached float m_inches
   upgrade 1
   upgrade 2 3
)");
}

struct Declarations : EventObserver<MutableEventPolicy> {
    AString getObserverName() const override { return "Declarations"; }
    void handleEvent(MutableEvent& event) override {
        // The cast holds because this observer is registered only with the dispatcher of
        // VerifyFieldProperties.
        for (const auto& record : records) static_cast<VerifyFieldProperties&>(event).verify(record);
    }
    std::vector<VerifyFieldProperties::OstinClass> records;
};

TEST(VerifyFieldProperties, DeclarationsReachTheTablesAndWrongOnesAreReported) {
    manageManagers().initAll();
    const ARuntimeClass *const beam = Beam::s_GetARunTimeClass(), *const extent =
                                                                      Extent::s_GetARunTimeClass();
    Declarations declarations;
    VerifyFieldProperties::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(),
                                                                  &declarations);
    // Beam has pointers, so a record that calls it pointer-free leads to the finding expected
    // below.
    declarations.records = {{.m_runtimeClass = beam,
                             .m_pointerFree = true,
                             .m_allowMultipleBlobs = true,
                             .m_interfaceFile = "beam"}};
    // This carries m_allowMultipleBlobs from the record into the table of Beam.
    dictionaryAnalysis().initialize();
    EXPECT_TRUE(beam->getDDTable()->getAllowMultipleBlobs());

    // The library's own classes come first, with one finding: FormatOptions.
    const auto advice = [](int expectedFindings) {
        const std::string text =
            dumpedText([&](ADumpContext& dc) { EXPECT_EQ(optimizeDD(dc), 1 + expectedFindings); });
        // Cuts off the finding about the library's class, which is written before those of this
        // test.
        return text.substr(text.find("Beam"));
    };
    EXPECT_TRUE(advice(1).starts_with(
        "Beam appears pointer-free to RIDL, but is not blobbable.\n   beam\n   class Beam\n"));

    // Beam is not blobbable but declares a layout, and Extent declares alignment 4 where 8 is
    // compiled. The third record would be a finding by itself, but Extent has been dealt with by
    // then, so two remain.
    declarations.records = {{beam, true, false, 8, 8, false, "beam", 8, 8},
                            {extent, true, true, 8, 4, false, "extent", 8, 8},
                            {extent, false, true, 0, 0, false, "repeated", 8, 8}};
    EXPECT_EQ(
        advice(2),
        "Beam is not blobbable.\n   beam\n   Remove the 'size' and 'alignment' declarations.\n"
        "Extent is blobbable.\n   extent\n   Add these declarations:\n   size 8\n   alignment 8\n   \n");
    manageManagers().exitAll();
}

} // namespace
