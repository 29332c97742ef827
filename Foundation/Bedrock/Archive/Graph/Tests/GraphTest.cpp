/*
 * Stores object graphs and loads them back, and checks that the copy has the same values, the same
 * sharing and the same pointers. Most tests go through a byte string: a writer fills it, a reader
 * gets it whole, cut or extended, and expectModel or a few direct checks judge the outcome. The
 * others look for the opposite, that a graph which could not be loaded again is refused when it is
 * stored. Small classes between the tests each set up one difficult shape, such as an owned value
 * whose first member shares its address. Limits on memory and depth are tested with exact numbers,
 * so a change in the size of a loaded type may need new ones.
 */
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Testing/PeakMemory.h"

#include <cstring>
#include <thread>

namespace {

using Graph = ArchiveTest;

// Four parts carry the ids 1 to 4: three in m_parts, and the sample of the style that the beams at
// 1 and 2 share. This must match what makeModel builds.
void expectModel(const Model& model) {
    // An assertion leaves this function, so the indices 0 to 2 below are valid when they are
    // reached.
    ASSERT_EQ(model.m_parts.size(), 3);
    const Style& style = *beamAt(model, 1).m_style;
    Part* const parts[] = {model.m_parts[0].get(), model.m_parts[1].get(), model.m_parts[2].get(),
                           style.m_sample.get()};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(parts[i]->m_id, i + 1);
        // The peers form a ring, with the last part (3 + 1) % 4 = 0 pointing back to the first.
        // Some of these pointers therefore lead to objects that come later in the file.
        EXPECT_EQ(parts[i]->m_peer, parts[(i + 1) % 4]);
        EXPECT_EQ(model.m_selection.count(parts[i]), 1u);
    }
    // Both beams must hold the very same style, not two equal copies, and the count of 2 confirms
    // one reference from each.
    EXPECT_EQ(beamAt(model, 2).m_style.get(), &style);
    EXPECT_EQ(style.getRefCt().get(), 2);
    EXPECT_EQ(beamAt(model, 2).m_note->m_text, u"beam 3");
    EXPECT_EQ(beamAt(model, 2).m_ends[1].m_y, 3);

    EXPECT_EQ(model.m_title, u"Brücke");
    // The rows cover a null pointer between two others and an empty row, neither of which may
    // vanish.
    EXPECT_TRUE(model.m_groups == Arr<Arr<Part*>>({{parts[3], nullptr, parts[0]}, {}, {parts[1]}}));
    EXPECT_EQ(model.m_notes.find(7)->second->m_text, u"seven");
    // The key 9 is present with a null note; find would return the end if the entry had been
    // dropped.
    EXPECT_FALSE(model.m_notes.find(9)->second);
    EXPECT_EQ(model.m_lengths.find("b")->second, 2);
    EXPECT_TRUE(model.m_names == Arr<AString>({"one", "", "three"}));
    EXPECT_EQ(model.m_outline[1].m_x, 3);
    EXPECT_TRUE(model.m_switches[0].m_isOn);
    EXPECT_EQ(model.m_switches[1].m_key, 'l');
    EXPECT_EQ(model.m_gaps.size(), 3);
    EXPECT_EQ(model.m_tree.m_branches[1].m_branches[0].m_leaves, 2);
    EXPECT_EQ(model.m_kind, Beam::s_GetARunTimeClass());
    EXPECT_EQ(model.m_cache, u"");
    EXPECT_EQ(model.m_guid.Data1, 0x12345678u);
    EXPECT_EQ(model.m_grid[1][2], 6.5f);
    EXPECT_TRUE(model.m_isOpen);
}

TEST_F(Graph, ComesBackWholeInEveryFrame) {
    using enum Archive::Integrity;
    for (const Archive::Integrity integrity : {Plain, ByteCounted, Checksummed}) {
        TestReader reader(stored(*makeModel(), {.m_integrity = integrity}));
        bool isUpgraded = false;
        expectModel(*reader.load<Model>({.m_integrity = integrity, .m_upgradedOut = &isUpgraded}));
        // A file that this program has just written must not count as old, damaged or upgraded in
        // any frame.
        EXPECT_FALSE(reader.maps->oldLoadFormat() || reader.isCorrupted || isUpgraded);
    }
    // The warnings of all three rounds are still there, so one check after the loop is enough.
    EXPECT_FALSE(mentions(reports.warnings, "checksum"));
}

TEST_F(Graph, ComesBackTheSameWithoutBlocks) {
    TestFile file(stored(*makeModel()));
    MyArchive stream(&file, MyArchive::load);
    // The archive decides about blocks from the header's version when it is constructed. The
    // header says one version before blocks at that moment and is set to the current one before
    // the load, since the bytes are in today's format.
    const auto header = TestReader::headerOf(Archive::Version::Blobs - 1);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, header); // decides against blocks
    header->m_Version = Archive::Version::Current;
    expectModel(*static_cast<Model*>(archive.LoadModel({}).get()));
}

// Class descriptions go to the format stream and objects to the contents, so the reader needs both
// streams.
TEST_F(Graph, ComesBackWithItsClassesInAStreamOfTheirOwn) {
    TestWriter format;
    TestWriter contents;
    AArchive writer(contents.maps, &contents.stream, &format.stream, nullptr);
    writer.StoreModel(makeModel().get(), {});
    // The first model is stored with its root class named. The second may leave it out, because
    // the maps know all classes by now.
    contents.maps->storeAllClasses(writer);
    writer.StoreModel(makeModel().get(), {.m_rootClassImplied = true});

    TestReader formatReader(format.close());
    TestReader reader(contents.close());
    // The format stream has to be set before the classes are loaded, and the classes have to be
    // loaded before the first model.
    reader.archive.setFormatArchive(&formatReader.stream);
    reader.maps->loadAllClasses(reader.archive, /*reportAdded=*/true);
    EXPECT_FALSE(reader.maps->oldLoadFormat());
    expectModel(*reader.load<Model>());
    // The file does not name the class of this root, so the caller passes it as the third
    // argument.
    expectModel(
        *static_cast<Model*>(reader.archive.LoadModel({}, nullptr, Model::s_GetARunTimeClass()).get()));
}

TEST_F(Graph, AnImpliedRootClassMustBeInTheMaps) {
    // Without a description in the file nobody could read the root, so the store refuses to leave
    // its class out. The load below refuses likewise when its maps lack the class.
    EXPECT_EQ(thrownCause<Archive::Exception>([] { stored(Note(), {.m_rootClassImplied = true}); }),
              Archive::InvalidDD);
    EXPECT_EQ(thrownCause<Archive::Exception>(
                  [] { TestReader("").archive.LoadModel({}, nullptr, Note::s_GetARunTimeClass()); }),
              Archive::BadClass);
}

TEST_F(Graph, MapsThatHaveLoadedCanStoreAnotherFile) {
    TestReader reader(stored(Note()));
    reader.load<Note>();
    TestWriter writer;
    // These maps already hold Note from the file they loaded, and must still describe the classes
    // of the new file in full.
    writer.archive.setClassMaps(reader.maps);
    writer.store(*makeModel());
    expectModel(*TestReader(writer.close()).load<Model>());
}

TEST_F(Graph, ExcludedObjectsAreReplacedByExternalsOfTheSamePosition) {
    Part first;
    Part second;
    const RefPtr<Style> style = new Style;
    Beam beam;
    beam.m_peer = &second;
    beam.m_style = style;
    // Only the position counts. The list may contain null and the same object twice; the peer is
    // at 3 and the style at 4.
    const Arr<const void*> excluded = {&first, nullptr, &first, &second, style.get()};
    const std::string bytes = stored(beam, {.m_excludedObjects = &excluded});

    Part other;
    // The same positions get the replacements: 3 becomes another part, 4 the same style again. The
    // first three may be null, because the beam does not refer to them.
    const Arr<const void*> externals = {nullptr, nullptr, nullptr, &other, style.get()};
    const Owner<Beam> loaded = TestReader(bytes).load<Beam>({.m_externals = &externals});
    EXPECT_EQ(loaded->m_peer, &other);
    EXPECT_EQ(loaded->m_style, style);
    // The three references are the local pointer, the beam and the loaded beam.
    EXPECT_EQ(style->getRefCt().get(), 3);
    EXPECT_EQ(reports.warnings, std::vector<AString>());
}

struct Terrain : AObject {
    BEDROCK_PERSISTENT(Terrain, AObject)
    Arr<double> m_heights;    // read in blocks
    Arr<Switches> m_switches; // read one by one
};
BEDROCK_DEFINE_PERSISTENT(Terrain) {
    DD_ENTRY(m_heights);
    DD_ENTRY(m_switches);
}

// The file is put together by hand, because storing a terrain of this size would raise the peak of
// memory before the load is measured.
TEST_F(Graph, LargeArraysTakeTheirMemoryOnlyOnceWhileTheyLoad) {
    using namespace spelled;
    constexpr int count = 10'000'000;
    std::string bytes = stored(Terrain());
    // An empty terrain ends with its two counts of four bytes each. They are cut off here, and
    // full arrays with new counts take their place.
    bytes.resize(bytes.size() - 2 * sizeof count); // without the counts
    // Without this the string would grow by copying itself, and the higher peak would hide what
    // the load takes.
    bytes.reserve(bytes.size() + count * (sizeof(double) + sizeof(Switches)) + 2 * sizeof count);
    bytes += u32(count);
    for (int i = 0; i < count; ++i) bytes += f64(i);
    bytes += u32(count);
    // The id keeps the low 16 bits of i, so 40,000 comes back as the short -25,536. The check
    // below converts i in the same way.
    for (int i = 0; i < count; ++i) bytes += u16(std::uint16_t(i)) + u8(i % 2) + u8(7);

    // The string is moved, so that no second copy of the file exists.
    TestReader reader(std::move(bytes));
    [[maybe_unused]] const Int64 memoryBefore = peakMemoryKB();
    const Owner<Terrain> terrain = reader.load<Terrain>();
#ifndef __SANITIZE_ADDRESS__ // it copies a block that grows
    // The elements take 10,000,000 * (8 + 4) bytes, about 117,200 KB. The limit leaves some 12,800
    // KB for the rest, too little for a second copy of either array.
    EXPECT_LT(peakMemoryKB() - memoryBefore, 130'000);
#endif
    // Both sizes are asserted first, since the loop indexes both arrays up to count.
    ASSERT_TRUE(terrain->m_heights.size() == count && terrain->m_switches.size() == count);
    for (int i = 0; i < count; ++i) {
        ASSERT_EQ(terrain->m_heights[i], i);
        ASSERT_EQ(terrain->m_switches[i].m_id, short(i));
    }
}

// A bool occurs here in each of four places: in the elements of an array, as an element itself, in
// a fixed array and as a plain member.
struct Panel : AObject {
    BEDROCK_PERSISTENT(Panel, AObject)
    Arr<Switches> m_rows;
    Arr<bool> m_lamps;
    Switches m_main[2];
    bool m_isLocked = false;
};
BEDROCK_DEFINE_PERSISTENT(Panel) {
    DD_ENTRY(m_rows);
    DD_ENTRY(m_lamps);
    DD_ENTRY(m_main);
    DD_ENTRY(m_isLocked);
}

TEST_F(Graph, ABoolThatNobodyHasSetIsStoredAsTrue) {
    Panel panel;
    panel.m_rows.resize(2);
    panel.m_lamps.resize(2);
    // The same four places are picked from the original and from the loaded panel, so the two
    // loops cannot drift apart.
    const auto bools = [](Panel& of) {
        return std::vector{&of.m_rows[1].m_isOn, &of.m_lamps[1], &of.m_main[1].m_isOn, &of.m_isLocked};
    };
    // The byte is written with memset because no assignment to a bool can leave 0xCD in it.
    // Reading such a bool has no defined result in C++, so the store has to make a proper 1 of it.
    for (bool* const value : bools(panel)) std::memset(value, 0xCD, 1);
    const Owner<Panel> loaded = storedAndLoaded(panel);
    for (const bool* const value : bools(*loaded)) EXPECT_TRUE(*value);
    // This element was not touched, which shows that the store does not simply write true
    // everywhere.
    EXPECT_FALSE(loaded->m_main[0].m_isOn);
}

// m_place is the first member, so it has the same address as the marker that contains it.
struct Marker {
    BEDROCK_PERSISTENT_VALUE(Marker)
    Point m_place;
};
BEDROCK_DEFINE_PERSISTENT(Marker) { DD_ENTRY(m_place); }

struct Sketch : AObject {
    BEDROCK_PERSISTENT(Sketch, AObject)
    Owner<Marker> m_marker = makeOwner<Marker>();
    // Members are initialised in the order of their declaration, so m_marker must stay above this
    // line.
    Marker* m_selected = m_marker.get();
    Point* m_origin = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Sketch) {
    DD_ENTRY(m_marker);
    DD_ENTRY(m_selected);
    DD_ENTRY(m_origin);
}

TEST_F(Graph, APointerToTheFirstMemberOfAnOwnedValueFailsTheStore) {
    Sketch sketch;
    EXPECT_TRUE(storedAndLoaded(sketch));
    // The address now equals that of the owned marker, which a pointer may refer to, but the type
    // is Point. Matching by address alone would store a reference to an object of the wrong type.
    sketch.m_origin = &sketch.m_marker->m_place;
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(sketch); }), Archive::BadReference);
}

// This is the same trap with an object that has a class of its own: the part begins at the address
// of the socket.
struct Socket {
    BEDROCK_PERSISTENT_VALUE(Socket)
    Part m_part;
};
BEDROCK_DEFINE_PERSISTENT(Socket) { DD_ENTRY(m_part); }

struct Board : AObject {
    BEDROCK_PERSISTENT(Board, AObject)
    Part* m_early = nullptr;
    Owner<Socket> m_socket = makeOwner<Socket>();
    Socket* m_selected = m_socket.get();
    Part* m_late = nullptr;
};
// The order of the entries matters: m_early is stored before the socket is reached and m_late
// after it, so the pointer is met both ahead of its target and behind it.
BEDROCK_DEFINE_PERSISTENT(Board) {
    DD_ENTRY(m_early);
    DD_ENTRY(m_socket);
    DD_ENTRY(m_selected);
    DD_ENTRY(m_late);
}

TEST_F(Graph, APointerToAnAObjectThatBeginsAnOwnedValueFailsTheStore) {
    for (Part* Board::* const pointer : {&Board::m_early, &Board::m_late}) {
        Board board;
        // The unchanged board must pass first, so that the failure below can come only from the
        // pointer.
        EXPECT_TRUE(storedAndLoaded(board));
        board.*pointer = &board.m_socket->m_part;
        EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(board); }), Archive::BadReference);
    }
}

TEST_F(Graph, AnUnresolvedPointerFailsBothWaysAndCanBeNamed) {
    Part outside;
    const Owner<Model> model = makeModel();
    // The part is alive but belongs to nothing in the model, so no stored object matches its
    // address.
    beamAt(*model, 1).m_style->m_sample->m_peer = &outside;
    const AString path = "Assembly::m_parts[1]->Beam::m_style->Style::m_sample->Part::m_peer";
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(*model); }), Archive::BadReference);

    setMode("DebugUnresolvedReferencesOnSave");
    TestWriter writer;
    // With m_allowUnresolved the store reports the failure by its result instead of an exception,
    // and still completes the file that is used below.
    EXPECT_FALSE(writer.store(*model, {.m_allowUnresolved = true}));
    EXPECT_TRUE(mentions(journal.comments, "Unresolved reference at " + path));

    const std::string bytes = writer.close();
    // This runs before the load mode is set, so the unresolved pointer still makes the load fail.
    EXPECT_EQ(TestReader(bytes).loadFailure(), Archive::BadLoadReference);
    setMode("DebugUnresolvedReferencesOnLoad");
    // In this mode the load goes on, and the pointer becomes null instead of leading anywhere.
    EXPECT_EQ(beamAt(*TestReader(bytes).load<Model>(), 1).m_style->m_sample->m_peer, nullptr);
    EXPECT_TRUE(mentions(reports.warnings, "Unresolved reference at (" + path + ")"));
}

TEST_F(Graph, AnObjectWithTwoOwnersIsNotStored) {
    Assembly assembly;
    assembly.m_parts.appendOne(makeOwner<Part>());
    assembly.m_parts.appendOne(Owner<Part>(assembly.m_parts[0].get()));
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(assembly); }), Archive::InvalidDD);
    // Two owners of one part would delete it twice when the assembly is destroyed, so one gives it
    // up first.
    static_cast<void>(assembly.m_parts[1].relinquish());
}

TEST_F(Graph, WhatIsTooDeepToLoadIsNotStored) {
    const auto treeOfDepth = [](int depth) {
        auto model = makeOwner<Model>();
        // m_tree itself is the first level. A depth of 900 therefore adds 899 branches, each
        // inside the last.
        Tree* tree = &model->m_tree;
        while (--depth > 0) tree = tree->m_branches.extend(1);
        return model;
    };
    // These two depths pin the limit: 900 can be stored and loaded, 901 is refused by the store.
    EXPECT_TRUE(storedAndLoaded(*treeOfDepth(900)));
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(*treeOfDepth(901)); }), Archive::SoftwareProblem);
}

// Returns the number of links.
int dismantle(Owner<Chain> chain) {
    int links = 0;
    // relinquish empties m_next before the assignment destroys the old link, so each link dies
    // alone. Destroying the chain from its head would nest a million destructors.
    for (; chain; ++links) chain = chain->m_next.relinquish();
    return links;
}

TEST_F(Graph, AChainOfAMillionOwnersNeedsNoStackEvenIfItsLoadFails) {
    auto chain = makeOwner<Chain>();
    Chain* last = chain.get();
    for (int i = 1; i < 1'000'000; ++i) last = (last->m_next = new Chain).get();
    const std::string bytes = stored(*chain);
    dismantle(std::move(chain));

    EXPECT_EQ(dismantle(TestReader(bytes).load<Chain>()), 1'000'000);
    // Without its last byte the file fails only near its end, when the chain has already been
    // built. The clean-up must then get along without recursion too.
    EXPECT_EQ(TestReader(bytes.substr(0, bytes.size() - 1)).loadFailure(), Archive::CorruptData);
}

TEST_F(Graph, ARootInACycleOfSharedPointersIsDestroyedOnce) {
    const RefPtr<Ring> ring = new Ring;
    ring->m_next = new Ring;
    ring->m_next->m_next = ring;
    TestReader reader(stored(*ring));
    // The bytes are complete by now. The cycle of the original is broken here, since two objects
    // that share each other would never be freed.
    ring->m_next = nullptr;

    const GenericOwner loaded = reader.archive.LoadModel({});
    const Ring& root = *static_cast<Ring*>(loaded.get());
    EXPECT_EQ(root.m_next->m_next.get(), &root);
    // The one reference is that of the other ring; the owner returned by the load adds none.
    // Destruction has to deal with both without deleting the root twice.
    EXPECT_EQ(root.getRefCt().get(), 1);
}

// m_alias has no entry below, so after a load it still points to the note that the constructor
// made.
struct Prepared : AObject {
    BEDROCK_PERSISTENT(Prepared, AObject)
    Owner<Part> m_part = makeOwner<Part>(-1);
    Owner<Note> m_constructed = makeOwner<Note>("constructed");
    const Note* m_alias = m_constructed.get();
};
BEDROCK_DEFINE_PERSISTENT(Prepared) {
    DD_ENTRY(m_part);
    DD_ENTRY(m_constructed).constructedOwner();
}

TEST_F(Graph, WhatTheConstructorMadeIsKeptOnlyIfItHasTheStoredClass) {
    Prepared prepared;
    // The constructor made a Part but a Beam is stored, so the load must replace the object rather
    // than fill it.
    prepared.m_part = new Beam(5);
    prepared.m_constructed->m_text = "changed";
    Owner<Prepared> loaded = storedAndLoaded(prepared);
    EXPECT_EQ(dynamic_cast<Beam&>(*loaded->m_part).m_id, 5);
    // Reading through the alias shows that the constructed note was kept and filled in place. A
    // new note would have left the alias dangling.
    EXPECT_EQ(loaded->m_alias->m_text, u"changed");

    prepared.m_part = nullptr;
    prepared.m_constructed = nullptr;
    loaded = storedAndLoaded(prepared);
    // An ordinary owner follows the file and becomes null, while a constructedOwner keeps what the
    // constructor made.
    EXPECT_FALSE(loaded->m_part);
    EXPECT_EQ(loaded->m_constructed->m_text, u"constructed");
}

TEST_F(Graph, EachObjectReceivesTheTokenOfItsOwner) {
    struct Helper : DataAccessTokenHelper {
        Helper() : DataAccessTokenHelper(Part::s_GetARunTimeClass()) {}
        DataAccessTokenBase trade(void* object, const ARuntimeClass*,
                                  const DataAccessTokenBase& owner) const override {
            // trade is const, so the map it fills is mutable. The token returned for a part names
            // the part itself as parent, and that is what objects below it receive.
            owners[object] = owner.getParent();
            return {object, DataAccessTokenBase::PT_Element};
        }
        mutable std::map<const void*, const void*> owners;
    } helper;

    const Owner<Model> model = storedAndLoaded(*makeModel());
    // The count is checked first because operator[] adds a null entry for a missing key, and the
    // next line expects null.
    EXPECT_EQ(helper.owners.size(), 4u);
    EXPECT_EQ(helper.owners[model->m_parts[1].get()], nullptr);
    // No helper is made for Style here, so the token of the beam passes through the style to its
    // sample.
    EXPECT_EQ(helper.owners[beamAt(*model, 1).m_style->m_sample.get()], model->m_parts[1].get());
}

GenericOwner passThroughSerializer(const AObject& object, const ARuntimeClass* expected, bool exact) {
    TestWriter writer;
    StdSerializer(writer.stream, nullptr, nullptr).storePrimitive(&object);
    TestReader reader(writer.close());
    return StdSerializer(reader.stream, nullptr, nullptr).load(expected, exact);
}

TEST_F(Graph, TheStandardSerializerChecksTheClass) {
    const ARuntimeClass* const part = Part::s_GetARunTimeClass();
    // Without exact a derived class is accepted and reported as what it is. With exact even a Beam
    // is refused where a Part is expected.
    EXPECT_EQ(passThroughSerializer(Beam(), part, /*exact=*/false).getClass(), Beam::s_GetARunTimeClass());
    EXPECT_EQ(passThroughSerializer(Part(), part, /*exact=*/true).getStoredVersion(), 3);
    EXPECT_FALSE(passThroughSerializer(SerializedDummy(), part, /*exact=*/true));
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { passThroughSerializer(Beam(), part, /*exact=*/true); }),
              Archive::CorruptData);
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { passThroughSerializer(Note(), part, /*exact=*/false); }),
              Archive::CorruptData);
}

TEST(GraphThreads, ShareTheSystemMapsFromTheFirstUseOn) {
    // The threads are joined when this vector is destroyed at the end of the test. Each builds,
    // stores and loads its own model, so the class maps are what they share.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([] {
            const GenericOwner loaded =
                passThroughSerializer(*makeModel(), Model::s_GetARunTimeClass(), /*exact=*/true);
            expectModel(*static_cast<Model*>(loaded.get()));
        });
    }
}

} // namespace
