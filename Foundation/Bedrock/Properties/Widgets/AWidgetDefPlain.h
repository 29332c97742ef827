// The kinds of widget that give no access to a value.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Properties/Widgets/AWidgetDef.h"

class AWidgetDefButton : public AWidgetDef {
public:
    WIDGET_KIND(Button)
};

class AWidgetDefLabel : public AWidgetDef {
public:
    WIDGET_KIND(Label)
};

class AWidgetDefStackPanel : public AWidgetDef {
public:
    WIDGET_KIND(StackPanel)
};

class AWidgetDefChoice : public AWidgetDef {
public:
    WIDGET_KIND(Choice)
};

class AWidgetDefReference : public AWidgetDef {
public:
    WIDGET_KIND(Reference)
};

class AWidgetDefVector2 : public AWidgetDef {
public:
    WIDGET_KIND(Vector2)
};

class AWidgetDefVector3 : public AWidgetDef {
public:
    WIDGET_KIND(Vector3)
};

class AWidgetDefVector4 : public AWidgetDef {
public:
    WIDGET_KIND(Vector4)
};

// The user interface defines the other values.
enum class AWidgetDefDependencyAction : std::int32_t { Default = 0 };

// A dependency between controls. The user interface evaluates it.
class AWidgetDefDependancy : public AWidgetDef {
public:
    WIDGET_KIND(Dependancy)

    AWidgetDefDependencyAction getElse() const { return m_else; }
    // Takes values other than Default too: the enumeration has std::int32_t as its fixed base, so
    // a cast from such a number is valid although no enumerator names it.
    void setElse(AWidgetDefDependencyAction value) { m_else = value; }
    bool getNot() const { return m_not; }
    void setNot(bool value) { m_not = value; }
    const AString& getOn() const { return m_on; }
    void setOn(const AString& on) { m_on = on; }
    // Refers to the member itself, so the next setRequires changes what a kept reference shows.
    const vmk::Set<AString>& getRequires() const { return m_requires; }
    // Copies the values into a temporary set before the member is assigned. The argument may
    // therefore be this object's own getRequires(); assigning from it directly would rely on the
    // set coping with itself as the source.
    void setRequires(const vmk::Set<AString>& values) { m_requires = vmk::Set<AString>(values); }

private:
    AWidgetDefDependencyAction m_else = AWidgetDefDependencyAction::Default;
    bool m_not = false;
    AString m_on;
    vmk::Set<AString> m_requires;
};
