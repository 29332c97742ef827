/*
 * Follows access tokens from an element through nested tokens, the events they raise when an
 * element is touched, and the helpers that exchange them. A token holds a pointer to its parent
 * and the kind of that parent, and finds its element by walking up. The touch tests register one
 * recorder with event dispatchers between initAll and exitAll of the managers.
 */
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"

#include "Bedrock/Archive/Dictionary/TouchEvents.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

class Element {
    // Gives the class the alignment of an int; an empty class would have an alignment of 1.
    [[maybe_unused]] int m_alignment = 0;
};

namespace {

TEST(DataAccessToken, FindsItsElementThroughAChainOfTokens) {
    ReportRecorder reports;
    Element element;
    // Tokens point to their parents without copying them, so the chain has to be built from the
    // top and the upper tokens must outlive the lower ones.
    const DataAccessToken top(&element), middle(&top), bottom(&middle);
    EXPECT_EQ(bottom.getElementFromToken(), &element);
    EXPECT_EQ(bottom.getParent(), &middle);
    EXPECT_EQ(DataAccessToken().getElementFromToken(), nullptr);
    // An empty token and one with parent kind 3 both give null quietly. A warning comes only when
    // a parent said to be a token is null, as below.
    EXPECT_EQ(DataAccessToken(&element, DataAccessToken::ParentType(3)).getElementFromToken(), nullptr);
    EXPECT_THAT(reports.warnings, ElementsAre());

    const DataAccessToken broken(nullptr, DataAccessToken::PT_Token);
    EXPECT_EQ(DataAccessToken(&broken).getElementFromToken(), nullptr);
    EXPECT_THAT(reports.warnings, ElementsAre(u"Where is the token?"));
}

struct TouchRecorder : EventObserver<ConstEventPolicy> {
    AString getObserverName() const override { return "TouchRecorder"; }
    void handleEvent(const ConstEvent& event) override {
        AString text = event.getClassName();
        // Other events are recorded by their class name alone.
        if (const auto* const touch = dynamic_cast<const EventMarkAtomTouched*>(&event))
            text.format("atom %d, id %d, data %d", int(touch->getType()), touch->getOtherId().asInteger(),
                        touch->getOtherData());
        touches.push_back(text);
    }
    std::vector<AString> touches;
};

TEST(DataAccessToken, AnnouncesTouchesOnlyIfItNamesAnElement) {
    manageManagers().initAll();
    TouchRecorder observer;
    const ObserverId id = ObserverId::generateGenericObserverId();
    EventPreTouchElement::getDispatcherStatic().registerObserver(id, &observer);
    EventMarkAtomTouched::getDispatcherStatic().registerObserver(id, &observer);
    Element element;
    // The empty token goes through the same three calls but adds nothing to the list.
    for (DataAccessToken token : {DataAccessToken(&element), DataAccessToken()}) {
        token.preTouchElement();
        // The two overloads fill different parts of the event: a number leaves the id at -1, an
        // ElementId leaves the data at -1.
        token.markAtomTouched(AtomType(2), 7);
        token.markAtomTouched(AtomType(3), ElementId(12));
    }
    EXPECT_THAT(observer.touches,
                ElementsAre(u"EventPreTouchElement", u"atom 2, id -1, data 7", u"atom 3, id 12, data -1"));
    manageManagers().exitAll();
}

TEST(TouchEvents, ReachAnEarlierObserverOfAllEvents) {
    manageManagers().initAll();
    TouchRecorder observer;
    // Registered just with the dispatcher of the base class, and before the first touch here;
    // events of both derived classes must still arrive.
    ConstEvent::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(), &observer);
    Element element;
    DataAccessToken token(&element);
    token.preTouchElement();
    token.markAtomTouched(AtomType(2), 7);
    EXPECT_THAT(observer.touches, ElementsAre(u"EventPreTouchElement", u"atom 2, id -1, data 7"));
    manageManagers().exitAll();
}

TEST(TouchEvents, AreRegisteredFromTheStart) {
    // The search by name comes before the call of the class getter, so within this test it does
    // not rely on that call to register the class.
    const ARuntimeClass* const cls =
        ARuntimeClass::findClassByRuntimeName("EventMarkAtomTouched", /*quiet=*/true);
    ASSERT_NE(cls, nullptr);
    EXPECT_EQ(cls->getBaseClass(), ARuntimeClass::findClassByRuntimeName("ConstEvent", /*quiet=*/true));
    EXPECT_EQ(cls->getSize(), int(sizeof(EventMarkAtomTouched)));
    EXPECT_EQ(cls, EventMarkAtomTouched::s_GetARunTimeClass());
}

struct ElementHelper : DataAccessTokenHelper {
    using DataAccessTokenHelper::DataAccessTokenHelper;
    DataAccessTokenBase trade(void* object, const ARuntimeClass*, const DataAccessTokenBase&) const override {
        return DataAccessToken(static_cast<Element*>(object));
    }
};

// The helper belongs to the base class, so the derived class uses it without having one of its
// own. Once the helper is destroyed, the trade gives back a token with the parent that was passed
// in.
TEST(DataAccessTokenHelper, OfABaseClassTradesWhileItLives) {
    const ARuntimeClass derived({.runtimeName = "Derived", .getBase = AObject::s_GetARunTimeClass});
    Element owner, element;
    const auto parentAfterTrade = [&] {
        return DataAccessTokenHelper::tradeDataAccessTokenBase(&element, &derived, DataAccessToken(&owner))
            .getParent();
    };
    {
        const ElementHelper helper(AObject::s_GetARunTimeClass());
        EXPECT_EQ(parentAfterTrade(), &element);
        EXPECT_FALSE(DataAccessTokenHelper::hasTokenHelper(&derived));
    }
    EXPECT_EQ(parentAfterTrade(), &owner);
}

} // namespace
