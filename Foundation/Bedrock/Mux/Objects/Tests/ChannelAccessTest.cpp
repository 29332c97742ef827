#include "Bedrock/Mux/Objects/ChannelAccess.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/Tests/Home.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

namespace {

using namespace Mux;
using testing::ElementsAre;
using testing::IsEmpty;

struct ChannelAccessTest : testing::Test, Home<> {
    static std::vector<const Instance*> listedIn(UINT slot) {
        std::vector<const Instance*> listed;
        ThreadSafeChannelAccess().visitInstancesInOneTemplateSlot(slot, [&](const Instance& instance) {
            listed.push_back(&instance);
            return ContinueVisiting;
        });
        return listed;
    }

    ReportRecorder reports;
};

TEST_F(ChannelAccessTest, CreatesFindsMovesAndErasesInstances) {
    Instance* const first = makeDocument(1);
    Instance* const second = makeDocument(1);
    const Int64 unique = ChannelAccess::obtainUnique(first);
    EXPECT_EQ(ChannelAccess().lookupInstance(unique), first);
    EXPECT_THAT(listedIn(1), ElementsAre(first, second));
    {
        ChannelAccess access;
        const CoPart* const coPart = first->getChildCoPart(access);
        EXPECT_EQ(coPart->getParentInstance(access), first);
        EXPECT_EQ(access.getRootInstanceFrom(coPart), first);
        EXPECT_NE(first->coPart().getRoster(access), second->coPart().getRoster(access));
        EXPECT_EQ(access.visitInstancesInOneTemplateSlot(1, [](const Instance&) { return StopVisiting; }),
                  StopVisiting);
        access.changeTemplateSlot(first, 2);
    }
    EXPECT_THAT(listedIn(1), ElementsAre(second));
    EXPECT_THAT(listedIn(2), ElementsAre(first));

    ChannelAccess().eraseInstance(first);
    EXPECT_EQ(ChannelAccess().lookupInstance(unique), nullptr);
    EXPECT_THAT(listedIn(2), IsEmpty());
    EXPECT_EQ(g_liveObjects, ObjectsOfADocument);
    EXPECT_THAT(reports.crashes, IsEmpty());
}

TEST_F(ChannelAccessTest, SweepsOnceWhenTheOutermostAccessEndsAfterAChange) {
    Instance* const document = makeDocument();
    DebugModes::DebugModeManager::getInstance().setMode(u"VerboseJournal", true);
    const CommentRecorder journal;
    ChannelAccess().lookupInstance(1);
    {
        const ChannelAccess outer;
        ChannelAccess().eraseInstance(document);
        EXPECT_EQ(g_liveObjects, ObjectsOfADocument);
    }
    EXPECT_EQ(g_liveObjects, 0);
    EXPECT_THAT(journal.comments, ElementsAre("/sweepDumpCounts/Channel=1/DataPlex=1/StoragePlex=1"));
}

TEST_F(ChannelAccessTest, WarnsOfWrongNestingOnlyInTheDebugMode) {
    EXPECT_EQ(ChannelAccess::enforceNesting(Nested), Err::Failure);
    const ChannelAccess outer(NotNested);
    EXPECT_THAT(reports.warnings, IsEmpty());
    DebugModes::DebugModeManager::getInstance().setMode(u"DbgWarnReentrantChannelAccess", true);
    const ChannelAccess right(Nested), wrong(NotNested);
    EXPECT_THAT(reports.warnings, ElementsAre("Must execute not in reconciliation scope"));
}

TEST_F(ChannelAccessTest, KeepsASharedCompositionUntilItsLastUserIsErased) {
    for (const bool rootGoesFirst : {true, false}) {
        Instance* const root = makeDocument();
        Instance* const user = makeDocument();
        ChannelAccess().disengageInstance(user); // so that it gets a co-part on the data plex
        ChannelAccess().extendComposition(user->coPart(), root->coPart());
        EXPECT_EQ(g_liveObjects, 2 * ObjectsOfADocument + 1);

        ChannelAccess().eraseInstance(rootGoesFirst ? root : user);
        Instance* const survivor = rootGoesFirst ? user : root;
        {
            ChannelAccess access;
            EXPECT_NE(survivor->coPart().getRoster(access), nullptr);
            EXPECT_EQ(access.getRootInstanceFrom(survivor->coPart().getResourceComposition(access)),
                      rootGoesFirst ? nullptr : root);
            access.eraseInstance(survivor);
        }
        EXPECT_EQ(g_liveObjects, 0);
    }
    EXPECT_THAT(reports.crashes, IsEmpty());
}

TEST_F(ChannelAccessTest, ErasesTheCompositionThatAnIncludedCoPartLeaves) {
    Instance* const root = makeDocument();
    Instance* const user = makeDocument();
    ChannelAccess().extendComposition(user->coPart(), root->coPart());
    ChannelAccess access;
    EXPECT_EQ(user->coPart().getRoster(access), root->coPart().getRoster(access));
    EXPECT_EQ(g_liveObjects, 2 * ObjectsOfADocument - 1);
}

TEST_F(ChannelAccessTest, RelinquishesAMovedCoPartOnceAndNotAfterItsChannel) {
    const Instance* const root = makeDocument();
    RuntimeCoPart late(SubType::InstanceCoPart);
    {
        RuntimeCoPart source(SubType::InstanceCoPart);
        ChannelAccess().extendComposition(source, root->coPart());
        const RuntimeCoPart target(std::move(source));
        EXPECT_TRUE(target.isIncluded());
        EXPECT_EQ(g_liveObjects, ObjectsOfADocument + 1);
    }
    EXPECT_EQ(g_liveObjects, ObjectsOfADocument);

    ChannelAccess().extendComposition(late, root->coPart());
    ChannelAccess::makeAHomeInCurrentThread();
    EXPECT_EQ(g_liveObjects, 0);
    EXPECT_FALSE(late.isIncluded());
}

TEST_F(ChannelAccessTest, FinishesTheWorkOfAFailedSweepInTheNext) {
    Instance* const kept = makeDocument();
    Instance* const erased = makeDocument();
    Instance* created = nullptr;
    MuxOwner* twiceOwned = nullptr;
    const auto giveACoPartTwoParents = [&] {
        ChannelAccess access;
        access.eraseInstance(erased);
        access.createInstance(DocumentSubType, 0, &created);
        CoPart& coPart = access.makeObject<CoPart>(SubType::InstanceCoPart);
        twiceOwned = coPart.selfOwner();
        access.populateLink(*twiceOwned, MuxLinkSeed::CoPartInInstance, *kept->selfOwner());
        access.populateLink(*twiceOwned, MuxLinkSeed::CoPartInDataPlex, *access.homeDataPlexMuxOwner());
    };
    EXPECT_THROW(giveACoPartTwoParents(), DbgCrashException);
    EXPECT_FALSE(inReconciliationScope());
    EXPECT_THAT(listedIn(0), ElementsAre(kept, erased));

    ChannelAccess().abandonObject(twiceOwned->object());
    EXPECT_THAT(listedIn(0), ElementsAre(kept, created));
    EXPECT_EQ(g_liveObjects, 2 * ObjectsOfADocument);
}

TEST_F(ChannelAccessTest, LeavesNothingOfAnInstanceThatCannotBeMade) {
    Instance* document = nullptr;
    EXPECT_THROW(ChannelAccess().createInstance(DocumentSubType, /*templateSlot=*/3, &document),
                 DbgCrashException);
    rosters.abandonReferences();
    EXPECT_THROW(ChannelAccess().createInstance(DocumentSubType, 0, &document), DbgCrashException);
    EXPECT_EQ(document, nullptr);
    EXPECT_EQ(g_liveObjects, 0);
}

TEST_F(ChannelAccessTest, ErasesNewObjectsOfAChannelThatIsAbandonedInTheSameScope) {
    {
        ChannelAccess access;
        Instance* document = nullptr;
        access.createInstance(DocumentSubType, 0, &document);
        ChannelAccess::abandonChannel(access.homeChannel());
    }
    EXPECT_EQ(g_liveObjects, 0);
}

TEST_F(ChannelAccessTest, SweepsWhatADisposedObjectLeaves) {
    MuxTypeSeeder<Instance>::instance().dispose(*makeDocument()->selfOwner());
    EXPECT_EQ(g_liveObjects, 0);
    EXPECT_THAT(listedIn(0), IsEmpty());
}

TEST_F(ChannelAccessTest, RefusesASecondHomeInsideAnAccess) {
    const ChannelAccess access;
    EXPECT_EQ(ChannelAccess::makeAHomeInCurrentThread(), Err::Failure);
    EXPECT_EQ(ThreadSafeChannelAccess().homeChannel(), access.homeChannel());
}

} // namespace
