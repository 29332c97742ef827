// Events carry the data of one occurrence to all observers of their class or of a base class (see
// EventDispatcher.h).
//
//     class ViewRedrawEvent : public Event<ViewRedrawEvent, ConstEvent> {
//     public:
//         static constexpr char s_name[] = "ViewRedrawEvent";
//     };
//
//     ViewRedrawEvent().raise();
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Managers/Events/EventDispatcher.h"

void dumpEvent(ADumpContext& dc, const char* root, const char* event);

// The dispatcher of one event class, made after that of its base class and destroyed before it.
template <class E> struct DispatcherOf {
    typename E::Dispatcher value{E::s_name, E::parentDispatcher()};
    const std::size_t eventSize = sizeof(E);
};

// Warns if the first module to use the event has another class of that name: each would receive the other's
// events. Returns whether the sizes are equal.
bool checkEventSize(const char* event, std::size_t sizeInFirstModule, std::size_t size);

template <class E> typename E::Dispatcher& dispatcherOfEvent() {
    DispatcherOf<E>& shared = sharedInstance<DispatcherOf<E>>();
    [[maybe_unused]] static const bool s_isSame = checkEventSize(E::s_name, shared.eventSize, sizeof(E));
    return shared.value;
}

// Returns the one record of the event class E. It is registered on first use, and its module stays loaded.
template <class E, class Base> const ARuntimeClass* runtimeClassOfEvent() {
    static constinit ARuntimeClass s_ownCopy(
        {.runtimeName = E::s_name, .size = sizeof(E), .getBase = &Base::s_GetARunTimeClass});
    static ARuntimeClass* const s_record = &firstInProcess<E>(s_ownCopy);
    static const ARuntimeClassInit s_init(s_record);
    [[maybe_unused]] static const bool s_isSame =
        checkEventSize(E::s_name, std::size_t(s_record->getSize()), sizeof(E));
    return s_record;
}

// What the two roots of all events share.
template <class Root, class Policy> class RootEvent : public AObject, public ReferenceableClass {
public:
    using Dispatcher = EventDispatcher<Policy>;

    static Dispatcher& getDispatcherStatic() { return dispatcherOfEvent<Root>(); }
    static Dispatcher* parentDispatcher() { return nullptr; }
    virtual Dispatcher& getEventDispatcher() const = 0;

    void dump(ADumpContext& dc) const override {
        dumpEvent(dc, Root::s_name, getEventDispatcher().getUniqueName());
    }
    static const ARuntimeClass* s_GetARunTimeClass() { return runtimeClassOfEvent<Root, AObject>(); }
    const ARuntimeClass* getRuntimeClass_() const override { return s_GetARunTimeClass(); }
    static const char* hasPersistentName(void*) { return nullptr; } // events are never stored

protected:
    static const ARuntimeClass* getBaseClass() { return AObject::s_GetARunTimeClass(); }
};

// Observers read it.
class ConstEvent : public RootEvent<ConstEvent, ConstEventPolicy> {
public:
    static constexpr char s_name[] = "ConstEvent";
    void raise() const { getEventDispatcher().raiseEvent(*this, FriendOf<ConstEvent>()); }
};

// Observers may modify it to return a result to the code that raised it.
class MutableEvent : public RootEvent<MutableEvent, MutableEventPolicy> {
public:
    static constexpr char s_name[] = "MutableEvent";
    void raise() { getEventDispatcher().raiseEvent(*this, FriendOf<MutableEvent>()); }
};

// What every other event class E derives from; Base is the event class above it.
template <class E, class Base> class Event : public Base {
public:
    using typename Base::Dispatcher;

    static Dispatcher& getDispatcherStatic() { return dispatcherOfEvent<E>(); }
    static Dispatcher* parentDispatcher() { return &Base::getDispatcherStatic(); }
    Dispatcher& getEventDispatcher() const override { return getDispatcherStatic(); }

    static const ARuntimeClass* s_GetARunTimeClass() { return runtimeClassOfEvent<E, Base>(); }
    const ARuntimeClass* getRuntimeClass_() const override { return s_GetARunTimeClass(); }

protected:
    static const ARuntimeClass* getBaseClass() { return Base::s_GetARunTimeClass(); }
};

// Asks for permission: any observer may refuse it.
class ConfirmTrueEvent : public Event<ConfirmTrueEvent, MutableEvent> {
public:
    static constexpr char s_name[] = "ConfirmTrueEvent";
    void setRetvalFalse() { m_retval = false; }
    bool getRetval() const { return m_retval; }

private:
    bool m_retval = true;
};

// Asks whether any observer wants something; one that does sets the result.
class ConfirmFalseEvent : public Event<ConfirmFalseEvent, MutableEvent> {
public:
    static constexpr char s_name[] = "ConfirmFalseEvent";
    void setRetvalTrue() { m_retval = true; }
    bool getRetval() const { return m_retval; }

private:
    bool m_retval = false;
};

class UIUpdateEvent : public Event<UIUpdateEvent, ConstEvent> {
public:
    static constexpr char s_name[] = "UIUpdateEvent";
    enum UIEventOption : std::int32_t {}; // the application's

    explicit UIUpdateEvent(UIEventOption options = UIEventOption(1)) : m_options(options) {}
    UIEventOption getOptions() const { return m_options; }

private:
    UIEventOption m_options;
};
