// A virtual function of a class that is defined outside the class, by any module, and found through the
// class's record. A kind of slot derives from `DetachedVirtualSlot` and owns one registrar; an implementation
// is an object of that kind, made for one class:
//
//     class Exporter : public DetachedVirtualSlot {
//     public:
//         explicit Exporter(const ARuntimeClass* cls) : DetachedVirtualSlot(cls) { registerInstance(); }
//         virtual void write(const void* object) const = 0;
//         static Exporter* of(const ARuntimeClass* cls) { return static_cast<Exporter*>(get(cls, s_kind)); }
//     private:
//         StaticRegistrar* getStaticRegistrar() const override { return &s_kind; }
//         static StaticRegistrar s_kind; // defined with ("Exporter", StaticRegistrar::Mode::Inherited)
//     };
//
// Lookups are thread-safe.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <atomic>

class ARuntimeClass;

class DetachedVirtualSlot {
public:
    class StaticRegistrar {
    public:
        enum class Mode {
            OwnClassOnly = 0,
            Inherited = 1, // a class without a slot has that of its base class
            Promoted = 2, // the same, once a lookup has turned to a base class: no slot may be added any more
        };

        StaticRegistrar(const AString& name, Mode mode);
        const AString& getName() const { return m_name; }

    private:
        friend class DetachedVirtualSlot;

        int m_index;
        AString m_name;
        std::atomic<Mode> m_mode;
    };

    DetachedVirtualSlot(const DetachedVirtualSlot&) = delete;
    DetachedVirtualSlot& operator=(const DetachedVirtualSlot&) = delete;
    virtual ~DetachedVirtualSlot(); // unregisters the slot

    virtual StaticRegistrar* getStaticRegistrar() const = 0;
    const ARuntimeClass* getClass() const { return m_class; }

protected:
    explicit DetachedVirtualSlot(const ARuntimeClass* cls) : m_class(cls) {}

    // Warns and does nothing if the class has another slot of this kind, or if the kind has been promoted.
    void registerInstance();
    void unregisterInstance();
    // Null if there is none.
    static DetachedVirtualSlot* get(const ARuntimeClass* cls, StaticRegistrar& registrar);

private:
    static constexpr int s_unregistered = -1;

    const ARuntimeClass* m_class;
    int m_registeredIndex = s_unregistered;
};
