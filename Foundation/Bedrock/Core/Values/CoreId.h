// The number of a command or resource of the application's core, as menus, toolbars and journals use it.
#pragma once

#include "Bedrock/Core/Values/ResourceId.h"

class ARasterImage;
class CBitmap;

class CoreId {
public:
    static constexpr int FirstDesignOption = 33932;
    static constexpr int FirstExternalCommand = 35011;

    constexpr CoreId() = default;
    constexpr CoreId(const TCHAR*, int id) : m_id(id) {} // the name only documents the table

    constexpr unsigned coreUInt() const { return unsigned(m_id); }
    void incrementCoreUInt() { m_id = int(coreUInt() + 1); }
    constexpr bool isValid() const { return m_id > 0; }

    constexpr bool isCustomMenu() const { return isWithin(6400, 6899); }
    constexpr bool isAPIToolbar() const { return isWithin(6900, 6999); }
    constexpr bool isDesignOptionCommand() const { return isWithin(FirstDesignOption, 34956); }
    constexpr bool isExternalCommand() const { return isWithin(FirstExternalCommand, 35061); }

    ResourceId getCoreResourceId() const;
    AString getCoreString() const; // empty when there is none
    AString getCoreDescriptor() const;
    // As the loaders of ResourceSelector.
    bool loadCoreBitmap(CBitmap* bitmap) const;
    bool loadCoreTransparentBitmap(CBitmap* bitmap) const;
    bool loadCoreImage(ARasterImage* image) const;
    // Gives the name of the add-in behind an external command, a custom menu or an API toolbar. Returns false
    // for any other id. Main thread only.
    bool loadVirtualCoreString(CString* text) const;

    // Filled by Wiring.cpp; returns an empty name for an id that has no record.
    using AddInName = AString (*)(CoreId id);
    static AddInName s_addInName;

    friend constexpr bool operator==(CoreId a, CoreId b) = default;
    friend constexpr bool operator<(CoreId a, CoreId b) { return a.coreUInt() < b.coreUInt(); }

private:
    constexpr bool isWithin(unsigned first, unsigned last) const {
        return coreUInt() >= first && coreUInt() <= last;
    }

    int m_id = -1;
};
