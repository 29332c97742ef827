// Describes one control that edits a property of a rendering asset. Definitions form a tree, which a manager
// of assets builds and the user interface presents.
//
//     AWidgetDefPercent slider;
//     slider.setProperty(asset.findByName(u"gloss"));
//     slider.setRange(0, 1);
//     slider.setIntValue(250); // the property is 0.25 now
//
// Values go straight to the property: its edit scope is not consulted. If no property is bound, or one of the
// wrong type, an access warns; a getter then returns zero, false or nothing, and a setter stores nothing.
// Most kinds have AWidgetDef as a virtual base: reach them with `dynamic_cast`. One thread uses a tree at a
// time.
#pragma once

#include "Bedrock/Properties/Assets/AProperty.h"
#include "Platform/Base/SourcePlace.h"

class AWidgetDef {
public:
    enum class WidgetType : std::int32_t {
        None = 0,
#define KIND(name, type, layoutOptions) name = type,
#include "Bedrock/Properties/Widgets/WidgetKinds.def"
#undef KIND
    };
    static constexpr WidgetType WIDGET_CLASS_TYPE = WidgetType::None;

    explicit AWidgetDef(const AWidgetDef* parent = nullptr) : m_parent(parent) {}
    AWidgetDef(const AWidgetDef&) = delete;
    AWidgetDef& operator=(const AWidgetDef&) = delete;
    virtual ~AWidgetDef();

    // Returns the WIDGET_CLASS_TYPE of the kind.
    virtual WidgetType getWidgetType() const = 0;
    // Bits that only the user interface interprets.
    virtual std::uint32_t getLayoutOptions() const;

    const AWidgetDef* getParent() const { return m_parent; }
    void setParent(const AWidgetDef* parent) { m_parent = parent; }
    // The definition owns its children. Adding one does not set its parent.
    OwnerArr<AWidgetDef>& getChilds() { return m_children; }
    const OwnerArr<AWidgetDef>& getChilds() const { return m_children; }

    // The property is not owned, and reads as null once it is destroyed.
    AProperty* getProperty() { return m_property.get(); }
    const AProperty* getProperty() const { return m_property.get(); }
    void setProperty(AProperty* property) { m_property = property; }
    const AString& getName() const; // the property's; empty without one

    const AString& getID() const { return m_id; }
    void setID(const AString& id) { m_id = id; }
    const AString& getLabel() const { return m_label; }
    void setLabel(const AString& label) { m_label = label; }
    const AString& getDescription() const { return m_description; }
    void setDescription(const AString& description) { m_description = description; }
    const AString& getCaption() const { return m_caption; }
    void setCaption(const AString& caption) { m_caption = caption; }
    bool getEnable() const { return m_enable; }
    void setEnable(bool enable) { m_enable = enable; }

protected:
    // Returns the property, or warns on behalf of `place` and returns null.
    AProperty* requireProperty(const char* warning = "AProperty is NULL",
                               SourcePlace place = SourcePlace::current()) const;
    // Returns the property as one of that class; null stays null. Warns and returns null if it is of another.
    // Stands on a line of its own, since the journal limits the warnings of a line.
    template <class Class>
    static Class* checkClass(AProperty* property, const char* wrongTypeWarning,
                             SourcePlace place = SourcePlace::current()) {
        auto* const typed = dynamic_cast<Class*>(property);
        if (property && !typed) warnOfWrongType(wrongTypeWarning, place);
        return typed;
    }

private:
    static constexpr const TCHAR* unknownText = u"Unknown";
    static void warnOfWrongType(const char* warning, SourcePlace place);

    const AWidgetDef* m_parent;
    AString m_id;
    AString m_label = unknownText;
    AString m_description = unknownText;
    AString m_caption = unknownText;
    WeakPointer<AProperty> m_property;
    OwnerArr<AWidgetDef> m_children;
    bool m_enable = false;
};

// Ties the class AWidgetDef<name> to its row in WidgetKinds.def.
#define WIDGET_TYPE(name)                                                                                    \
    static constexpr WidgetType WIDGET_CLASS_TYPE = WidgetType::name;                                        \
    WidgetType getWidgetType() const override { return WIDGET_CLASS_TYPE; }

// The same, with the usual constructor.
#define WIDGET_KIND(name)                                                                                    \
    WIDGET_TYPE(name)                                                                                        \
    explicit AWidgetDef##name(const AWidgetDef* parent = nullptr) { setParent(parent); }
