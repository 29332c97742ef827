// Models of an older version of a program. Its classes end in "Old", and are stored under the names of
// today's, which end in "New".
#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

namespace {

using Upgrade = ArchiveTest;
using Context = const ClassUpgradeContext&;

template <class New> Owner<New> updated(const AObject& old) {
    std::string bytes = stored(old);
    for (std::size_t at; (at = bytes.find("Old")) != bytes.npos;) bytes.replace(at, 3, "New");
    return TestReader(bytes).load<New>();
}

struct ByName {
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
    Arr<StyleOld*> m_similar;
};
BEDROCK_DEFINE_PERSISTENT(StyleOld) {
    DD_ENTRY_AS(m_name, "m_title");
    DD_ENTRY(m_similar);
}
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
    vmk::Set<StyleNew*, ByName> m_relatives;
};
BEDROCK_DEFINE_PERSISTENT(StyleNew) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_relatives);
    dd.detached<AString>("m_title", [](StyleNew& style, AString& title, Context) { style.m_name = title; });
    dd.detached<Arr<StyleNew*>>("m_similar", [](StyleNew& style, Arr<StyleNew*>& similar, Context) {
        for (StyleNew* const each : similar) style.m_relatives.insert(each);
    });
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
    for (const Owner<StyleOld>& style : old.m_styles)
        for (const Owner<StyleOld>& other : old.m_styles) style->m_similar.appendOne(other.get());
    const Owner<CatalogNew> catalog = updated<CatalogNew>(old);
    for (const Owner<StyleNew>& style : catalog->m_styles) {
        EXPECT_TRUE(catalog->m_index.contains(style.get()));
        EXPECT_EQ(style->m_relatives.size(), 3);
        KeyNew key;
        key.m_name = style->m_name;
        EXPECT_TRUE(catalog->m_keys.contains(key));
    }
}

// The plan and its floors have renamed most of their fields, and ceilings have moved from floors to rooms.
// Sums of rooms and units of layers are new.
struct LayerOld {
    BEDROCK_PERSISTENT_VALUE(LayerOld)
    double m_thickness = 0;
};
BEDROCK_DEFINE_PERSISTENT(LayerOld) { DD_ENTRY(m_thickness); }
struct WallOld : AObject {
    BEDROCK_PERSISTENT(WallOld, AObject)
    Owner<Note> m_note;
    int m_inches = 0;
};
BEDROCK_DEFINE_PERSISTENT(WallOld) {
    DD_ENTRY(m_note);
    DD_ENTRY(m_inches);
}
struct RoomOld : AObject {
    BEDROCK_PERSISTENT(RoomOld, AObject)
    Arr<WallOld*> m_walls;
};
BEDROCK_DEFINE_PERSISTENT(RoomOld) { DD_ENTRY(m_walls); }
struct FloorOld : AObject {
    BEDROCK_PERSISTENT(FloorOld, AObject)
    Arr<Owner<RoomOld>> m_rooms;
    int m_height = 0;
    int m_ceiling = 0;
};
BEDROCK_DEFINE_PERSISTENT(FloorOld) {
    DD_ENTRY(m_rooms);
    DD_ENTRY(m_height);
    DD_ENTRY(m_ceiling);
}
struct PlanOld : AObject {
    BEDROCK_PERSISTENT(PlanOld, AObject)
    Arr<LayerOld> m_layers;
    Arr<Owner<WallOld>> m_walls;
    Arr<Owner<FloorOld>> m_floors;
    int m_unit = 0;
};
BEDROCK_DEFINE_PERSISTENT(PlanOld) {
    DD_ENTRY(m_layers);
    DD_ENTRY(m_walls);
    DD_ENTRY(m_floors);
    DD_ENTRY(m_unit);
}

struct LayerNew {
    BEDROCK_PERSISTENT_VALUE(LayerNew)
    double m_thickness = 0;
};
BEDROCK_DEFINE_PERSISTENT(LayerNew) { DD_ENTRY(m_thickness); }
struct ElementNew : AObject { // a new base class
    BEDROCK_PERSISTENT(ElementNew, AObject)
    int m_length = 0;
    int m_finished = 0;
};
BEDROCK_DEFINE_PERSISTENT(ElementNew, .schema = 2) {
    DD_ENTRY(m_length);
    DD_ENTRY(m_finished);
    dd.detached<int>("m_inches", [](ElementNew& wall, int& inches, Context) { wall.m_length = inches; });
    dd.upgrader(1, 1, [](ElementNew& wall, Context) { wall.m_length *= 100; });
    dd.afterLoad([](ElementNew& wall, int) { ++wall.m_finished; });
}
struct WallNew : ElementNew {
    BEDROCK_PERSISTENT(WallNew, ElementNew)
    Owner<Note> m_remark;
};
BEDROCK_DEFINE_PERSISTENT(WallNew) {
    DD_ENTRY(m_remark);
    dd.detached<Owner<Note>>(
        "m_note", [](WallNew& wall, Owner<Note>& note, Context) { wall.m_remark = std::move(note); });
}
struct RoomNew : AObject {
    BEDROCK_PERSISTENT(RoomNew, AObject)
    struct ByLength {
        bool operator()(const WallNew* a, const WallNew* b) const { return a->m_length < b->m_length; }
    };
    vmk::Set<WallNew*, ByLength> m_byLength;
    int m_sum = 0;
    int m_ceiling = 0;
};
BEDROCK_DEFINE_PERSISTENT(RoomNew) {
    DD_ENTRY(m_byLength);
    DD_ENTRY(m_sum);
    DD_ENTRY(m_ceiling);
    dd.detached<Arr<WallNew*>>("m_walls", [](RoomNew& room, Arr<WallNew*>& walls, Context) {
        room.m_byLength.insert(walls.begin(), walls.end());
    });
}
struct FloorNew : AObject {
    BEDROCK_PERSISTENT(FloorNew, AObject)
    Arr<Owner<RoomNew>> m_spaces;
    int m_clearance = 0;
};
struct PlanNew : AObject {
    BEDROCK_PERSISTENT(PlanNew, AObject)
    Arr<LayerNew> m_coats;
    Arr<Owner<WallNew>> m_walls;
    Arr<Owner<FloorNew>> m_storeys;
    int m_factor = 0;
};
BEDROCK_DEFINE_PERSISTENT(FloorNew) {
    DD_ENTRY(m_spaces);
    DD_ENTRY(m_clearance);
    dd.detached<Arr<Owner<RoomNew>>>("m_rooms", [](FloorNew& floor, Arr<Owner<RoomNew>>& rooms, Context) {
        floor.m_spaces = std::move(rooms);
    });
    dd.detached<int>("m_height", [](FloorNew& floor, int& height, Context context) {
        floor.m_clearance = height * static_cast<PlanNew*>(context.getTopLevelAObject())->m_factor;
    });
    dd.detached<int>("m_ceiling", [](FloorNew& floor, int& ceiling, Context) {
        for (const Owner<RoomNew>& room : floor.m_spaces) room->m_ceiling = ceiling;
    });
}
BEDROCK_DEFINE_PERSISTENT(PlanNew) {
    DD_ENTRY(m_coats);
    DD_ENTRY(m_walls);
    DD_ENTRY(m_storeys);
    DD_ENTRY(m_factor);
    dd.detached<Arr<LayerNew>>(
        "m_layers", [](PlanNew& plan, Arr<LayerNew>& layers, Context) { plan.m_coats.concat(layers); });
    dd.detached<Arr<Owner<FloorNew>>>("m_floors", [](PlanNew& plan, Arr<Owner<FloorNew>>& floors, Context) {
        plan.m_storeys = std::move(floors);
    });
    dd.detached<int>("m_unit", [](PlanNew& plan, int& unit, Context) { plan.m_factor = unit; });
}

const DDInit upgrades([](DD& dd) {
    dd.addUpgrade<RoomNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c01", [](RoomNew& room, Context) {
        for (const WallNew* wall : room.m_byLength) room.m_sum += wall->m_length;
    });
    dd.addUpgrade<LayerNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c02", [](LayerNew& layer, Context context) {
        layer.m_thickness *= static_cast<PlanNew*>(context.getTopLevelAObject())->m_factor;
    });
});

TEST_F(Upgrade, FindsDetachedFieldsHandedOverInAllObjects) {
    PlanOld old;
    old.m_unit = 25;
    old.m_layers.resize(1);
    old.m_layers[0].m_thickness = 10;
    old.m_floors.appendOne(makeOwner<FloorOld>());
    old.m_floors[0]->m_height = 3;
    old.m_floors[0]->m_ceiling = 240;
    old.m_floors[0]->m_rooms.appendOne(makeOwner<RoomOld>());
    for (const int inches : {10, 20}) {
        old.m_walls.appendOne(makeOwner<WallOld>());
        old.m_walls.last()->m_inches = inches;
        old.m_floors[0]->m_rooms[0]->m_walls.appendOne(old.m_walls.last().get());
    }
    const Owner<PlanNew> plan = updated<PlanNew>(old);
    EXPECT_EQ(plan->m_coats[0].m_thickness, 250);
    EXPECT_EQ(plan->m_walls[0]->m_length, 1000) << "by the upgrades of a new base class";
    EXPECT_EQ(plan->m_walls[0]->m_finished, 1);
    EXPECT_EQ(plan->m_storeys[0]->m_clearance, 75);
    EXPECT_EQ(plan->m_storeys[0]->m_spaces[0]->m_ceiling, 240) << "after the field before";
    EXPECT_EQ(plan->m_storeys[0]->m_spaces[0]->m_sum, 30);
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
        static_cast<BoardNew*>(context.getTopLevelAObject())->change(change);
    });
}

const DDInit boardUpgrades([](DD& dd) {
    dd.addUpgrade<TagNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c03",
                          [](TagNew& tag, Context) { tag.m_value += 10; });
    dd.addUpgrade<NoteNew>("cf1a7a64-9c0c-4a3e-8f0e-6b0c8b6f1c04",
                           [](NoteNew& note, Context) { note.m_value += 10; });
});

TEST_F(Upgrade, MayMoveAndDestroyWhatWaitsForItsOwn) {
    BoardOld old;
    for (const int value : {1, 2, 3}) old.m_tags.appendOne({.m_value = value});
    for (const char change : {'-', 'a', 'i', 'r', 'n', 'd'}) { // from the last to the first
        old.m_notes.appendOne(makeOwner<NoteOld>());
        old.m_notes.last()->m_change = change;
    }
    const Owner<BoardNew> board = updated<BoardNew>(old);
    std::vector<int> values;
    for (const TagNew& tag : board->m_tags) values.push_back(tag.m_value);
    EXPECT_EQ(values, std::vector({12, 7, 13, 7}));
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
    AString m_rating = "F90";
    double m_clearance = 0.9;
    int m_closer = 1;
};
BEDROCK_DEFINE_PERSISTENT(FireDoorOld) {
    DD_ENTRY(m_note);
    DD_ENTRY_AS(m_rating, "m_name");
    DD_ENTRY_AS(m_clearance, "m_width");
    DD_ENTRY(m_closer);
}

struct DoorNew : AObject {
    BEDROCK_PERSISTENT(DoorNew, AObject)
    AString m_name;
    int m_width = 0;
};
BEDROCK_DEFINE_PERSISTENT(DoorNew) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_width);
    // Given up before the old version, and not those of the fire door.
    dd.detached<AString>("m_closer", [](DoorNew& door, AString& closer, Context) { door.m_name = closer; });
    dd.detached<Note*>("m_note", [](DoorNew& door, Note*& note, Context) { door.m_name = note->m_text; });
}
struct FireDoorNew : DoorNew {
    BEDROCK_PERSISTENT(FireDoorNew, DoorNew)
    AString m_rating;
};
BEDROCK_DEFINE_PERSISTENT(FireDoorNew) {
    DD_ENTRY(m_rating);
    dd.detached<AString>("m_name",
                         [](FireDoorNew& door, AString& rating, Context) { door.m_rating = rating; });
}

TEST_F(Upgrade, LeavesTheFieldsOfABaseToThoseOfTheSameNameThatAreStoredForIt) {
    const Owner<FireDoorNew> door = updated<FireDoorNew>(FireDoorOld());
    EXPECT_EQ(door->m_name, u"Entrance");
    EXPECT_EQ(door->m_width, 1000);
    EXPECT_EQ(door->m_rating, u"F90");
}

} // namespace
