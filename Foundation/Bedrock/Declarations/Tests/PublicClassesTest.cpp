/*
 * Raises events before and after the managers start and looks at what the observers received. The
 * first test collects the layout records, compares declared with actual sizes and reads the blob
 * permission back from the dictionary tables. The second follows an observer of the base event
 * from its construction to its destruction. Both pair initAll with exitAll, because the managers
 * are shared by the whole process.
 */
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"
#include "Bedrock/Cloud/AddIns/OstinAPILinkBinder.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Managers/Events/SelfRegisteringEventObserver.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Testing/DumpedText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

std::string nameOf(const ARuntimeClass* cls) { return cls ? NarrowString(cls->getName()).nstr() : ""; }

// The observers add their records while raise() runs, so the list is complete when it returns.
Arr<VerifyFieldProperties::OstinClass> collectRecords() {
    VerifyFieldProperties event(/*setProperties=*/false, /*collectRecords=*/true);
    event.raise();
    return event.getRecords();
}

TEST(PublicClasses, DeclareTheirLayoutWhileTheManagersLive) {
    // The observers exist since static initialisation, but events reach none of them before
    // initAll.
    EXPECT_EQ(collectRecords().size(), 0);
    manageManagers().initAll();
    ReportRecorder reports;
    dictionaryAnalysis().initialize();

    const auto records = collectRecords();
    EXPECT_EQ(records.size(), 34);
    std::vector<std::string> withSeveralBlobs;
    for (const auto& record : records) {
        // Read from the table and not from the record, which shows that the declaration has
        // arrived in the dictionary. A class may have no table.
        const ADDTable* const table = record.m_runtimeClass->getDDTable();
        if (table && table->getAllowMultipleBlobs())
            withSeveralBlobs.push_back(nameOf(record.m_runtimeClass));
        if (!record.m_declaresSizeAndAlignment) continue;
        EXPECT_EQ(record.m_size, record.m_declaredSize) << record.m_interfaceFile;
        EXPECT_EQ(record.m_alignment, record.m_declaredAlignment) << record.m_interfaceFile;
    }
    EXPECT_THAT(withSeveralBlobs,
                ElementsAre("AddInId", "DDGraphSerializable", "DocumentVersion", "ESEntity", "ESField",
                            "ESSchema", "FormatOptions", "LongPair", "ProjectIdentity", "UpdaterId"));
    EXPECT_THAT(reports.warnings, testing::IsEmpty());
    manageManagers().exitAll();
}

class EventNames : public SelfRegisteringEventObserver<ConstEvent> {
public:
    explicit EventNames(std::vector<std::string>& names) : m_names(names) {}

private:
    AString getObserverName() const override { return "EventNames"; }
    void onEvent(const ConstEvent& event) override { m_names.push_back(nameOf(event.getRuntimeClass_())); }

    std::vector<std::string>& m_names;
};

TEST(InterfaceEvents, ReachAnObserverOfAllEventsUntilItIsDestroyed) {
    const auto raiseBoth = [] {
        APIStartupCompleted(/*isAPIEnabled=*/false).raise();
        OptionUIUseHardwareAccelChangeEvent().raise();
    };
    std::vector<std::string> names;
    {
        // `names` is declared outside the block, since the observer keeps a reference to it.
        EventNames observer(names);
        raiseBoth(); // too early
        manageManagers().initAll();
        raiseBoth();
    }
    // The observer is gone, so `names` keeps just the two entries of the call before.
    raiseBoth();
    EXPECT_THAT(names, ElementsAre("APIStartupCompleted", "OptionUIUseHardwareAccelChangeEvent"));
    manageManagers().exitAll();
}

} // namespace
