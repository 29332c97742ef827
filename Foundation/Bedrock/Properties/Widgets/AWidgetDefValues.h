// The kinds of widget that edit a truth value, a string, a date or a time.
#pragma once

#include "Bedrock/Properties/Widgets/AWidgetDef.h"
#include "Platform/Values/OleDateTime.h"

class RenderingAssetManager;

class AWidgetDefBoolean : public AWidgetDef {
public:
    WIDGET_KIND(Boolean)

    bool getValue() const;
    void setValue(bool value);
};

class AWidgetDefText : public virtual AWidgetDef {
public:
    explicit AWidgetDefText(const AWidgetDef* parent = nullptr) { setParent(parent); }

    // Read and write the String property.
    virtual AString getValue() const;
    virtual void setValue(const AString& value);
};

class AWidgetDefString : public AWidgetDefText {
public:
    WIDGET_KIND(String)
};

class AWidgetDefName : public AWidgetDefText {
public:
    WIDGET_KIND(Name)
};

class AWidgetDefFileReference : public AWidgetDefText {
public:
    WIDGET_KIND(FileReference)

    const AString& getFilter() const { return m_filter; }
    void setFilter(const AString& filter) { m_filter = filter; }
    bool getShowBrowser() const { return m_showBrowser; }
    void setShowBrowser(bool showBrowser) { m_showBrowser = showBrowser; }

private:
    AString m_filter;
    bool m_showBrowser = true;
};

// Needs the manager that is registered as ".ZVQ". Without it, it warns, reads the path as stored, and stores
// nothing.
class AWidgetDefImageFileReference : public AWidgetDefFileReference {
public:
    WIDGET_KIND(ImageFileReference)

    // Returns the path as the manager resolves it, if that names a file or folder; else as it is stored.
    AString getValue() const override;
    void setValue(const AString& value) override;

private:
    static RenderingAssetManager* requireManager();
};

// Edits a Double3 as year, month and day.
class AWidgetDefDate : public AWidgetDef {
public:
    WIDGET_KIND(Date)

    COleDateTime getValue() const;
    void setValue(COleDateTime value);
};

class AWidgetDefTime : public AWidgetDef {
public:
    WIDGET_KIND(Time)

    COleDateTime getValue() const;
    void setValue(COleDateTime value);
};
