// Files whose classes differ from the running ones.
#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

using namespace spelled;

namespace {

using ClassChange = ArchiveTest;

// With peerField first, idField second and schema 3, a file matches the running Part. A pointer is
// written as an object number, so a test supplies a u32 for m_peer, and u32(0) means null.
const std::string peerField = field("m_peer", Object | Plain);
const std::string idField = field("m_id", Int);
const std::string noteClass = define({.name = "Note", .fields = {field("m_text", String)}});
// Two doubles make 16 bytes a point, which the array cases count on: 48 bytes of filler are three
// points and 16 are one.
const std::string pointClass =
    define({.name = "Point", .fields = {field("m_x", Double), field("m_y", Double)}});
// Schema 3 is the number of the running Part: the same fields count as an old format at 2, and a
// file with 4 is refused. If the running schema is raised, this number has to follow.
std::string partWith(std::vector<std::string> fields) {
    return define({.name = "Part", .schema = 3, .fields = fields});
}

// The fields of a base class lie before those of the class itself. Where the base Gone is missing,
// 5 is therefore the m_id of Part and 6 that of Gone, and the 6 has to be read away without
// overwriting the 5.
TEST_F(ClassChange, FieldsAreMatchedByName) {
    const struct {
        const char* name;
        std::string bytes;
        int id;
        // Two flags, because a changed layout need not mean lost data: only the removed m_old
        // counts as discarded here, while values skipped along with a vanished base class do not.
        bool isOld, hasDiscarded;
    } cases[] = {
        {"unchanged", partWith({peerField, idField}) + u32(0) + u32(5), 5, false, false},
        {"reordered", partWith({idField, peerField}) + u32(5) + u32(0), 5, true, false},
        {"added", partWith({peerField}) + u32(0), 0, true, false},
        {"removed", partWith({field("m_old", Char), peerField, idField}) + "x" + u32(0) + u32(5), 5, true,
         true},
        {"older schema",
         define({.name = "Part", .schema = 2, .fields = {peerField, idField}}) + u32(0) + u32(5), 5, true,
         false},
        {"moved to the base class", define({.name = "Beam", .fields = {idField}}) + u32(5), 5, true, false},
        {"a base between is gone",
         define({.name = "Beam",
                 .base = define({.name = "Gone", .base = partWith({idField}), .fields = {idField}})}) +
             u32(5) + u32(6),
         5, true, false},
        {"the base is no base any more",
         define({.name = "Part", .base = noteClass, .fields = {idField}}) + wide("text") + u32(5), 5, true,
         false},
    };
    for (const auto& test : cases) {
        TestReader reader(test.bytes);
        EXPECT_EQ(reader.load<Part>()->m_id, test.id) << test.name;
        EXPECT_EQ(reader.maps->oldLoadFormat(), test.isOld) << test.name;
        EXPECT_EQ(reader.maps->discardedFields(), test.hasDiscarded) << test.name;
        // Nothing may be left over. A skipped value has to use up its length in the file, or the
        // fields after it would be taken from the wrong bytes.
        EXPECT_FALSE(reader.stream.canDeliver(1)) << test.name;
    }
}

// A field may move up to a base class, as m_id does from Beam to Part above, but not down. Here
// u32(0) is the dropped m_note, and the 5 arrives in m_id only if those four bytes are skipped
// first.
TEST_F(ClassChange, AFieldThatMovedToADerivedClassIsDroppedWithAWarning) {
    const std::string part = define(
        {.name = "Part", .tag = 13, .schema = 3, .fields = {field("m_note", Object | Owned), idField}});
    TestReader reader(define({.name = "Beam", .base = part}) + u32(0) + u32(5));
    EXPECT_EQ(reader.load<Beam>()->m_id, 5);
    EXPECT_TRUE(
        mentions(reports.warnings,
                 "The field Beam::m_note is dropped, since the file has it for the base class Part."));
}

TEST_F(ClassChange, AFieldThatIsGoneConsumesExactlyItsBytes) {
    const std::string model = stored(*makeModel());
    const std::string modelsName = u16(5) + "Model";
    std::string ofUnknownClass = model;
    // The u16 length is part of the match, so that a whole name is found, and Older has five
    // letters like Model, so no later byte moves.
    ofUnknownClass.replace(model.find(modelsName), modelsName.size(), u16(5) + "Older");
    TestReader reader(ofUnknownClass + "!");
    EXPECT_FALSE(reader.archive.LoadModel({}));
    // One byte can be read but not two: the model of the unknown class is consumed and just the
    // appended "!" is left. Reading too little and reading too much both fail here.
    EXPECT_TRUE(reader.stream.canDeliver(1) && !reader.stream.canDeliver(2));
}

// Whether an owner may stand where a plain pointer is now depends on the value. Null loads, but
// object 2 of class 12, which is Part itself as the first class of the file, would have nobody to
// own it and is refused.
TEST_F(ClassChange, IncompatibleClassesAreRefused) {
    const auto model = [](const std::string& description) {
        return define({.name = "Model", .fields = {description}});
    };
    const auto beam = [](const std::string& description) {
        return define({.name = "Beam", .fields = {description}});
    };
    // The inner part of a nested array is described by a field named "_". In the case of m_grid,
    // u32(2) is the outer length and the u32(4) after the row is the inner one, which is too long.
    const std::string row = field("_", 6 | Fixed);
    const struct {
        const char* name;
        std::string bytes;
        // A plain int, so that NothingThrown can stand beside the causes of Archive for the
        // changes that must still load.
        int cause;
    } cases[] = {
        {"another data type", partWith({field("m_id", Double)}), Archive::InvalidDD},
        {"a collection for a value", partWith({field("m_id", Int | Collection)}), Archive::InvalidDD},
        {"a collection for a fixed array", beam(field("m_ends", Object | Collection) + pointClass),
         Archive::InvalidDD},
        {"a longer fixed array",
         beam(field("m_ends", Object | Fixed) + u32(3) + pointClass) + std::string(48, 1),
         Archive::InvalidDD},
        {"a shorter fixed array",
         beam(field("m_ends", Object | Fixed) + u32(1) + pointClass) + std::string(16, 1), NothingThrown},
        {"a longer inner array", model(field("m_grid", Typedef | Fixed) + u32(2) + row + u32(4)),
         Archive::InvalidDD},
        {"another embedded class", model(field("m_tree", Object) + pointClass), Archive::InvalidDD},
        {"a pointer for a value", model(field("m_tree", Object | Owned)), Archive::InvalidDD},
        {"a null owner for a plain pointer", partWith({field("m_peer", Object | Owned)}) + u32(0),
         NothingThrown},
        {"an owner for a plain pointer",
         partWith({field("m_peer", Object | Owned)}) + u32(2) + u16(12) + u32(0), Archive::InvalidDD},
        {"a plain pointer for an owner", beam(field("m_note", Object | Plain)) + u32(1), Archive::InvalidDD},
        {"a newer schema", define({.name = "Part", .schema = 4}), Archive::FutureFile},
        {"a newer kind of definition", u16(0x800C) + u16(1) + u16(4) + "Part", Archive::FutureFile},
        {"an unknown upgrade", define({.name = "Part", .upgrades = u32(1) + std::string(16, 1)}),
         Archive::FutureFile},
    };
    // A reader for each case keeps the class definitions of one file away from the next. The
    // warnings do gather in reports, so the message of the first case can still be looked for
    // after the loop.
    for (const auto& test : cases) EXPECT_EQ(TestReader(test.bytes).loadFailure(), test.cause) << test.name;
    EXPECT_TRUE(mentions(reports.warnings,
                         "The member Part::m_id has type <int>, while on disk it has type <double>."));
}

// The file of the test below holds the points by value, the corners as fixed arrays of three
// doubles and the label inside a class with a single string field. The types here are what each of
// them has to turn into.
struct Anchor : AObject {
    BEDROCK_PERSISTENT(Anchor, AObject)
    Arr<Owner<Point>> m_points;
    Arr<XYZ> m_corners;
    AString m_label;
};
BEDROCK_DEFINE_PERSISTENT(Anchor) {
    DD_ENTRY(m_points);
    DD_ENTRY(m_corners);
    DD_ENTRY(m_label);
}

// The first u32(2) counts the points (1, 2) and (3, 4). The second counts the corners: 24 zero
// bytes for three doubles, then (5, 6, 7). So the second point has m_y 4, and the last coordinate
// of the second corner is 7.
TEST_F(ClassChange, ValuesMayBecomeOwnedAndTriplesPointsAndWrappersStrings) {
    const std::string wrapper = define({.name = "AStringWrapper", .fields = {field("m_str", String)}});
    const std::string bytes =
        define({.name = "Anchor",
                .fields = {field("m_points", Object | Collection) + pointClass,
                           field("m_corners", Typedef | Collection) + field("_", Double | Fixed) + u32(3),
                           field("m_label", Object) + wrapper}}) +
        u32(2) + f64(1) + f64(2) + f64(3) + f64(4) + u32(2) + std::string(24, 0) + f64(5) + f64(6) + f64(7) +
        wide("label");
    const Owner<Anchor> anchor = TestReader(bytes).load<Anchor>();
    EXPECT_EQ(anchor->m_points[1]->m_y, 4);
    EXPECT_EQ(anchor->m_corners[1][2], 7);
    EXPECT_EQ(anchor->m_label, u"label");
    EXPECT_TRUE(
        mentions(reports.warnings, "The field Anchor::m_label has changed from <old class> to AString."));
}

// A class reference in three roles: a field, a set element and a map key. A lost one can become
// null in the field, but in the containers its entry has to go, since several lost keys would
// otherwise meet at null.
struct Filter : AObject {
    BEDROCK_PERSISTENT(Filter, AObject)
    ARuntimeClassRef m_kind = nullptr;
    vmk::Set<ARuntimeClassRef> m_hidden;
    vmk::Map<ARuntimeClassRef, Owner<Note>> m_notes;
};
BEDROCK_DEFINE_PERSISTENT(Filter) {
    DD_ENTRY(m_kind);
    DD_ENTRY(m_hidden);
    DD_ENTRY(m_notes);
}

struct NarrowFilter : Filter {
    BEDROCK_PERSISTENT(NarrowFilter, Filter)
};
BEDROCK_DEFINE_PERSISTENT(NarrowFilter) {}

// References to this class survive storing, as m_hidden shows below, although it has a runtime
// class and no persistent definition.
struct Cursor : AObject {
    BEDROCK_RUNTIME_CLASS(Cursor, AObject)
};
BEDROCK_DEFINE_RUNTIME_CLASS(Cursor);

// No file can define these two: the base class of one is never stored, and the other's name is too long.
struct HandCursor : Cursor {
    BEDROCK_RUNTIME_CLASS(HandCursor, Cursor)
};
BEDROCK_DEFINE_RUNTIME_CLASS(HandCursor);

// Its 64 characters alone make this class undefinable, since its base AObject is no obstacle for
// Cursor either. With a short name the second round of the test would store an ordinary reference.
struct CursorThatShowsWhereTheNextCornerOfTheOutlineOfARoomWillBePlaced : AObject {
    BEDROCK_RUNTIME_CLASS(CursorThatShowsWhereTheNextCornerOfTheOutlineOfARoomWillBePlaced, AObject)
};
BEDROCK_DEFINE_RUNTIME_CLASS(CursorThatShowsWhereTheNextCornerOfTheOutlineOfARoomWillBePlaced);

// m_kind is lost while m_hidden in the same object arrives intact. A reference that cannot be
// stored must therefore still fill its place in the stream, or the set after it would be misread.
TEST_F(ClassChange, AReferenceToAClassThatFilesCannotDefineIsStoredAsNull) {
    for (const ARuntimeClass* cls :
         {HandCursor::s_GetARunTimeClass(),
          CursorThatShowsWhereTheNextCornerOfTheOutlineOfARoomWillBePlaced::s_GetARunTimeClass()}) {
        Filter filter;
        filter.m_kind = cls;
        filter.m_hidden = {Cursor::s_GetARunTimeClass()};
        const Owner<Filter> loaded = storedAndLoaded(filter);
        EXPECT_EQ(loaded->m_kind, nullptr);
        EXPECT_EQ(loaded->m_hidden, filter.m_hidden);
        EXPECT_TRUE(mentions(reports.warnings, "The archive does not define class " + cls->getName()));
    }
}

TEST_F(ClassChange, AFieldMayNameAClassWithoutObjectsAndKeysOfClassesThatAreGoneAreRemoved) {
    const ARuntimeClass* const classes[] = {Chain::s_GetARunTimeClass(), Ring::s_GetARunTimeClass(),
                                            NarrowFilter::s_GetARunTimeClass()};
    Filter filter;
    filter.m_kind = AObject::s_GetARunTimeClass();
    for (const ARuntimeClass* cls : classes) {
        filter.m_hidden.insert(cls);
        filter.m_notes[cls] = makeOwner<Note>(cls->getName());
    }
    TestWriter writer;
    writer.store(Filter());
    writer.store(filter); // its class is known, but not those that it names
    std::string bytes = writer.close();

    TestReader reader(bytes);
    // Objects have to be loaded in the order they were stored: the definition of Filter comes with
    // the first one, and the second relies on it.
    EXPECT_EQ(reader.load<Filter>()->m_kind, nullptr);
    const Owner<Filter> loaded = reader.load<Filter>();
    EXPECT_EQ(loaded->m_kind, filter.m_kind);
    EXPECT_EQ(loaded->m_hidden, filter.m_hidden);
    EXPECT_EQ(loaded->m_notes[classes[1]]->m_text, u"Ring");
    EXPECT_FALSE(reader.maps->oldLoadFormat() || reader.maps->discardedFields());

    // Adding 2 steps over the u16 length, so only the first letter changes: Chain becomes Xhain
    // and Ring becomes Xing. Lengths stay true, and the program knows neither name.
    for (const std::string gone : {"Chain", "Ring"})
        bytes.replace(bytes.find(u16(std::uint16_t(gone.size())) + gone) + 2, 1, "X");
    TestReader laterReader(bytes);
    laterReader.load<Filter>();
    const Owner<Filter> rest = laterReader.load<Filter>();
    // The set is compared as a whole, so a null left behind by a lost class would fail the test
    // just as a missing NarrowFilter would.
    EXPECT_EQ(rest->m_hidden, vmk::Set<ARuntimeClassRef>({classes[2]}));
    EXPECT_EQ(rest->m_notes.size(), 1);
    EXPECT_EQ(rest->m_notes[classes[2]]->m_text, u"NarrowFilter");
}

// The maps of Plan1, which knew only beams and small numbers, have other values today. Two of its maps, of
// which one has not changed, are stored with one class.
struct Plan1 : AObject {
    BEDROCK_PERSISTENT(Plan1, AObject)
    vmk::Map<AString, Owner<Beam>> m_beams, m_parts;
    vmk::Map<int, vmk::Map<int, int>> m_counts;
    vmk::Map<int, Point> m_points;
};
BEDROCK_DEFINE_PERSISTENT(Plan1) {
    DD_ENTRY(m_beams);
    DD_ENTRY(m_parts);
    DD_ENTRY(m_counts);
    DD_ENTRY(m_points);
}

// m_beams keeps its values, m_parts now owns the base class Part, m_counts goes from int to
// unsigned and m_points from points by value to owned ones. The first two share one pair class in
// the file, so what is converted for one must not be applied to the other.
struct Plan2 : AObject {
    BEDROCK_PERSISTENT(Plan2, AObject)
    vmk::Map<AString, Owner<Beam>> m_beams;
    vmk::Map<AString, Owner<Part>> m_parts;
    vmk::Map<int, vmk::Map<int, unsigned>> m_counts;
    vmk::Map<int, Owner<Point>> m_points;
};
BEDROCK_DEFINE_PERSISTENT(Plan2) {
    DD_ENTRY(m_beams);
    DD_ENTRY(m_parts);
    DD_ENTRY(m_counts);
    DD_ENTRY(m_points);
}

TEST_F(ClassChange, MapsTakeWhatArraysTake) {
    Plan1 old;
    old.m_beams[u"roof"] = makeOwner<Beam>(1);
    old.m_parts[u"door"] = makeOwner<Beam>(2);
    old.m_counts[3][4] = 5;
    old.m_points[6].m_y = 7;
    std::string bytes = stored(old);
    // Both names have five letters, so the definition stays well formed and the data of Plan1 is
    // now matched against the fields of Plan2 by name.
    bytes.replace(bytes.find("Plan1"), 5, "Plan2");

    const Owner<Plan2> plan = TestReader(bytes).load<Plan2>();
    EXPECT_EQ(plan->m_beams[u"roof"]->m_id, 1);
    EXPECT_EQ(plan->m_parts[u"door"]->m_id, 2);
    EXPECT_EQ(plan->m_counts[3][4], 5u);
    EXPECT_EQ(plan->m_points[6]->m_y, 7);
}

// The contents of owned objects follow after the fields of their owner. The array has 2 entries:
// object 2 with the definition of Part, then object 3 with that of Gone, whose base 13 is Part.
// Wait for their contents until then: u32(3) and u32(2) lead each m_peer to the other object.
TEST_F(ClassChange, PointersToAnObjectWhoseClassIsGoneBecomeNull) {
    const std::string bytes =
        define({.name = "Assembly", .fields = {field("m_parts", Object | Owned | Collection)}}) + u32(2) +
        u32(2) + partWith({peerField}) + u32(3) + define({.name = "Gone", .base = u16(13)}) + u32(3) + u32(2);
    const Owner<Assembly> assembly = TestReader(bytes).load<Assembly>();
    EXPECT_EQ(assembly->m_parts[0]->m_peer, nullptr);
    // An array keeps the place of the lost object as a null owner, so its other elements keep
    // their indices.
    EXPECT_FALSE(assembly->m_parts[1]);
}

struct Fitting : AObject {
    BEDROCK_PERSISTENT(Fitting, AObject)
};
BEDROCK_DEFINE_PERSISTENT(Fitting) {}

// The tests below rename Lamp to a class that is gone. Its base Fitting is still known, yet a lost
// lamp is not kept as a plain Fitting.
struct Lamp : Fitting {
    BEDROCK_PERSISTENT(Lamp, Fitting)
};
BEDROCK_DEFINE_PERSISTENT(Lamp) {}

// A key with its pointers in a container.
struct Circuit {
    BEDROCK_PERSISTENT_VALUE(Circuit)
    Arr<Fitting*> m_fittings;
    // std::less gives a total order even for pointers to unrelated objects, which the built-in <
    // does not promise and a set needs.
    friend bool operator<(const Circuit& a, const Circuit& b) {
        return std::ranges::lexicographical_compare(a.m_fittings, b.m_fittings, std::less<Fitting*>());
    }
};
BEDROCK_DEFINE_PERSISTENT(Circuit) { DD_ENTRY(m_fittings); }

// Several members point to what others own: m_orderedSpares and m_lastSpare into m_spares,
// m_sample into a style. Dropping an entry therefore destroys its value, and pointers to that
// value have to be cleared in turn.
struct Room : AObject {
    BEDROCK_PERSISTENT(Room, AObject)
    Arr<Owner<Fitting>> m_fittings;
    vmk::Set<Fitting*> m_selection;
    vmk::Map<std::pair<int, Fitting*>, int> m_counts;
    vmk::Set<Circuit> m_circuits;
    vmk::Map<Fitting*, Owner<Fitting>> m_spares;
    vmk::Set<Fitting*> m_orderedSpares;
    Fitting* m_lastSpare = nullptr;
    RefPtr<Style> m_style;
    vmk::Map<Fitting*, RefPtr<Style>> m_styles;
    Part* m_sample = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Room) {
    DD_ENTRY(m_fittings);
    DD_ENTRY(m_selection);
    DD_ENTRY(m_counts);
    DD_ENTRY(m_circuits);
    DD_ENTRY(m_spares);
    DD_ENTRY(m_orderedSpares);
    DD_ENTRY(m_lastSpare);
    DD_ENTRY(m_style);
    DD_ENTRY(m_styles);
    DD_ENTRY(m_sample);
}

TEST_F(ClassChange, EntriesKeyedByObjectsWhoseClassIsGoneLeaveTheirContainers) {
    Room room;
    room.m_selection.insert(nullptr);
    for (const bool isLamp : {true, false, true, true}) {
        Fitting* const fitting = isLamp ? new Lamp : new Fitting;
        room.m_fittings.appendOne(Owner<Fitting>(fitting));
        room.m_selection.insert(fitting);
        room.m_counts[{1, fitting}] = 5;
        room.m_circuits.insert({.m_fittings = {fitting}});
        room.m_spares[fitting] = makeOwner<Fitting>();
        room.m_lastSpare = room.m_spares[fitting].get();
        room.m_orderedSpares.insert(room.m_lastSpare);
    }
    // The key is the spare owned by the entry of the last lamp. When that entry goes, its spare
    // dies, so this entry must go as well, though no class of its own objects is missing.
    room.m_spares[room.m_lastSpare] = makeOwner<Fitting>(); // a spare of a spare
    room.m_style = room.m_styles[room.m_fittings[0].get()] = new Style;
    room.m_style->m_sample = makeOwner<Part>();
    room.m_sample = room.m_style->m_sample.get();
    std::string bytes = stored(room);
    // One replacement is enough for the three lamps, as their class is defined once.
    bytes.replace(bytes.find("Lamp"), 4, "Gone");
    // m_style is entered in the data dictionary before m_styles, so the first match is the field
    // meant here. With the entries swapped, the map would be renamed instead.
    bytes.replace(bytes.find("m_style"), 7, "no_more"); // only the entry of a lamp still shares the style

    const Owner<Room> loaded = TestReader(bytes).load<Room>();
    Fitting* const rest = loaded->m_fittings[1].get();
    // The null was stored as null and is a proper key, so it stays, while the three lost lamps
    // leave.
    EXPECT_TRUE(loaded->m_selection == vmk::Set<Fitting*>({nullptr, rest}));
    ASSERT_EQ(loaded->m_counts.size(), 1u);
    EXPECT_EQ(loaded->m_counts.begin()->first.second, rest);
    ASSERT_EQ(loaded->m_circuits.size(), 1u);
    EXPECT_EQ(loaded->m_circuits.begin()->m_fittings, Arr<Fitting*>({rest}));
    ASSERT_EQ(loaded->m_spares.size(), 1u);
    EXPECT_TRUE(loaded->m_orderedSpares == vmk::Set<Fitting*>({loaded->m_spares[rest].get()}));
    EXPECT_EQ(loaded->m_lastSpare, nullptr);
    EXPECT_EQ(loaded->m_sample, nullptr);
}

// Of Store1, Store2 takes the selection over, but of the sample only the fact that there was one.
struct Store1 : AObject {
    BEDROCK_PERSISTENT(Store1, AObject)
    Arr<Owner<Fitting>> m_fittings;
    vmk::Map<Fitting*, Owner<Fitting>> m_spares;
    vmk::Set<Fitting*> m_marked;
    Owner<Fitting> m_sample;
    Fitting* m_favourite = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Store1) {
    DD_ENTRY(m_fittings);
    DD_ENTRY(m_spares);
    DD_ENTRY(m_marked);
    DD_ENTRY(m_sample);
    DD_ENTRY(m_favourite);
}

// m_marked and m_sample have no field here, so the file's values reach the upgrades below as
// detached ones. The other fields are matched by name as usual.
struct Store2 : AObject {
    BEDROCK_PERSISTENT(Store2, AObject)
    Arr<Owner<Fitting>> m_fittings;
    vmk::Map<Fitting*, Owner<Fitting>> m_spares;
    vmk::Set<Fitting*> m_selection;
    bool m_hadSample = false;
    Fitting* m_favourite = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Store2) {
    DD_ENTRY(m_fittings);
    DD_ENTRY(m_spares);
    DD_ENTRY(m_selection);
    DD_ENTRY(m_hadSample);
    DD_ENTRY(m_favourite);
    // The set is moved as it is, so entries whose objects are lost have to be missing from
    // m_selection too, wherever the loaded container ends up.
    dd.detached<vmk::Set<Fitting*>>(
        "m_marked", [](Store2& store, vmk::Set<Fitting*>& marked, const ClassUpgradeContext&) {
            store.m_selection = std::move(marked);
        });
    // The owner is only looked at and not moved out, so the sample does not outlive the upgrade,
    // and pointers to it must become null.
    dd.detached<Owner<Fitting>>("m_sample",
                                [](Store2& store, Owner<Fitting>& sample, const ClassUpgradeContext&) {
                                    store.m_hadSample = sample != nullptr;
                                });
}

// Four pointers are marked: the sample and the spares of one fitting and two lamps. The sample is
// not taken over and the lamps take their spares with them, which leaves the spare of the fitting.
TEST_F(ClassChange, PointersToWhatAnUpgradeDoesNotTakeOverBecomeNull) {
    Store1 old;
    old.m_sample = makeOwner<Fitting>();
    old.m_favourite = old.m_sample.get();
    old.m_marked.insert(old.m_favourite);
    for (int i = 0; i < 3; ++i) {
        old.m_fittings.appendOne(Owner<Fitting>(i == 0 ? new Fitting : new Lamp));
        Owner<Fitting>& spare = old.m_spares[old.m_fittings.last().get()] = makeOwner<Fitting>();
        old.m_marked.insert(spare.get());
    }
    std::string bytes = stored(old);
    bytes.replace(bytes.find("Store1"), 6, "Store2");
    bytes.replace(bytes.find("Lamp"), 4, "Gone");

    const Owner<Store2> store = TestReader(bytes).load<Store2>();
    EXPECT_TRUE(store->m_hadSample);
    EXPECT_EQ(store->m_favourite, nullptr);
    ASSERT_EQ(store->m_spares.size(), 1u);
    EXPECT_TRUE(store->m_selection == vmk::Set<Fitting*>({store->m_spares.begin()->second.get()}));
}

// The beam's first pointer to the style is gone, and its peer is the style's sample.
TEST_F(ClassChange, AnObjectWhoseFirstSharerIsGoneLivesOnlyIfAnotherSharesIt) {
    for (const bool isSharedAgain : {true, false}) {
        // The first u32(2) is m_peer and u32(3) is m_gone, which brings the definition of Style.
        // Then m_style is 3 or null. The style's content comes last: its sample is object 2 of
        // class 13, which is Part, with object 1, the beam, as its peer.
        const std::string bytes =
            define({.name = "Beam",
                    .base = partWith({peerField}),
                    .fields = {field("m_gone", Object | Shared), field("m_style", Object | Shared)}}) +
            u32(2) + u32(3) + define({.name = "Style", .fields = {field("m_sample", Object | Owned)}}) +
            u32(isSharedAgain ? 3 : 0) + u32(2) + u16(13) + u32(1);
        const Owner<Beam> beam = TestReader(bytes).load<Beam>();
        // Three are alive if the style is kept: the beam, the style and its sample. Otherwise the
        // style and the sample still have to be read but must be freed again, leaving the beam.
        EXPECT_EQ(Counted::s_alive, isSharedAgain ? 3 : 1);
        EXPECT_EQ(beam->m_peer, isSharedAgain ? beam->m_style->m_sample.get() : nullptr);
    }
}

TEST_F(ClassChange, ContainersArePutInOrderAndKeepTheFirstOfEqualKeys) {
    const std::string lengths = field("m_lengths", Object | Collection) +
                                define({.name = "std::pair< AString, double >",
                                        .fields = {field("first", String), field("second", Double)}});
    const std::string notes = field("m_notes", Object | Collection) +
                              define({.name = "std::pair< int, Owner< Note > >",
                                      .fields = {field("first", Int), field("second", Object | Owned)}});
    // Class 15 is Note: Model is 12 and the two pairs are 13 and 14. The texts come after both
    // entries because the contents of owned notes follow later.
    const auto model = [&](const char* secondName, int secondNumber) {
        return define({.name = "Model", .fields = {lengths, notes}}) + u32(2) + wide("b") + f64(1) +
               wide(secondName) + f64(2) + u32(2) + u32(5) + u32(untagged) + noteClass + u32(secondNumber) +
               u32(untagged) + u16(15) + wide("five") + wide("other");
    };
    // With "a" and 4 the second entries belong before the first. Sorting them is no repair, so no
    // warning is expected.
    const Owner<Model> ordered = TestReader(model("a", 4)).load<Model>();
    EXPECT_EQ(ordered->m_lengths.begin()->first, u"a");
    EXPECT_EQ(ordered->m_notes.begin()->second->m_text, u"other");
    EXPECT_TRUE(reports.warnings.empty());

    // With "b" and 5 both containers hold the same key twice. The first entry wins, giving 1 and
    // "five", and each container has its own wording of the warning.
    const Owner<Model> repaired = TestReader(model("b", 5)).load<Model>();
    ASSERT_EQ(repaired->m_lengths.size() + repaired->m_notes.size(), 2u);
    EXPECT_EQ(repaired->m_lengths[u"b"], 1);
    EXPECT_EQ(repaired->m_notes[5]->m_text, u"five");
    EXPECT_TRUE(mentions(reports.warnings, "Container m_lengths was found to contain duplicate entries!"));
    EXPECT_TRUE(mentions(reports.warnings, "Container m_notes was found to contain duplicate entry(ies)!"));
}

struct Layer : AObject, Counted {
    BEDROCK_PERSISTENT(Layer, AObject)
    explicit Layer(const AString& name = {}) : m_name(name) {}
    AString m_name;
};
BEDROCK_DEFINE_PERSISTENT(Layer) { DD_ENTRY(m_name); }

// Compares through the pointer, so keys must not be null and their names must be loaded before a
// set can be put in order.
struct ByName {
    bool operator()(const auto& a, const auto& b) const { return a->m_name < b->m_name; }
};

struct Drawing : AObject {
    BEDROCK_PERSISTENT(Drawing, AObject)
    Arr<Owner<Layer>> m_layers;
    vmk::Set<Layer*, ByName> m_layersByName;
    vmk::Set<Owner<Layer>, ByName> m_ownLayers;
    vmk::Set<Layer*> m_selection;
    Layer* m_current = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Drawing) {
    DD_ENTRY(m_layers);
    DD_ENTRY(m_layersByName);
    DD_ENTRY(m_ownLayers);
    DD_ENTRY(m_selection);
    DD_ENTRY(m_current);
}

TEST_F(ClassChange, OfEqualKeysOnlyWhatTheLaterOnesOwnIsDropped) {
    Drawing drawing;
    for (const char* name : {"a", "b"}) {
        drawing.m_layers.appendOne(makeOwner<Layer>(name));
        drawing.m_layersByName.insert(drawing.m_layers.last().get());
        auto layer = makeOwner<Layer>(name);
        // The pointer is taken before the move in the next line, which leaves layer empty.
        drawing.m_selection.insert(drawing.m_current = layer.get());
        drawing.m_ownLayers.insert(std::move(layer));
    }
    // Renaming behind the backs of the sets gives each of them two equal keys, which insert would
    // never have allowed. That is how such a file comes about here.
    drawing.m_layers[1]->m_name = drawing.m_current->m_name = u"a";

    const Owner<Drawing> loaded = storedAndLoaded(drawing);
    EXPECT_EQ(loaded->m_layers.size(), 2);
    // The later pointer leaves the set, but its layer lives on in m_layers. In m_ownLayers the
    // dropped entry is the owner, so its layer dies and also disappears from m_selection and
    // m_current.
    EXPECT_TRUE(loaded->m_layersByName == (vmk::Set<Layer*, ByName>{loaded->m_layers[0].get()}));
    ASSERT_EQ(loaded->m_ownLayers.size(), 1u);
    EXPECT_TRUE(loaded->m_selection == vmk::Set<Layer*>({loaded->m_ownLayers.begin()->get()}));
    EXPECT_EQ(loaded->m_current, nullptr);
}

TEST_F(ClassChange, OnlyFieldsThatLieAsInMemoryFormARun) {
    const auto planOf = [](const std::string& definition) {
        TestReader reader(definition + std::string(16, 0));
        // Reading the model makes the maps learn how Point lies in the file, so the lookup has to
        // come after it.
        reader.archive.LoadModel({});
        const PersistentClass& point = *reader.maps->lookupLoadedClass("Point");
        std::string plan = point.isWholeBlob ? "whole" : "runs";
        for (const PersistentClass::BlobRun& run : point.blobRuns)
            plan += " " + std::to_string(run.firstField) + "-" + std::to_string(run.lastField) + ":" +
                    std::to_string(run.size);
        return plan;
    };
    // Both doubles lie as in memory, so fields 0 to 1 form one run of 16 bytes. In the swapped
    // order each field is a run of 8 by itself, and with m_x alone the class is no whole blob,
    // since m_y is not covered.
    EXPECT_EQ(planOf(pointClass), "whole 0-1:16");
    EXPECT_EQ(planOf(define({.name = "Point", .fields = {field("m_x", Double)}})), "runs 0-0:8");
    EXPECT_EQ(planOf(define({.name = "Point", .fields = {field("m_y", Double), field("m_x", Double)}})),
              "runs 0-0:8 1-1:8");
}

// Upgrades note themselves here.
std::string g_ran;

struct Tool : AObject {
    BEDROCK_PERSISTENT(Tool, AObject)
    Owner<Tool> m_spare;
    char m_name = '?';
};
BEDROCK_DEFINE_PERSISTENT(Tool, .schema = 6) {
    DD_ENTRY(m_spare);
    DD_ENTRY(m_name);
    dd.upgrader(3, 5, [](Tool& tool, const ClassUpgradeContext& context) {
        // The parentheses matter: without them the char would be added to the literal as a pointer
        // offset instead of being joined to a string.
        g_ran += tool.m_name + (":schema" + std::to_string(context.getFromSchema()) + " ");
    });
}

struct Drill : Tool {
    BEDROCK_PERSISTENT(Drill, Tool)
    Owner<Note> m_manual;
};
BEDROCK_DEFINE_PERSISTENT(Drill, .schema = 1) {
    DD_ENTRY(m_manual);
    // Runs only if the file has an m_leaflet: a drill stored again has m_manual instead, and then
    // nothing is noted.
    dd.detached<Owner<Note>>("m_leaflet", [](Drill& drill, Owner<Note>& leaflet, const ClassUpgradeContext&) {
        if (leaflet->m_text == u"throw") throw std::runtime_error("upgrade");
        drill.m_manual = std::move(leaflet);
        g_ran += "field ";
    });
    dd.upgrader(0, 0, [](Drill&, const ClassUpgradeContext&) { g_ran += "version "; });
}

// The first one registered sorts after the second, so the expected order shows that upgrades run
// as registered and not by their value.
const char* const firstGuid = "bbbbbbbb-0000-0000-0000-000000000000";
const char* const secondGuid = "aaaaaaaa-0000-0000-0000-000000000000";
const char* const obsoleteGuid = "cccccccc-0000-0000-0000-000000000000";
std::string guidBytes(const char* text) { return image(GUIDvalue(text).asGUID()); }

// An upgrade in a file that the program does not know is refused as Archive::FutureFile. An
// obsolete one therefore stays registered, though it has no code to run.
const DDInit toolUpgrades([](DD& dd) {
    dd.addUpgrade<Drill>(firstGuid, [](Drill&, const ClassUpgradeContext&) { g_ran += "first "; });
    dd.addUpgrade<Drill>(secondGuid, [](Drill& drill, const ClassUpgradeContext& context) {
        EXPECT_EQ(context.getTopLevelAObject(), &drill);
        EXPECT_EQ(context.getDocUpgradeKey().getElement(), static_cast<void*>(&drill));
        g_ran +=
            context.upgradeRanBeforeDocumentWasLastSaved(GUIDvalue(firstGuid)) ? "second only " : "second ";
    });
    dd.addObsoleteUpgrade<Drill>(obsoleteGuid);
});

// Drill "d" with the spare tool "s".
std::string oldDrill(int toolSchema, const std::string& upgrades, const char* leaflet = "leaflet") {
    const std::string tool = define({.name = "Tool",
                                     .schema = toolSchema,
                                     .fields = {field("m_spare", Object | Owned), field("m_name", Char)}});
    return define({.name = "Drill",
                   .base = tool,
                   .fields = {field("m_leaflet", Object | Owned)},
                   .upgrades = upgrades}) +
           u32(untagged) + u16(13) + "d" + u32(untagged) + noteClass + u32(0) + "s" + wide(leaflet);
}

// The spare is loaded after its owner but upgraded before it. Within a drill the base class goes
// first, then the detached field, the schema and the registered upgrades. Tool's range is 3 to 5,
// so the schemas 2 and 6 leave it out.
TEST_F(ClassChange, UpgradesRunFromTheLastObjectAndFromTheBaseClass) {
    const struct {
        int toolSchema;
        std::string upgrades;
        const char* ran;
    } cases[] = {
        {3, u32(0), "s:schema3 d:schema3 field version first second "},
        {2, u32(1) + guidBytes(firstGuid), "field version second only "},
        {6, u32(3) + guidBytes(obsoleteGuid) + guidBytes(firstGuid) + guidBytes(secondGuid),
         "field version "},
    };
    for (const auto& test : cases) {
        // The log is shared, so it still holds what the previous case noted.
        g_ran.clear();
        bool isUpgraded = false;
        const Owner<Drill> drill =
            TestReader(oldDrill(test.toolSchema, test.upgrades))
                .load<Drill>({.m_upgradedOut = &isUpgraded, .m_rootIsUpgradeKey = true});
        EXPECT_EQ(g_ran, test.ran);
        EXPECT_TRUE(isUpgraded);
        EXPECT_EQ(drill->m_manual->m_text, u"leaflet");

        const std::string bytes = stored(*drill);
        // A stored class lists the upgrades as applied in the order of registration, including the
        // obsolete one, even if the file it came from had none of them.
        const std::string applied = guidBytes(firstGuid) + guidBytes(secondGuid) + guidBytes(obsoleteGuid);
        EXPECT_NE(bytes.find(u32(3) + applied), bytes.npos);
        TestReader(bytes).load<Drill>();
        EXPECT_EQ(g_ran, test.ran) << "nothing runs twice";
    }
}

// The leaflet's text makes the field upgrade throw, and the exception has to leave load with its
// own type, not as a failure of the archive.
TEST_F(ClassChange, AnUpgradeThatThrowsLeavesNothingBehind) {
    EXPECT_THROW(TestReader(oldDrill(6, u32(0), "throw")).load<Drill>(), std::runtime_error);
}

struct Folder {
    BEDROCK_PERSISTENT_VALUE(Folder)
    Arr<struct Subfolder> m_subfolders;
};
struct Subfolder : Folder {
    BEDROCK_PERSISTENT_VALUE(Subfolder, Folder)
};
BEDROCK_DEFINE_PERSISTENT(Folder, .schema = 1) {
    DD_ENTRY(m_subfolders);
    dd.upgrader(0, 0, [](Folder&, const ClassUpgradeContext&) { g_ran += "folder "; });
}
BEDROCK_DEFINE_PERSISTENT(Subfolder) {}

// Subfolder is defined within the field list of Folder and names it as base 12 before that
// definition is complete. Whatever it takes from its base has to wait until then. One upgrade is
// for the root and one for its single subfolder, whose own list is empty.
TEST_F(ClassChange, AClassDefinedInsideItsBaseGetsTheBasesUpgrades) {
    const std::string subfolder = define({.name = "Subfolder", .base = u16(12)});
    TestReader(
        define({.name = "Folder", .fields = {field("m_subfolders", Object | Collection) + subfolder}}) +
        u32(1) + u32(0))
        .archive.LoadModel({});
    EXPECT_EQ(g_ran, "folder folder ");
}

TEST_F(ClassChange, TheStreamOfAllClassesIsSortedAndShowsAddedClasses) {
    TestWriter writer;
    const std::size_t builtIn = writer.maps->classStoreMap().size();
    writer.maps->storeAllClasses(writer.archive);
    // The map already has entries before anything is stored, so they are counted first and only
    // the growth is compared.
    EXPECT_EQ(writer.maps->classStoreMap().size(), builtIn + writer.maps->storedClassCount()) << "each once";
    const std::string all = writer.close();
    EXPECT_LT(all.find(u16(5) + "Chain"), all.find(u16(5) + "Model"));
    // A zero u32 ends the list of classes, which is why the short stream below appends one too.
    EXPECT_TRUE(all.ends_with(u32(0)));

    TestReader reader(all);
    reader.maps->loadAllClasses(reader.archive, /*reportAdded=*/true);
    const auto generated = std::make_shared<ArchiveClassMaps>();
    generated->generateAllClasses();
    EXPECT_TRUE(reader.maps->isLoaded() && reader.maps->sameLoadMapPermutationAs(*generated));
    EXPECT_FALSE(reader.maps->oldLoadFormat());
    EXPECT_TRUE(reader.maps->lookupLoadedClass("Tree")->isForgettable);
    EXPECT_FALSE(reader.maps->lookupLoadedClass("Model")->isForgettable);

    setMode("ReportChangedDataDictionary");
    // In this stream a definition comes without the first two bytes that define() writes. Note is
    // the only class in it, so the others, such as Chain, count as added and the format as old.
    TestReader fewer(noteClass.substr(2) + u32(0));
    fewer.maps->loadAllClasses(fewer.archive, /*reportAdded=*/true);
    EXPECT_TRUE(fewer.maps->oldLoadFormat());
    EXPECT_TRUE(mentions(journal.comments, "DDINFO: A new persistent class has been added - Chain"));
}

} // namespace
