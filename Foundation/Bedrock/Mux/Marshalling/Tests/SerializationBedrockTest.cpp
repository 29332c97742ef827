/*
 * Stores beams in a cached document and expands them again after something has changed in between:
 * the selected model or co-part, the roster's class maps, the running task, the thread, or the set
 * of loaded modules. Other tests damage a block, embed a pointer in a beam, or fill a block with
 * bytes that were first written to a file. Expected failures are told apart by the cause of the
 * archive exception. The persistent definition of Beam, which the shared fixture needs, is also
 * here.
 */
#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Mux/Marshalling/SerializationUtility.h"
#include "Bedrock/Mux/Marshalling/Tests/CachedDocument.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Testing/ThrownCause.h"

#include <dlfcn.h>
#include <thread>

BEDROCK_DEFINE_PERSISTENT(Beam) {
    DD_ENTRY(m_loads);
    DD_ENTRY(m_support);
    DD_ENTRY(m_details);
    DD_ENTRY(m_number);
}

namespace {

using Serialization = CachedDocumentTest;

// Opens and closes a task scope on the calling thread. Tests put it between two steps that must
// work together in spite of it.
void runATask() { const ThreadTaskScope task(costAccumulator<"fTest">()); }

TEST_F(Serialization, ExpandsFromTheRightModelAndDocumentWhateverWasSelected) {
    const auto three = storeBeam(3, 33), five = storeBeam(5, 55);
    // Storing left model 5 selected, so this expansion has to switch to the locator of model 3 by
    // itself.
    EXPECT_EQ(numberAt(three), 33);
    EXPECT_EQ(numberAt(five), 55);
    runATask();
    EXPECT_EQ(numberAt(five), 55);

    serializer.selectCoPart(makeCachedDocument()->coPart());
    // The first block of model 5 in the second document, as `five` is in the first. A pointer
    // holds only model and offset, so the same pointer must yield 55 once the first document is
    // selected again, and 77 would mean that a locator of the wrong document was used.
    const auto samePlace = storeBeam(5, 77);
    serializer.selectCoPart(document->coPart());
    EXPECT_EQ(numberAt(samePlace), 55);
}

TEST_F(Serialization, KeepsStoredElementsWhenCachingIsEngagedAgain) {
    const auto stored = storeBeam(0, 7);
    // The data space is engaged already and is left as it is, so the stored block keeps its place.
    EXPECT_EQ(engageCaching(document), Err::Success);
    serializer.selectCoPart(document->coPart());
    EXPECT_EQ(numberAt(stored), 7);

    // Caching needs more paths than this one, so the new data space stays disengaged.
    const Arr<AString> tooFew = {"one"};
    EXPECT_EQ(engageCaching(makeDocument(), &tooFew), Err::Failure);
}

TEST_F(Serialization, KeepsASharedDataSpaceUntilItsLastDocumentIsDestroyed) {
    const auto stored = storeBeam(0, 7);
    // Static, because the destructors of the local classes below cannot use the function's
    // automatic variables. Being weak, it does not keep the file alive itself.
    static std::weak_ptr<CompactMemoryModel> file;
    file = serializer.compactDataSpace()->getModel(0);
    struct User : Mux::Instance {
        ~User() override { EXPECT_FALSE(file.expired()); }
    };
    struct Part : Mux::CoPart {
        ~Part() override { EXPECT_FALSE(file.expired()); }
    };
    Mux::Instantiator<Mux::Instance, User> users;
    Mux::Instantiator<Mux::CoPart, Part> parts;
    // Must come before makeDocument(), so that `other` is made of the classes that check the file
    // in their destructors.
    Mux::registerInstantiator(DocumentSubType, users);
    Mux::registerInstantiator(Mux::SubType::InstanceCoPart, parts);
    Mux::Instance* const other = makeDocument();
    // From here both rosters link to one data space.
    CachingAccess()._shareRoster(other->coPart(), document->coPart());
    // The data space must survive this, as the roster of `other` still leads to it.
    Mux::ChannelAccess().eraseInstance(document);
    serializer.selectCoPart(other->coPart());
    EXPECT_EQ(numberAt(stored), 7);
    // The last link goes with this document. Its instance and co-part must be destroyed before the
    // data space, which their destructors check.
    Mux::ChannelAccess().eraseInstance(other);
    EXPECT_TRUE(file.expired());
}

TEST_F(Serialization, StoresAPlainPointerOnlyToAnExternalObject) {
    Beam support, beam;
    beam.m_support = &support;
    // `support` is neither stored nor external yet.
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { storeIn(serializer, 0, beam); }), Archive::BadReference);

    const Arr<const void*> externals = {&support, nullptr, &support};
    serializer.selectExternalPointers(&externals);
    // The null and the repeated pointer were ignored, which leaves one.
    EXPECT_EQ(serializer.externalPointers().size(), 1);
    // The expanded beam points to the original object, not to a copy of it.
    EXPECT_EQ(serializer.expand<Beam>(storeIn(serializer, 0, beam))->m_support, &support);
}

TEST_F(Serialization, ExpandsWithTheClassMapsOfTheSelectedRoster) {
    const auto stored = storeBeam(0, 7);
    Mux::Instance* const other = makeDocument();
    // Shares the data space but not the roster, so the two serializers can read the same blocks
    // with different class maps.
    CachingAccess()._shareRoster(other->coPart(), document->coPart());
    Mux::SerializationBedrock knowsNoClass;
    knowsNoClass.selectCoPart(other->coPart());
    // The maps are empty; the null header stands for the system's.
    knowsNoClass.setRosterClassMapsAndHeader(std::make_shared<ArchiveClassMaps>(), nullptr);

    EXPECT_EQ(numberAt(stored), 7);
    const auto archive = serializer.locator()->expansionArchive();
    EXPECT_EQ(numberAt(stored), 7);
    // With unchanged class maps the locator keeps its archive, so the second expansion did not
    // make a new one.
    EXPECT_EQ(serializer.locator()->expansionArchive(), archive);
    // Expansion uses the empty maps at once, although the other serializer has just read this
    // block.
    EXPECT_NE(thrownCause<Archive::Exception>([&] { knowsNoClass.expand<Beam>(stored); }), NothingThrown);
    // Nothing may be stored with maps that were set from outside, until they are freshened.
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { storeIn(knowsNoClass, 0, Beam()); }),
              Archive::SoftwareProblem);
    knowsNoClass.freshenRosterClassMapsAndHeader();
    EXPECT_EQ(knowsNoClass.expand<Beam>(stored)->m_number, 7);
    EXPECT_EQ(knowsNoClass.expand<Beam>(storeIn(knowsNoClass, 0, Beam()))->m_number, 0);
}

// Only the first block would hold the class's definition, with a tag that others give to another class.
TEST_F(Serialization, StoresElementsOfAModuleThatIsLoadedWhileTheDocumentIsOpen) {
    Mux::Instance* const documents[] = {document, makeCachedDocument()};
    Mux::SerializationBedrock serializers[2];
    for (int i = 0; i < 2; ++i) serializers[i].selectCoPart(documents[i]->coPart());
    // One roster now has maps of its own, while the other still uses the system's. Both kinds must
    // cope with the new module.
    serializers[1].freshenRosterClassMapsAndHeader();
    // Puts the class maps to use before the module is loaded, so that they are outdated
    // afterwards.
    for (Mux::SerializationBedrock& storing : serializers) storeIn(storing, 0, Beam());

    // The analysis made so far does not know the classes of the module.
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    ASSERT_TRUE(dlopen(NAMESAKE_MODULE, RTLD_NOW));
    const ARuntimeClass* const cls = dictionaryAnalysis().getRuntimeClassForPersistentName("SecondRail");
    const Owner<AObject> rail(static_cast<AObject*>(cls->createObject()));
    for (int i = 0; i < 2; ++i) {
        CompactMemoryLocator& locator = *serializers[i].locator();
        serializers[i].storeObjectIntoCompactDataSpace(rail.get(), locator);
        // The second block is the one to check, because it must be readable without the first.
        const auto second = serializers[i].storeObjectIntoCompactDataSpace(rail.get(), locator);
        // A new serializer knows only what the roster can tell it, not what the storing one has
        // gathered.
        Mux::SerializationBedrock expanding;
        expanding.selectCoPart(documents[i]->coPart());
        EXPECT_EQ(expanding.expand<AObject>(second)->getRuntimeClass_(), cls);
    }
}

// They share the class maps: one must not find there what another tries in vain to store.
TEST_F(Serialization, RefusesAnElementThatEmbedsAnUnstorableObjectOnAllThreads) {
    ASSERT_TRUE(dlopen(NAMESAKE_MODULE, RTLD_NOW));
    const ARuntimeClass* const cls = dictionaryAnalysis().getRuntimeClassForPersistentName("Office");
    dbg::setWarnSink([](DbgWarnInfo&) {}); // `reports` is for one thread
    constexpr int Threads = 8, Count = 200;
    std::atomic<int> refused = 0;
    const auto storeOffices = [&] {
        Mux::SerializationBedrock own;
        own.selectCoPart(document->coPart());
        own.selectLocatorByAccumulatorIndex(0);
        const Owner<AObject> office(static_cast<AObject*>(cls->createObject()));
        const auto store = [&] { own.storeObjectIntoCompactDataSpace(office.get(), *own.locator()); };
        // Each attempt must be refused, not just the first: 8 threads * 200 attempts make 1600.
        for (int i = 0; i < Count; ++i)
            if (thrownCause<Archive::Exception>(store) == Archive::InvalidDD) ++refused;
    };
    {
        // The threads are joined at the end of this block, before `refused` is read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < Threads; ++i) threads.emplace_back(storeOffices);
    }
    EXPECT_EQ(refused, Threads * Count);
}

TEST_F(Serialization, RefusesABlockWhoseLengthIsDamaged) {
    for (const int change : {-1000, -3, -2, -1, 1, 2, 3}) {
        const auto stored = storeBeam(0, 7);
        // Puts a neighbour behind the block, so that a length that is too large runs into real
        // data and not just past the end.
        storeBeam(0, 8);
        // A block begins with its length.
        UINT& length = *reinterpret_cast<UINT*>(serializer.locator()->locateBlock(stored.getFileOffset()));
        // With a length of 41, for example, the block is padded to 44 bytes, and 42, 43 and 44
        // would need the same space. Such a change can be noticed only by comparing the length
        // itself with what was read.
        ASSERT_NE(length % 4, 0u) << "the block needs padding";
        // A beam may be shorter than 1000 bytes, and a negative sum would wrap round to a huge
        // unsigned length.
        length = std::max(int(length) + change, 0);
        EXPECT_NE(thrownCause<Archive::Exception>([&] { numberAt(stored); }), NothingThrown) << change;
    }
}

TEST_F(Serialization, FollowsAPointerThatWentThroughAnArchive) {
    Beam beam;
    beam.m_details = SerializableCompactMemoryPointer(storeBeam(6, 66));
    EXPECT_EQ(numberAt(storedAndLoaded(beam)->m_details.toGenericPointer()), 66);

    constexpr UInt64 bothHalvesNegative = 0x1000'0000'1000'0004;
    CompactMemoryGenericPointer far;
    far.setCompactAddress(7, bothHalvesNegative);
    beam.m_details = SerializableCompactMemoryPointer(far);
    const auto loaded = storedAndLoaded(beam)->m_details.toGenericPointer();
    EXPECT_EQ(loaded.getFileOffset(), bothHalvesNegative);
    // The offset came through the archive unchanged, but the file has no block there.
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { numberAt(loaded); }), Archive::CorruptData);
}

TEST_F(Serialization, MarshalsStoredBytesIntoABlockThoughTasksRunInBetween) {
    Beam beam;
    beam.m_number = 9;
    MemFileHandle handle;
    CFile& file = *handle.getFile();
    serializer.storeObjectIntoFile(&file, &beam);
    // Expansion reads from the present position, which is behind the beam after storing.
    file.SeekToBegin();
    EXPECT_TRUE(serializer.expandFromMemFile(Beam::s_GetARunTimeClass(), /*exact=*/true, handle));

    const UINT size = UINT(file.GetLength());
    serializer.selectLocatorByAccumulatorIndex(4);
    serializer.allocateBuffer(size);
    // Only one buffer can be open at a time. The failed call leaves the first one open, so it is
    // freed next.
    EXPECT_THROW(serializer.allocateBuffer(size), DbgCrashException);
    serializer.freeBuffer();
    runATask();
    BYTE* const bytes = serializer.allocateBuffer(size);
    // The open buffer and its locator must outlast a task that runs before the bytes are filled
    // in.
    runATask();
    file.SeekToBegin();
    file.Read(bytes, size);
    auto stored = serializer.finishBuffer();
    EXPECT_EQ(stored.accumulatorIndex(), 4);
    EXPECT_EQ(numberAt(stored), 9);
    // The usage is a multiple of 4, so this equality also requires that `size` is one.
    EXPECT_EQ(serializer.tempFilespaceUsage(stored.getFileOffset()), size + 8);
    serializer.freeCompactGenericPointer(&stored);
    EXPECT_TRUE(stored.isNull());
    EXPECT_THAT(reports.warnings, testing::IsEmpty());
}

TEST_F(Serialization, CopiesAWholeFileThatAStdSerializerWroteIntoABlock) {
    Beam beam;
    beam.m_number = 9;
    const MemFileHandle handle;
    MyArchive stream(handle.getFile(), MyArchive::store);
    StdSerializer writer(stream, nullptr, nullptr);
    writer.storePrimitive(&beam);
    stream.Close();

    Mux::SerializationUtility utility;
    utility.selectStdSerializer(writer);
    // The bytes must be read with the maps they were written with, and expansion uses these at
    // once.
    serializer.setRosterClassMapsAndHeader(utility.classMaps(), utility.header());
    EXPECT_EQ(serializer.roster()->classMaps(), writer.getClassMaps());
    serializer.selectLocatorByAccumulatorIndex(2);
    EXPECT_EQ(numberAt(serializer.copyBlock(*serializer.locator(), handle.getFile()).pointer), 9);
}

TEST_F(Serialization, BalancesOnlyInTheDebugMode) {
    storeBeam(0, 7);
    EXPECT_EQ(serializer.getBalancer().order.front(), 0);
    DebugModes::DebugModeManager::getInstance().setMode(u"UseBalancerWhenCacheMarshalling", true);
    // Model 0 is the only one that holds data, so balancing puts it last.
    EXPECT_EQ(serializer.getBalancer().order.back(), 0);
    // Without a data space there is nothing to balance, and the plain order remains even in the
    // debug mode.
    EXPECT_EQ(Mux::SerializationBedrock().getBalancer().order.front(), 0);
}

TEST_F(Serialization, ACopyOnAnotherThreadUsesTheLocatorsOfThatThread) {
    const auto stored = storeBeam(0, 7);
    const CompactMemoryLocator* const ofThisThread = serializer.locator();
    // The temporary thread is joined at the end of this statement, so the captured references stay
    // valid.
    std::jthread([&] {
        Mux::SerializationBedrock copy = serializer;
        EXPECT_EQ(copy.expand<Beam>(stored)->m_number, 7);
        EXPECT_NE(copy.locator(), ofThisThread);
    });
}

TEST_F(Serialization, LetsEightThreadsStoreAndExpandInMixedOrder) {
    constexpr int Threads = 8, Count = 2000;
    // Sized in advance: each thread writes only its own elements, first, first + 8 and so on,
    // which needs no lock.
    std::vector<CompactMemoryGenericPointer> stored(Count);
    // Returns only after all threads are joined, so the second round finds every pointer in place.
    const auto onAllThreads = [&](const std::function<void(Mux::SerializationBedrock&, int)>& work) {
        std::vector<std::jthread> threads;
        for (int first = 0; first < Threads; ++first)
            threads.emplace_back([&, first] {
                Mux::SerializationBedrock own;
                own.selectCoPart(document->coPart());
                for (int i = first; i < Count; i += Threads) work(own, i);
            });
    };
    onAllThreads([&](Mux::SerializationBedrock& own, int i) {
        Beam beam;
        beam.m_number = i;
        beam.m_loads.resize(i);
        stored[i] = storeIn(own, BYTE(i % 7), beam);
    });
    onAllThreads([&](Mux::SerializationBedrock& own, int i) {
        // 7919 and 2000 have no common factor, so each number comes up exactly once, but mostly on
        // another thread than the one that stored it. For i = 1 it is 1919, which thread 7 stored
        // and thread 1 now expands.
        const int number = i * 7919 % Count;
        const Owner<Beam> beam = own.expand<Beam>(stored[number]);
        EXPECT_TRUE(beam->m_number == number && beam->m_loads.size() == number);
    });
}

} // namespace
