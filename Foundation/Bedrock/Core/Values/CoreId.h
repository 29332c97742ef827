// The number of a command or resource of the application's core, as menus, toolbars and journals use it.
#pragma once

#include "Bedrock/Core/Values/ResourceId.h"

class CoreId {
public:
    constexpr CoreId() = default;
    constexpr CoreId(const TCHAR*, int id) : m_id(id) {} // the name is for the reader of the table

    constexpr unsigned coreUInt() const { return unsigned(m_id); }
    void incrementCoreUInt() { m_id = int(coreUInt() + 1); }
    constexpr bool isValid() const { return m_id > 0; }

    constexpr bool isCustomMenu() const { return isWithin(6400, 6899); }
    constexpr bool isAPIToolbar() const { return isWithin(6900, 6999); }
    constexpr bool isDesignOptionCommand() const { return isWithin(33932, 34956); }
    constexpr bool isExternalCommand() const { return isWithin(35011, 35061); }

    ResourceId getCoreResourceId() const { return ResourceId(AString(), m_id); }
    AString getCoreString() const; // empty when there is none

    friend constexpr bool operator==(CoreId a, CoreId b) = default;
    friend constexpr bool operator<(CoreId a, CoreId b) { return a.coreUInt() < b.coreUInt(); }

private:
    constexpr bool isWithin(unsigned first, unsigned last) const {
        return coreUInt() >= first && coreUInt() <= last;
    }

    int m_id = -1;
};
