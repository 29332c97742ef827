// The kinds of resource that a descriptor can begin with: "Bitmap" in "Bitmap_Bedrock_Logo".
#pragma once

#include "Bedrock/Core/Text/AString.h"

// Which binding of a module's map holds resources of a type.
enum class ResourceTypeBehavior : std::int32_t { ResourceOnly = 0, NonLocalized = 1 };

class ResourceType {
public:
    // `systemType` is one of the RT_ constants, or 0 for a type that only names things.
    ResourceType(const AString& name, UINT systemType, ResourceTypeBehavior behavior)
        : m_name(name), m_systemType(systemType), m_behavior(behavior) {}

    const AString& name() const { return m_name; }
    UINT systemType() const { return m_systemType; }
    ResourceTypeBehavior behavior() const { return m_behavior; }

    // Returns the type of that name, in any letter case, or null.
    static const ResourceType* lookup(const AString& name);

private:
    AString m_name;
    UINT m_systemType;
    ResourceTypeBehavior m_behavior;
};
