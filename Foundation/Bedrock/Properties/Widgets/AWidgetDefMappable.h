// The kinds of widget whose property is either a plain value or driven by a connected asset, such as a
// texture.
#pragma once

#include "Bedrock/Properties/Assets/RenderingAsset.h"
#include "Bedrock/Properties/Widgets/AWidgetDefNumeric.h"

enum class AWidgetDefMappableChoice : std::int32_t { None = 0, SingleValue = 1, Connection = 2 };

class AWidgetDefMappable : public virtual AWidgetDef {
public:
    explicit AWidgetDefMappable(const AWidgetDef* parent = nullptr) { setParent(parent); }

    // Appends the choices that the user is offered. Null is ignored.
    virtual void getChoicesForUI(Arr<AWidgetDefMappableChoice>* choices) const;

    AWidgetDefMappableChoice getChoice() const { return m_choice; }
    // Choosing Connection makes the asset that the widget holds the property's first connection, in place of
    // the former one, and leaving it moves the first connection back; the edit scope is notified only when
    // one asset replaces another. Without a property, or a connection to leave, it warns and changes nothing.
    void setChoice(AWidgetDefMappableChoice choice);
    // Takes the asset in place of the one held or, while Connection is chosen, in place of the first
    // connection. Makes its definitions the first child. If there is no asset or no manager for it, it warns
    // and the caller keeps the asset.
    void registerConnection(Owner<RenderingAsset>& asset);

    bool getNoSingleValue() const { return m_noSingleValue; }
    void setNoSingleValue(bool noSingleValue) { m_noSingleValue = noSingleValue; }

private:
    AWidgetDefMappableChoice m_choice = AWidgetDefMappableChoice::SingleValue;
    bool m_noSingleValue = false;
    Owner<RenderingAsset> m_heldAsset;
    int m_otherConnections = 0; // that stayed when the first was taken; an undo may have brought that back
};

// Edits a Double3 or Double4 as a packed color (see APropertyArrays.h).
class AWidgetDefColorBase : public AWidgetDefMappable {
public:
    enum Option : unsigned { ColorOnly = 1, ImageOnly = 2, Bump = 4 };

    explicit AWidgetDefColorBase(const AWidgetDef* parent = nullptr) : AWidgetDefMappable(parent) {}

    void getChoicesForUI(Arr<AWidgetDefMappableChoice>* choices) const override;
    DWORD getValue() const;
    void setValue(DWORD color);

    const AString& getColorBook() const { return m_colorBook; }
    void setColorBook(const AString& colorBook) { m_colorBook = colorBook; }
    unsigned getOptions() const { return m_options; }
    // Changes only the bits of `mask`.
    void setOptions(unsigned value, unsigned mask) { m_options = (m_options & ~mask) | (value & mask); }
    bool getColorOnly() const { return m_options & ColorOnly; }
    bool getImageOnly() const { return m_options & ImageOnly; }
    bool getBump() const { return m_options & Bump; }

private:
    AString m_colorBook;
    unsigned m_options = 0;
};

class AWidgetDefColor : public AWidgetDefColorBase {
public:
    WIDGET_KIND(Color)
};

class AWidgetDefMappableColor : public AWidgetDefColor {
public:
    WIDGET_KIND(MappableColor)
};

class AWidgetDefMappableFloat : public AWidgetDefMappable, public AWidgetDefFloat {
public:
    WIDGET_KIND(MappableFloat)
};
