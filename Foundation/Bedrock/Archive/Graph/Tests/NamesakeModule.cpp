// A module whose classes have the names of others: of each other, and of the library's.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Containers/VMKxtree.h"

namespace first {

// Neither this Settings nor second::Settings gives a persistentName, so their names alone cannot
// tell them apart; the fields do, m_name here and m_color there. Giving either one a
// persistentName would take that clash away.
struct Settings : AObject {
    BEDROCK_PERSISTENT(Settings, AObject)
    AString m_name = "first";
};
BEDROCK_DEFINE_PERSISTENT(Settings) { DD_ENTRY(m_name); }

// Both Rails are renamed, to FirstRail and SecondRail, so they clash in C++ but not in their
// persistent names.
struct Rail : AObject {
    BEDROCK_PERSISTENT(Rail, AObject)
    AString m_name = "rail";
};
BEDROCK_DEFINE_PERSISTENT(Rail, .persistentName = "FirstRail") { DD_ENTRY(m_name); }

struct Sleeper {
    BEDROCK_PERSISTENT_VALUE(Sleeper)
    AString m_wood = "oak";
};
// Renamed here, while second::Sleeper gives no other name, so just one of the two is persistent as
// plain Sleeper.
BEDROCK_DEFINE_PERSISTENT(Sleeper, .persistentName = "FirstSleeper") { DD_ENTRY(m_wood); }

// A new Track already holds two Sleepers, one in the map under key 3 and one in m_last, so the
// value class occurs both inside a container and as a plain field.
struct Track : Rail {
    BEDROCK_PERSISTENT(Track, Rail)
    vmk::Map<int, Sleeper> m_sleepers = {{3, Sleeper()}};
    Sleeper m_last;
};
// Lists what Track adds. The inherited m_name is listed by the definition of Rail and must not be
// repeated here.
BEDROCK_DEFINE_PERSISTENT(Track) {
    DD_ENTRY(m_sleepers);
    DD_ENTRY(m_last);
}

struct Bolt : AObject {
    BEDROCK_PERSISTENT(Bolt, AObject)
    AString m_name;
};
BEDROCK_DEFINE_PERSISTENT(Bolt) { DD_ENTRY(m_name); }

struct Nut : AObject {
    BEDROCK_PERSISTENT(Nut, AObject)
    int m_gauge = 0, m_age = 0;
};
BEDROCK_DEFINE_PERSISTENT(Nut, .persistentName = "FirstNut") {
    DD_ENTRY(m_gauge);
    DD_ENTRY(m_age);
}

// Without fields and under its bare name, where second::Hook has a map, a schema of 1 and a
// persistentName. Each Latch derives from the Hook of its own namespace, so base and derived class
// both have a namesake.
struct Hook : AObject {
    BEDROCK_PERSISTENT(Hook, AObject)
};
BEDROCK_DEFINE_PERSISTENT(Hook) {}

struct Latch : Hook {
    BEDROCK_PERSISTENT(Latch, Hook)
};
BEDROCK_DEFINE_PERSISTENT(Latch) {}

struct Label {
    BEDROCK_PERSISTENT_VALUE(Label)
    AString m_text = "first";
};
BEDROCK_DEFINE_PERSISTENT(Label) { DD_ENTRY(m_text); }

// Holds Label behind two key types. m_labels starts with one entry under key 3 and m_spares starts
// empty, so a new Drawer contains one Label.
struct Drawer : AObject {
    BEDROCK_PERSISTENT(Drawer, AObject)
    vmk::Map<int, Label> m_labels = {{3, Label()}};
    vmk::Map<bool, Label> m_spares;
};
BEDROCK_DEFINE_PERSISTENT(Drawer) {
    DD_ENTRY(m_labels);
    DD_ENTRY(m_spares);
}

// The class name has 64 characters, its persistent name "Lowest" just six.
struct SettingsOfTheLowestDrawerOfTheCabinetInTheOfficeOnTheSecondFloor {
    BEDROCK_PERSISTENT_VALUE(SettingsOfTheLowestDrawerOfTheCabinetInTheOfficeOnTheSecondFloor)
};
BEDROCK_DEFINE_PERSISTENT(SettingsOfTheLowestDrawerOfTheCabinetInTheOfficeOnTheSecondFloor,
                          .persistentName = "Lowest") {}

struct Office : AObject {
    BEDROCK_PERSISTENT(Office, AObject)
    Arr<SettingsOfTheLowestDrawerOfTheCabinetInTheOfficeOnTheSecondFloor> m_settings;
};
BEDROCK_DEFINE_PERSISTENT(Office) { DD_ENTRY(m_settings); }

} // namespace first

namespace second {

// Where it is the only one of its name, files hold it under the bare one.
struct Sleeper {
    BEDROCK_PERSISTENT_VALUE(Sleeper)
    int m_age = 0;
};
BEDROCK_DEFINE_PERSISTENT(Sleeper) { DD_ENTRY(m_age); }

struct Track : AObject {
    BEDROCK_PERSISTENT(Track, AObject)
    Sleeper m_spare;
    int m_length = 0;
};
BEDROCK_DEFINE_PERSISTENT(Track) {
    DD_ENTRY(m_spare);
    DD_ENTRY(m_length);
}

struct Settings : AObject {
    BEDROCK_PERSISTENT(Settings, AObject)
    int m_color = 7;
};
BEDROCK_DEFINE_PERSISTENT(Settings, .schema = 1) { DD_ENTRY(m_color); }

struct Rail : AObject {
    BEDROCK_PERSISTENT(Rail, AObject)
    int m_gauge = 1435;
};
BEDROCK_DEFINE_PERSISTENT(Rail, .persistentName = "SecondRail") { DD_ENTRY(m_gauge); }

struct Bolt : AObject {
    BEDROCK_PERSISTENT(Bolt, AObject)
    AString m_name;
    int m_color = 0, m_gauge = 0;
};
BEDROCK_DEFINE_PERSISTENT(Bolt, .persistentName = "SecondBolt") {
    DD_ENTRY(m_name);
    DD_ENTRY(m_color);
    DD_ENTRY(m_gauge);
}

// A new Kit owns two Bolts of this namespace: m_spare holds one through its base class AObject,
// and m_bolts holds one by its exact type, added in the constructor.
struct Kit : AObject {
    BEDROCK_PERSISTENT(Kit, AObject)
    Owner<AObject> m_spare = makeOwner<Bolt>();
    Arr<Owner<Bolt>> m_bolts;
    Kit() { m_bolts.appendOne(makeOwner<Bolt>()); }
};
BEDROCK_DEFINE_PERSISTENT(Kit) {
    DD_ENTRY(m_spare);
    DD_ENTRY(m_bolts);
}

struct Nut : AObject {
    BEDROCK_PERSISTENT(Nut, AObject)
    int m_gauge = 0;
};
BEDROCK_DEFINE_PERSISTENT(Nut, .persistentName = "SecondNut") { DD_ENTRY(m_gauge); }

struct Pin {
    BEDROCK_PERSISTENT_VALUE(Pin)
};
BEDROCK_DEFINE_PERSISTENT(Pin, .persistentName = "SecondPin") {}

struct Hook : AObject {
    BEDROCK_PERSISTENT(Hook, AObject)
    vmk::Map<int, Pin> m_pins;
};
BEDROCK_DEFINE_PERSISTENT(Hook, .schema = 1, .persistentName = "SecondHook") { DD_ENTRY(m_pins); }

struct Latch : Hook {
    BEDROCK_PERSISTENT(Latch, Hook)
};
BEDROCK_DEFINE_PERSISTENT(Latch, .persistentName = "SecondLatch") {}

struct Label {
    BEDROCK_PERSISTENT_VALUE(Label)
    int m_number = 2;
};
BEDROCK_DEFINE_PERSISTENT(Label) { DD_ENTRY(m_number); }

struct Cabinet : AObject {
    BEDROCK_PERSISTENT(Cabinet, AObject)
    vmk::Map<int, Label> m_labels = {{3, Label()}};
};
BEDROCK_DEFINE_PERSISTENT(Cabinet) { DD_ENTRY(m_labels); }

struct Rack : AObject {
    BEDROCK_PERSISTENT(Rack, AObject)
    Arr<Owner<Rail>> m_rails;
    // A plain pointer, which owns nothing: the Rail it points to must be kept alive elsewhere, as
    // m_rails does for its own. Null means that none is chosen.
    Rail* m_longest = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Rack, .persistentName = "SecondRack") {
    DD_ENTRY(m_rails);
    DD_ENTRY(m_longest);
}

// Differs from Settings in case alone. C++ takes the two for separate classes, but a lookup that
// ignores case would not.
struct SETTINGS : AObject {
    BEDROCK_PERSISTENT(SETTINGS, AObject)
    bool m_isOn = true;
};
BEDROCK_DEFINE_PERSISTENT(SETTINGS) { DD_ENTRY(m_isOn); }

// The base class of ElementId, and ElementId itself.
struct Identifier : AObject {
    BEDROCK_PERSISTENT(Identifier, AObject)
    AString m_text;
};
BEDROCK_DEFINE_PERSISTENT(Identifier) { DD_ENTRY(m_text); }

struct ElementId {
    BEDROCK_PERSISTENT_VALUE(ElementId)
    bool m_isKnown = false;
};
// The persistentName repeats the class name, so unlike the renamed classes this one states
// outright the name it shares with another.
BEDROCK_DEFINE_PERSISTENT(ElementId, .persistentName = "ElementId") { DD_ENTRY(m_isKnown); }

} // namespace second
