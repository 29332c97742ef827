// Models of an older version of a program. Its classes end in "Old", and are stored under the names of
// today's, which end in "New".
#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

namespace {

using Upgrade = ArchiveTest;
using Context = const ClassUpgradeContext&;

// Turns an object of the old classes into one of the new by way of its stored bytes. Both endings
// have three letters, so stored lengths stay right. The replacement hits any "Old" in the bytes,
// not just class names, so no stored value may contain it.
template <class New> Owner<New> updated(const AObject& old) {
    std::string bytes = stored(old);
    for (std::size_t at; (at = bytes.find("Old")) != bytes.npos;) bytes.replace(at, 3, "New");
    return TestReader(bytes).load<New>();
}

struct ByName {
    // The order depends on the objects pointed to, so their names must be final before a set is
    // filled. A name that changes afterwards leaves the set unsorted.
    template <class Pointer> bool operator()(const Pointer& a, const Pointer& b) const {
        return a->m_name < b->m_name;
    }
};
template <class Key> struct Named {
    friend bool operator<(const Key& a, const Key& b) { return a.m_name < b.m_name; }
};

struct StyleOld : AObject {
    BEDROCK_PERSISTENT(StyleOld, AObject)
    AString m_name;
};
// The member is m_name but the bytes call it m_title, so to StyleNew it looks like a field that
// has been renamed since.
BEDROCK_DEFINE_PERSISTENT(StyleOld) { DD_ENTRY_AS(m_name, "m_title"); }
struct KeyOld : Named<KeyOld> {
    BEDROCK_PERSISTENT_VALUE(KeyOld)
    AString m_name;
};
BEDROCK_DEFINE_PERSISTENT(KeyOld) { DD_ENTRY_AS(m_name, "m_title"); }
struct CatalogOld : AObject {
    BEDROCK_PERSISTENT(CatalogOld, AObject)
    Arr<Owner<StyleOld>> m_styles;
    vmk::Set<StyleOld*, ByName> m_byName;
    vmk::Set<KeyOld> m_keys;
};
BEDROCK_DEFINE_PERSISTENT(CatalogOld) {
    DD_ENTRY(m_styles);
    DD_ENTRY(m_byName);
    DD_ENTRY(m_keys);
}

struct StyleNew : AObject {
    BEDROCK_PERSISTENT(StyleNew, AObject)
    AString m_name;
};
BEDROCK_DEFINE_PERSISTENT(StyleNew) {
    DD_ENTRY(m_name);
    // StyleNew has no member m_title. A stored field of that name is loaded into a string of its
    // own, from which this function fills m_name.
    dd.detached<AString>("m_title", [](StyleNew& style, AString& title, Context) { style.m_name = title; });
}
struct KeyNew : Named<KeyNew> {
    BEDROCK_PERSISTENT_VALUE(KeyNew)
    AString m_name;
};
BEDROCK_DEFINE_PERSISTENT(KeyNew) {
    DD_ENTRY(m_name);
    dd.detached<AString>("m_title", [](KeyNew& key, AString& title, Context) { key.m_name = title; });
}
struct CatalogNew : AObject {
    BEDROCK_PERSISTENT(CatalogNew, AObject)
    Arr<Owner<StyleNew>> m_styles;
    vmk::Set<StyleNew*, ByName> m_index;
    vmk::Set<KeyNew> m_keys;
};
BEDROCK_DEFINE_PERSISTENT(CatalogNew) {
    DD_ENTRY(m_styles);
    DD_ENTRY(m_index);
    DD_ENTRY(m_keys);
    // The set arrives filled and is only swapped in, so the styles must have taken their names
    // from m_title before it was sorted.
    dd.detached<vmk::Set<StyleNew*, ByName>>("m_byName",
                                             [](CatalogNew& catalog, vmk::Set<StyleNew*, ByName>& styles,
                                                Context) { catalog.m_index.swap(styles); });
}

TEST_F(Upgrade, KeepsContainersInTheOrderOfARenamedField) {
    CatalogOld old;
    for (const char* const name : {"b", "c", "a"}) {
        Owner<StyleOld> style = makeOwner<StyleOld>();
        style->m_name = name;
        old.m_byName.insert(style.get());
        old.m_styles.appendOne(std::move(style));
        KeyOld key;
        key.m_name = name;
        old.m_keys.insert(key);
    }
    // If the sets were filled while the names were still empty, their elements would count as
    // equal, and the lookups below could fail.
    const Owner<CatalogNew> catalog = updated<CatalogNew>(old);
    for (const Owner<StyleNew>& style : catalog->m_styles) {
        EXPECT_TRUE(catalog->m_index.contains(style.get()));
        KeyNew key;
        key.m_name = style->m_name;
        EXPECT_TRUE(catalog->m_keys.contains(key));
    }
}

// Lengths were inches, but for the height. That has moved from the floor to its walls, which it has renamed.
// Layers have a new base class.
struct LayerOld : AObject {
    BEDROCK_PERSISTENT(LayerOld, AObject)
    Owner<Note> m_note = makeOwner<Note>(u"Plaster");
    int m_inches = 2;
};
BEDROCK_DEFINE_PERSISTENT(LayerOld) {
    DD_ENTRY(m_note);
    DD_ENTRY(m_inches);
}
struct ElementOld : AObject {
    BEDROCK_PERSISTENT(ElementOld, AObject)
    int m_width = 40;
};
BEDROCK_DEFINE_PERSISTENT(ElementOld) { DD_ENTRY(m_width); }
struct WallOld : ElementOld {
    BEDROCK_PERSISTENT(WallOld, ElementOld)
    Owner<LayerOld> m_layer = makeOwner<LayerOld>();
    int m_cover = 1;
};
BEDROCK_DEFINE_PERSISTENT(WallOld) {
    DD_ENTRY(m_layer);
    DD_ENTRY(m_cover);
}
struct FloorOld : AObject {
    BEDROCK_PERSISTENT(FloorOld, AObject)
    Arr<Owner<WallOld>> m_walls;
    int m_height = 2400;
};
BEDROCK_DEFINE_PERSISTENT(FloorOld) {
    DD_ENTRY(m_walls);
    DD_ENTRY(m_height);
}

struct CoatNew : AObject { // the new base class
    BEDROCK_PERSISTENT(CoatNew, AObject)
    int m_thickness = 0;
    int m_finished = 0;
};
BEDROCK_DEFINE_PERSISTENT(CoatNew, .schema = 2) {
    DD_ENTRY(m_thickness);
    DD_ENTRY(m_finished);
    // m_inches was stored for the layer itself, as the old layer did not have this base class. The
    // field is found here all the same.
    dd.detached<int>("m_inches", [](CoatNew& coat, int& inches, Context) { coat.m_thickness = inches; });
    // Meant for objects stored with schema 1 of this class. An old layer has nothing stored for
    // CoatNew, so neither this nor afterLoad runs for it, and the thickness stays 2 instead of
    // becoming 50.
    dd.upgrader(1, 1, [](CoatNew& coat, Context) { coat.m_thickness *= 25; });
    dd.afterLoad([](CoatNew& coat, int) { ++coat.m_finished; });
}
struct LayerNew : CoatNew {
    BEDROCK_PERSISTENT(LayerNew, CoatNew)
    Owner<Note> m_remark;
};
BEDROCK_DEFINE_PERSISTENT(LayerNew) {
    DD_ENTRY(m_remark);
    dd.detached<Owner<Note>>(
        "m_note", [](LayerNew& layer, Owner<Note>& note, Context) { layer.m_remark = std::move(note); });
}
struct ElementNew : AObject {
    BEDROCK_PERSISTENT(ElementNew, AObject)
    int m_width = 0;
};
BEDROCK_DEFINE_PERSISTENT(ElementNew, .schema = 1) {
    DD_ENTRY(m_width);
    // ElementOld names no schema, which counts as 0, so its width of 40 becomes 1000.
    dd.upgrader(0, 0, [](ElementNew& element, Context) { element.m_width *= 25; });
}
struct WallNew : ElementNew {
    BEDROCK_PERSISTENT(WallNew, ElementNew)
    Owner<LayerNew> m_layer;
    int m_core = 0;
    int m_height = 0;
};
BEDROCK_DEFINE_PERSISTENT(WallNew) {
    DD_ENTRY(m_layer);
    DD_ENTRY(m_core);
    DD_ENTRY(m_height);
    // Needs the width after the upgrade of the base class, and the layer with its thickness
    // already taken over: 1000 - 2 - 1 * 25 = 973. With the width still at 40 it would be 13.
    dd.detached<int>("m_cover", [](WallNew& wall, int& cover, Context) {
        wall.m_core = wall.m_width - wall.m_layer->m_thickness - cover * 25;
    });
}
struct FloorNew : AObject {
    BEDROCK_PERSISTENT(FloorNew, AObject)
    Arr<Owner<WallNew>> m_elements;
};
BEDROCK_DEFINE_PERSISTENT(FloorNew) {
    DD_ENTRY(m_elements);
    dd.detached<Arr<Owner<WallNew>>>("m_walls", [](FloorNew& floor, Arr<Owner<WallNew>>& walls, Context) {
        floor.m_elements = std::move(walls);
    });
    // Must stay after m_walls. These functions run in the order in which they are declared, and
    // until the walls are in m_elements this loop has nothing to go through.
    dd.detached<int>("m_height", [](FloorNew& floor, int& height, Context) {
        for (const Owner<WallNew>& wall : floor.m_elements) wall->m_height = height;
    });
}

TEST_F(Upgrade, FindsTheBaseClassAndOwnedObjectsComplete) {
    FloorOld old;
    old.m_walls.appendOne(makeOwner<WallOld>());
    const Owner<FloorNew> floor = updated<FloorNew>(old);
    const WallNew& wall = *floor->m_elements[0];
    EXPECT_EQ(wall.m_layer->m_thickness, 2) << "without upgrades of the new base class";
    EXPECT_EQ(wall.m_layer->m_finished, 0);
    EXPECT_EQ(wall.m_layer->m_remark->m_text, u"Plaster");
    EXPECT_EQ(wall.m_core, 973);
    EXPECT_EQ(wall.m_height, 2400) << "after the field before";
}

// A box works out its area, by which boxes are ordered, from its size, which has renamed the width. The row
// has renamed its boxes.
struct SizeOld {
    BEDROCK_PERSISTENT_VALUE(SizeOld)
    int m_width = 0;
    int m_height = 1;
};
BEDROCK_DEFINE_PERSISTENT(SizeOld) {
    DD_ENTRY(m_width);
    DD_ENTRY(m_height);
}
struct BoxOld {
    BEDROCK_PERSISTENT_VALUE(BoxOld)
    SizeOld m_size;
    // Sorts by height, so the old set holds 30 x 1 before 10 x 2, the opposite of the new order by
    // area.
    friend bool operator<(const BoxOld& a, const BoxOld& b) { return a.m_size.m_height < b.m_size.m_height; }
};
BEDROCK_DEFINE_PERSISTENT(BoxOld) { DD_ENTRY(m_size); }
struct RowOld {
    BEDROCK_PERSISTENT_VALUE(RowOld)
    vmk::Set<BoxOld> m_items;
};
BEDROCK_DEFINE_PERSISTENT(RowOld) { DD_ENTRY(m_items); }
struct ShelfOld : AObject {
    BEDROCK_PERSISTENT(ShelfOld, AObject)
    RowOld m_row;
};
BEDROCK_DEFINE_PERSISTENT(ShelfOld) { DD_ENTRY(m_row); }

struct SizeNew {
    BEDROCK_PERSISTENT_VALUE(SizeNew)
    int m_length = 0;
    int m_height = 0;
};
BEDROCK_DEFINE_PERSISTENT(SizeNew) {
    DD_ENTRY(m_length);
    DD_ENTRY(m_height);
    dd.detached<int>("m_width", [](SizeNew& size, int& width, Context) { size.m_length = width; });
}
struct BoxNew {
    BEDROCK_PERSISTENT_VALUE(BoxNew)
    SizeNew m_size;
    int m_area = 0;
    friend bool operator<(const BoxNew& a, const BoxNew& b) { return a.m_area < b.m_area; }
};
BEDROCK_DEFINE_PERSISTENT(BoxNew) {
    DD_ENTRY(m_size);
    DD_ENTRY(m_area).nonsaved();
    // Needs the length that SizeNew takes from m_width, so the size must be complete first. The
    // area in turn must be there before the box goes into a set, which sorts by it.
    dd.afterLoad([](BoxNew& box, int) { box.m_area = box.m_size.m_length * box.m_size.m_height; });
}
struct RowNew {
    BEDROCK_PERSISTENT_VALUE(RowNew)
    vmk::Set<BoxNew> m_boxes;
};
BEDROCK_DEFINE_PERSISTENT(RowNew) {
    DD_ENTRY(m_boxes);
    dd.detached<vmk::Set<BoxNew>>(
        "m_items", [](RowNew& row, vmk::Set<BoxNew>& items, Context) { row.m_boxes = std::move(items); });
}
struct ShelfNew : AObject {
    BEDROCK_PERSISTENT(ShelfNew, AObject)
    RowNew m_row;
};
BEDROCK_DEFINE_PERSISTENT(ShelfNew) { DD_ENTRY(m_row); }

TEST_F(Upgrade, CompletesAnEmbeddedValueBeforeTheOneThatHoldsIt) {
    ShelfOld old;
    old.m_row.m_items = {{.m_size = {30, 1}}, {.m_size = {10, 2}}};
    const Owner<ShelfNew> shelf = updated<ShelfNew>(old);
    std::vector<int> areas;
    for (const BoxNew& box : shelf->m_row.m_boxes) areas.push_back(box.m_area);
    // The areas are 30 * 1 and 10 * 2, now sorted. Boxes put into the set before their areas were
    // known would all have 0 and count as equal.
    EXPECT_EQ(areas, std::vector({20, 30}));
}

// Each note changes what is still to be upgraded: the note before it, and the tags of the board.
struct TagOld {
    BEDROCK_PERSISTENT_VALUE(TagOld)
    Part* m_target = nullptr;
    int m_value = 0;
};
BEDROCK_DEFINE_PERSISTENT(TagOld) {
    DD_ENTRY(m_target);
    DD_ENTRY(m_value);
}
struct NoteOld : AObject {
    BEDROCK_PERSISTENT(NoteOld, AObject)
    int m_value = 0;
    char m_change = 0;
};
BEDROCK_DEFINE_PERSISTENT(NoteOld) {
    DD_ENTRY(m_value);
    DD_ENTRY(m_change);
}
struct BoardOld : AObject {
    BEDROCK_PERSISTENT(BoardOld, AObject)
    Arr<TagOld> m_tags;
    Arr<Owner<NoteOld>> m_notes;
};
BEDROCK_DEFINE_PERSISTENT(BoardOld) {
    DD_ENTRY(m_tags);
    DD_ENTRY(m_notes);
}

struct TagNew {
    BEDROCK_PERSISTENT_VALUE(TagNew)
    Part* m_target = nullptr;
    int m_value = 0;
};
BEDROCK_DEFINE_PERSISTENT(TagNew) {
    DD_ENTRY(m_target);
    DD_ENTRY(m_value);
}
struct NoteNew : AObject {
    BEDROCK_PERSISTENT(NoteNew, AObject)
    int m_value = 0;
};
struct BoardNew : AObject {
    BEDROCK_PERSISTENT(BoardNew, AObject)
    Arr<TagNew> m_tags;
    Arr<Owner<NoteNew>> m_notes;

    // Called from the notes while they are being upgraded, with one letter for each note. Tags
    // added here carry 7 and must not get the 10 that boardUpgrades adds to loaded ones. 'i' needs
    // at least one tag to be there, and 'r' and the letters for notes need a first element.
    void change(char change) {
        const TagNew tag = {nullptr, 7};
        if (change == 'a') m_tags.appendOne(tag);
        if (change == 'i') m_tags.insertOne(1, tag);
        if (change == 'r') m_tags.remove(0);
        if (change == 'd') m_notes[0] = nullptr;
        if (change == 'n') m_notes[0] = makeOwner<NoteNew>(); // where the other one was, perhaps
    }
};
BEDROCK_DEFINE_PERSISTENT(BoardNew) {
    DD_ENTRY(m_tags);
    DD_ENTRY(m_notes);
}
BEDROCK_DEFINE_PERSISTENT(NoteNew) {
    DD_ENTRY(m_value);
    dd.detached<char>("m_change", [](NoteNew&, char& change, Context context) {
        // The cast is unchecked, so a NoteNew with a stored m_change may be loaded only as part of
        // a BoardNew.
        static_cast<BoardNew*>(context.getTopLevelAObject())->change(change);
    });
}

// These upgrades are known by an id and not by a schema number. The old classes were stored
// without them, so they apply to the tags and notes that were loaded, but not to those created
// during the upgrade.
const DDInit boardUpgrades([](DD& dd) {
    dd.addUpgrade<TagNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c03",
                          [](TagNew& tag, Context) { tag.m_value += 10; });
    dd.addUpgrade<NoteNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c04",
                           [](NoteNew& note, Context) { note.m_value += 10; });
});

TEST_F(Upgrade, MayMoveAndDestroyWhatWaitsForItsOwn) {
    BoardOld old;
    for (const int value : {1, 2, 3}) old.m_tags.appendOne({.m_value = value});
    // With the last note first, 'd' empties place 0 and 'n' puts a new note there. Then 'r' drops
    // the tag 1, 'i' puts a 7 after the 2 and 'a' adds another at the end, which leaves 2, 7, 3,
    // 7.
    for (const char change : {'-', 'a', 'i', 'r', 'n', 'd'}) { // from the last to the first
        old.m_notes.appendOne(makeOwner<NoteOld>());
        old.m_notes.last()->m_change = change;
    }
    const Owner<BoardNew> board = updated<BoardNew>(old);
    std::vector<int> values;
    for (const TagNew& tag : board->m_tags) values.push_back(tag.m_value);
    // Of these only the loaded 2 and 3 have gained 10.
    EXPECT_EQ(values, std::vector({12, 7, 13, 7}));
    // The new note keeps its 0, while the loaded one beside it gets its 10.
    EXPECT_EQ(board->m_notes[0]->m_value, 0);
    EXPECT_EQ(board->m_notes[1]->m_value, 10);
}

struct DoorOld : AObject {
    BEDROCK_PERSISTENT(DoorOld, AObject)
    AString m_name = "Entrance";
    int m_width = 1000;
};
BEDROCK_DEFINE_PERSISTENT(DoorOld) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_width);
}
struct FireDoorOld : DoorOld {
    BEDROCK_PERSISTENT(FireDoorOld, DoorOld)
    Owner<Note> m_note = makeOwner<Note>();
    Owner<Style> m_style = makeOwner<Style>();
    Owner<Note> m_sign = makeOwner<Note>();
    vmk::Map<int, Owner<Note>> m_signs;
    AString m_rating = "F90";
    Point m_hinge;
    double m_clearance = 0.9;
    int m_closer = 1;
};
BEDROCK_DEFINE_PERSISTENT(FireDoorOld) {
    DD_ENTRY(m_note);
    DD_ENTRY(m_style);
    DD_ENTRY(m_sign);
    DD_ENTRY(m_signs);
    // The base class stores an m_name too, so a fire door has two fields of that name: "Entrance"
    // for the door and "F90" for the fire door. m_width is there twice as well, as 1000 and as
    // 0.9.
    DD_ENTRY_AS(m_rating, "m_name");
    DD_ENTRY(m_hinge);
    DD_ENTRY_AS(m_clearance, "m_width");
    DD_ENTRY(m_closer);
}

struct DoorNew : AObject {
    BEDROCK_PERSISTENT(DoorNew, AObject)
    AString m_name;
    int m_width = 0;
    RefPtr<Style> m_look;
};
BEDROCK_DEFINE_PERSISTENT(DoorNew) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_width);
    DD_ENTRY(m_look);
    // Moved here and shared, and renamed later.
    dd.detached<RefPtr<Style>>("m_style",
                               [](DoorNew& door, RefPtr<Style>& style, Context) { door.m_look = style; });
    // Given up before the old version, and not those of the fire door.
    dd.detached<AString>("m_closer", [](DoorNew& door, AString& closer, Context) { door.m_name = closer; });
    // The field was stored as an owner and is asked for as a plain pointer, so it is not taken. If
    // it were, the note's empty text would replace the name.
    dd.detached<Note*>("m_note", [](DoorNew& door, Note*& note, Context) { door.m_name = note->m_text; });
    // The stored hinge is a Point and not Switches, so this leaves the width at 1000.
    dd.detached<Switches>("m_hinge",
                          [](DoorNew& door, Switches& hinge, Context) { door.m_width = hinge.m_id; });
    // The stored sign is a Note, which cannot become a Style, so it is dropped with a warning. The
    // test for null keeps a missing sign from replacing the style that came from m_style.
    dd.detached<RefPtr<Style>>("m_sign", [](DoorNew& door, RefPtr<Style>& sign, Context) {
        if (sign) door.m_look = sign;
    });
    // The stored map owns a Note, not a Ring. That note must not be left behind, or the count of
    // living objects in ArchiveTest would not return to 0.
    dd.detached<vmk::Map<int, RefPtr<Ring>>>("m_signs",
                                             [](DoorNew&, vmk::Map<int, RefPtr<Ring>>&, Context) {});
}
struct FireDoorNew : DoorNew {
    BEDROCK_PERSISTENT(FireDoorNew, DoorNew)
    AString m_rating;
};
BEDROCK_DEFINE_PERSISTENT(FireDoorNew) {
    DD_ENTRY(m_rating);
    // Takes the m_name that was stored for the fire door, while the one stored for its base goes
    // to DoorNew.
    dd.detached<AString>("m_name",
                         [](FireDoorNew& door, AString& rating, Context) { door.m_rating = rating; });
}

TEST_F(Upgrade, LeavesTheFieldsOfABaseToThoseOfTheSameNameThatAreStoredForIt) {
    FireDoorOld old;
    old.m_signs[1] = makeOwner<Note>();
    const Owner<FireDoorNew> door = updated<FireDoorNew>(old);
    EXPECT_EQ(door->m_name, u"Entrance");
    EXPECT_EQ(door->m_width, 1000);
    EXPECT_EQ(door->m_rating, u"F90");
    EXPECT_TRUE(door->m_look);
    EXPECT_TRUE(mentions(reports.warnings, "m_sign cannot own an object of class Note, and it is dropped"));
}

} // namespace
