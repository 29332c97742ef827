/*
 * Checks widgets by binding them to real properties, then comparing the stored values and the
 * exact list of warnings. Small templates bind a widget and run the same checks over many kinds;
 * the tests after them cover numeric scales, choice lists, image paths and texture connections. A
 * recorder has to exist before the calls whose reports it collects. Tests that expect
 * "RenderingAsset Manager is NULL" must start with no manager registered, and register one
 * halfway.
 */
#include "Bedrock/Properties/Assets/Tests/Samples.h"
#include "Bedrock/Properties/Widgets/AWidgetDefChooseList.h"
#include "Bedrock/Properties/Widgets/AWidgetDefMappable.h"
#include "Bedrock/Properties/Widgets/AWidgetDefPlain.h"
#include "Bedrock/Properties/Widgets/AWidgetDefValues.h"
#include "Testing/CommentRecorder.h"

#include <cmath>

namespace {

using Choice = AWidgetDefMappableChoice;

// The widget does not own the property. Once the property is destroyed the widget finds null in
// its place, which expectAccess relies on.
template <class Kind> Owner<Kind> boundTo(AProperty& property) {
    auto widget = makeOwner<Kind>();
    widget->setProperty(&property);
    return widget;
}

template <class Kind> void expectNewWidget(int type, std::uint32_t layoutOptions) {
    const AWidgetDefLabel parent;
    const Kind kind(static_cast<const AWidgetDef*>(&parent));
    // Asks through the base class, as general code does; the answer must agree with the table and
    // with the kind's own constant.
    const AWidgetDef& widget = kind;
    EXPECT_EQ(int(widget.getWidgetType()), type);
    EXPECT_EQ(widget.getWidgetType(), Kind::WIDGET_CLASS_TYPE);
    EXPECT_EQ(widget.getLayoutOptions(), layoutOptions);
    EXPECT_EQ(widget.getParent(), &parent) << type;
    EXPECT_EQ(widget.getLabel(), u"Unknown");
}

// Stores `value` through the widget, then tries a property of the wrong type and a dead one.
template <class Kind, class Class, class Value>
void expectAccess(const Value& value, const TCHAR* wrongType) {
    const ReportRecorder reports;
    auto property = makeOwner<Class>();
    const Owner<Kind> widget = boundTo<Kind>(*property);
    // Dates are compared by their number m_dt alone. The value passed in must differ from what a
    // failed read returns, such as false, 0 or an empty string, or the check with the wrong
    // property would fail.
    const auto holdsValue = [&] {
        if constexpr (std::is_same_v<Value, COleDateTime>)
            return widget->getValue().m_dt == value.m_dt;
        else
            return widget->getValue() == value;
    };
    widget->setValue(value);
    EXPECT_TRUE(holdsValue());

    // None of the tested kinds accepts a Double2. The write and the read that follow each warn,
    // which gives the first two of the three expected warnings.
    APropertyDouble2 wrong;
    widget->setProperty(&wrong);
    widget->setValue(value);
    EXPECT_FALSE(holdsValue());

    // The property dies while it is bound. The write and getName together may add only one
    // warning, and the name is then empty.
    widget->setProperty(property.get());
    property.destroy();
    widget->setValue(value);
    EXPECT_EQ(widget->getName(), u"");
    EXPECT_EQ(reports.warnings, (Texts{wrongType, wrongType, u"AProperty is NULL"}));
}

// Registered in lower case, while the image widget asks for ".ZVQ"; the lookup has to find it all
// the same.
class WidgetManager : public TestManager {
public:
    WidgetManager() : TestManager(u".zvq") {}
    AWidgetDef* createWidgetDef(RenderingAsset* asset) override {
        // An asset without properties gets no widget. Otherwise its first property must be an
        // integer, and relinquish passes the new widget to the caller, who gets a plain pointer.
        return asset->size() ? boundTo<AWidgetDefInteger>(*asset->get(0)).relinquish() : nullptr;
    }
};

} // namespace

TEST(Widgets, FollowTheTableOfKinds) {
// Each row of the table becomes one call, so a kind added there is tested without a change here.
#define KIND(name, type, layoutOptions) expectNewWidget<AWidgetDef##name>(type, layoutOptions);
#include "Bedrock/Properties/Widgets/WidgetKinds.def"
#undef KIND
}

TEST(Widgets, CheckTheirPropertyAtEveryAccess) {
    expectAccess<AWidgetDefBoolean, APropertyBoolean>(true, u"Unsupported type for Boolean");
    expectAccess<AWidgetDefName, APropertyString>(AString(u"Oak"),
                                                  u"Unsupported property type in AWidgetDefText");
    // Dates count in days: the whole number is a midnight, and the .5 in the next line is noon, so
    // the time of day is tested as well.
    expectAccess<AWidgetDefDate, APropertyDouble3>(COleDateTime(44259), u"Unsupported type for Date");
    expectAccess<AWidgetDefTime, APropertyTime>(COleDateTime(44259.5), u"Unsupported type for Time");
    expectAccess<AWidgetDefInteger, APropertyInteger>(7, u"Unsupported type for integer");
    // 1.5 is exact in single precision. 0.1 is not, and is therefore paired with a property of
    // double precision.
    expectAccess<AWidgetDefAngle, APropertyFloat>(1.5, u"Unsupported PropertyType for AWidgetDefFloat");
    expectAccess<AWidgetDefMappableFloat, APropertyDouble1>(0.1,
                                                            u"Unsupported PropertyType for AWidgetDefFloat");
    expectAccess<AWidgetDefColor, APropertyDouble3>(DWORD(0x102030), u"Unsupported type for color");
    expectAccess<AWidgetDefMappableColor, APropertyDouble4>(DWORD(0x102030), u"Unsupported type for color");
}

TEST(Widgets, ReportAMissingPropertyAndAWrongOneOnceEach) {
    const CommentRecorder journal;
    AWidgetDefBoolean widget;
    // Reading twice in each state must leave two comments in all, one for the missing property and
    // one for the wrong class; repeats are dropped.
    for (int i = 0; i < 2; ++i) widget.getValue();
    APropertyDouble2 wrong;
    widget.setProperty(&wrong);
    for (int i = 0; i < 2; ++i) widget.getValue();
    EXPECT_EQ(journal.comments.size(), 2u);
}

TEST(NumericWidgets, MapTheirRangeOntoTheScale) {
    const ReportRecorder reports;
    APropertyDouble1 number(u"n", 12);
    const auto slider = boundTo<AWidgetDefPercent>(number);
    EXPECT_EQ(slider->getIntValue(), 500);
    slider->setRange(0, 10);
    // The stored 12 lies above the new range and reads as its upper end.
    EXPECT_EQ(slider->getValue(), 10);
    // A reversed integer range is put in order: 125 lies a quarter of the way from 100 to 200, and
    // a quarter of 0 to 10 is 2.5. Taken as given it would be 7.5.
    slider->setIntRange(200, 100);
    slider->setIntValue(125);
    EXPECT_EQ(number.getValue(), 2.5);
    EXPECT_EQ(slider->getIntValue(), 125);
    slider->setIntRange(0, 100);
    // Each position must survive the way through a double. Cutting off the fraction could lose
    // one, as 0.29 * 100 comes out just below 29.
    for (int position = 0; position <= 100; ++position) {
        slider->setIntValue(position);
        EXPECT_EQ(slider->getIntValue(), position);
    }
    // The span of this range is 2^32 - 1, which does not fit an int, so the arithmetic must be
    // wider.
    slider->setIntRange(INT_MIN, INT_MAX);
    slider->setIntValue(INT_MAX);
    EXPECT_EQ(slider->getIntValue(), INT_MAX);
    EXPECT_EQ(reports.warnings, Texts());

    slider->setRange(5, 5);
    EXPECT_EQ(slider->getIntValue(), -1);
    slider->setIntRange(1, 1);
    slider->setIntValue(1);
    // Still the 10 that position INT_MAX stored; a scale without extent stores nothing.
    EXPECT_EQ(number.getValue(), 10);
    EXPECT_EQ(reports.warnings, (Texts{u"Expected non-zero real range", u"Expected non-zero integer range"}));
    number.setValueInternal(NAN);
    // A new widget, so the empty ranges of the slider play no part; only the NaN does.
    EXPECT_EQ(boundTo<AWidgetDefFloat>(number)->getIntValue(), 0);
}

TEST(NumericWidgets, RoundDistancesAndResolveAReversedRange) {
    APropertyDistance distance;
    boundTo<AWidgetDefSize>(distance)->setValue(0.1);
    // A distance is rounded to single precision, and double(0.1f) differs from 0.1.
    EXPECT_EQ(distance.getValue(), double(0.1f));

    APropertyInteger number;
    const auto widget = boundTo<AWidgetDefInteger>(number);
    int low, high;
    // Without a range the result is false, and low and high must not be read.
    EXPECT_FALSE(widget->getRange(&low, &high));
    // No number is both at least 10 and at most 0. Writing 5 stores the low end, 10; the read
    // after setIntValue(5) gives the high end, 0.
    widget->setRange(10, 0);
    widget->setValue(5);
    EXPECT_EQ(number.getValue(), 10);
    widget->setIntValue(5);
    EXPECT_EQ(widget->getValue(), 0);
}

TEST(ChoiceWidgets, StoreOnlyTheIndexOfAnEntry) {
    APropertyEnum index(u"i", 9);
    const auto list = boundTo<AWidgetDefChooseList>(index);
    // With no entries there is no valid index, so the stored 9 stays.
    list->setValue(0);
    EXPECT_EQ(list->getValue(), 9);
    for (int i = 0; i < 3; ++i) list->getChilds().appendOne(makeOwner<AWidgetDefChoice>());
    // Three entries allow 0 to 2: -4 is raised to 0, while 3 and 7 are lowered to 2.
    for (const auto& [given, stored] : {std::pair{-4, 0}, {3, 2}, {1, 1}, {7, 2}}) {
        list->setValue(given);
        EXPECT_EQ(list->getValue(), stored);
    }
}

TEST(ChoiceWidgets, KeepTheSelectedFloatEntry) {
    APropertyDouble1 number(u"n", 2.0015);
    const auto menu = boundTo<AWidgetDefFloatMenu>(number);
    EXPECT_EQ(menu->getValue(), -1);
    menu->getFloatValues() = {{u"1", 1}, {u"2", 2}, {u"3", 3}};
    // 2.0015 is close enough to 2 to select index 1. The 2.5 set next matches no entry, so the
    // selection is kept.
    EXPECT_EQ(menu->getValue(), 1);
    number.setValueInternal(2.5);
    EXPECT_EQ(menu->getValue(), 1);
    // Drops the kept selection, so the same 2.5 now gives index 2. It is dropped again before the
    // property is removed, so that no old index can hide the -1.
    menu->setValue(-1);
    EXPECT_EQ(menu->getValue(), 2);
    menu->setValue(-1);
    menu->setProperty(nullptr);
    EXPECT_EQ(menu->getValue(), -1);
}

TEST(Widgets, KeepRequirementsThatAreSetFromThemselves) {
    AWidgetDefDependancy dependency;
    // Strings compare without regard to case, so "a" and "A" are one element and the size is 2.
    dependency.setRequires({u"a", u"A", u"b"});
    dependency.setRequires(dependency.getRequires());
    EXPECT_EQ(int(dependency.getRequires().size()), 2);
}

TEST(Widgets, ResolveAnImagePathThroughTheManager) {
    const ReportRecorder reports;
    APropertyString path(u"p", u"usr");
    const auto widget = boundTo<AWidgetDefImageFileReference>(path);
    // One warning comes from this write and one from the read after it; the path keeps its old
    // text.
    widget->setValue(u"refused");
    EXPECT_EQ(widget->getValue(), u"usr");
    EXPECT_EQ(reports.warnings, Texts(2, u"RenderingAsset Manager is NULL"));
    RenderingAssetManager::registerManager(new WidgetManager);
    EXPECT_EQ(widget->getValue(), u"C:\\usr");
    widget->setValue(u"missing.png");
    EXPECT_EQ(widget->getValue(), u"missing.png");
}

TEST(MappableWidgets, OfferChoicesByTheirOptions) {
    const auto offered = [](unsigned options, bool noSingleValue = false) {
        AWidgetDefColor widget;
        widget.setOptions(~0u, options);
        widget.setNoSingleValue(noSingleValue);
        Arr<Choice> choices;
        widget.getChoicesForUI(&choices);
        return choices;
    };
    const Arr<Choice> withoutValue = {Choice::None, Choice::Connection};
    EXPECT_EQ(offered(0), (Arr<Choice>{Choice::SingleValue, Choice::Connection}));
    EXPECT_EQ(offered(0, /*noSingleValue=*/true), withoutValue);
    // Bump rules out the single value just as setNoSingleValue does. ColorOnly and ImageOnly
    // exclude each other's choices, so together they leave none.
    EXPECT_EQ(offered(AWidgetDefColor::Bump), withoutValue);
    EXPECT_TRUE(offered(AWidgetDefColor::ColorOnly | AWidgetDefColor::ImageOnly).empty());
}

TEST(MappableWidgets, ReplaceATexture) {
    // Must come before the first pick: without a manager, registerConnection leaves the texture
    // with its caller.
    RenderingAssetManager::registerManager(new WidgetManager);
    APropertyDouble4 color;
    const auto pick = [&](AWidgetDefMappableColor& widget, const AString& name) {
        auto texture = makeOwner<RenderingAsset>(name, RenderingAssetType::Colormap);
        widget.registerConnection(texture);
        widget.setChoice(Choice::Connection);
        return color.getSingleConnectedAsset()->getName();
    };
    const auto widget = boundTo<AWidgetDefMappableColor>(color);
    EXPECT_EQ(pick(*widget, u"pine"), u"pine");
    EXPECT_EQ(pick(*widget, u"oak"), u"oak");
    // This widget has not seen "oak" being connected, yet it must replace it and not add a second
    // texture.
    EXPECT_EQ(pick(*boundTo<AWidgetDefMappableColor>(color), u"ash"), u"ash") << "as for a loaded material";

    // Imitates an undo: the property gets its connection back behind the widget's back. Choosing
    // Connection again must not connect "ash" twice.
    const Owner<AProperty> before(color.clone());
    widget->setChoice(Choice::SingleValue);
    color.assign(*before);
    widget->setChoice(Choice::Connection);
    EXPECT_EQ(color.getConnectedPropertiesNames(), Arr<AString>{u"ash"}) << "after an undo";

    RenderingAsset material;
    TestScope scope(material);
    color.setIsEditable(&scope);
    EXPECT_EQ(pick(*widget, u"elm"), u"elm");
    // The old texture leaves the scope before the new one enters.
    EXPECT_EQ(scope.calls, (Texts{u"attach ash inside", u"detach ash outside", u"attach elm inside"}));
    // The scope is destroyed before the color, which was declared earlier, so the color must let
    // go of it.
    color.setIsEditable(nullptr);

    // Connected without the widget's help. Switching to a single value and back must restore both
    // connections in their order.
    connectTo(color, u"another");
    widget->setChoice(Choice::SingleValue);
    widget->setChoice(Choice::Connection);
    EXPECT_EQ(color.getConnectedPropertiesNames(), (Arr<AString>{u"elm", u"another"}));
}

TEST(MappableWidgets, SetAConnectionAsideAndBringItBack) {
    const ReportRecorder reports;
    APropertyDouble4 color;
    const auto widget = boundTo<AWidgetDefMappableColor>(color);
    auto map = makeOwner<RenderingAsset>();
    // Watches the asset without keeping it alive, to show when the widget deletes it.
    const WeakPointer<RenderingAsset> link(map.get());
    addTo<APropertyInteger>(*map, u"tiles", 4);
    widget->registerConnection(map);
    // Without a manager the caller keeps the asset; with one, the same call takes it and empties
    // the pointer.
    EXPECT_TRUE(map);
    RenderingAssetManager::registerManager(new WidgetManager);
    widget->registerConnection(map);
    EXPECT_FALSE(map);

    for (const Choice choice : {Choice::Connection, Choice::SingleValue, Choice::Connection, Choice::None}) {
        // Leaving Connection only sets the asset aside, so coming back must give the same object
        // and not a copy.
        widget->setChoice(choice);
        EXPECT_EQ(color.getSingleConnectedAsset(), choice == Choice::Connection ? link.get() : nullptr);
    }
    const auto& tiles = dynamic_cast<AWidgetDefInteger&>(*widget->getChilds()[0]);
    EXPECT_EQ(tiles.getValue(), 4);

    map = makeOwner<RenderingAsset>(); // it has no definitions
    widget->registerConnection(map);
    // The new asset replaces the old one, which is deleted. As the manager makes no widget for it,
    // the old child stays, and reading it gives 0 and a warning.
    EXPECT_FALSE(link);
    EXPECT_EQ(widget->getChilds().size(), 1);
    EXPECT_EQ(tiles.getValue(), 0);

    widget->setChoice(Choice::Connection);
    // Removes the connection without telling the widget. With nothing to set aside, the change to
    // None is refused with a warning.
    color.getConnected().clear();
    widget->setChoice(Choice::None);
    EXPECT_EQ(widget->getChoice(), Choice::Connection);
    EXPECT_EQ(reports.warnings, (Texts{u"RenderingAsset Manager is NULL", u"AProperty is NULL",
                                       u"The widget doesnt have connection"}));
}
