// What the program asks its modules.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Managers/Events/Events.h"

// Each module appends the parts that it gives a new facade.
class AddParts : public Event<AddParts, MutableEvent> {
public:
    static constexpr char s_name[] = "AddParts";
    OwnerArr<AObject> m_parts;
};

// The module that knows the part's class describes it.
class DescribePart : public Event<DescribePart, MutableEvent> {
public:
    static constexpr char s_name[] = "DescribePart";
    explicit DescribePart(const AObject& part) : m_part(part) {}

    const AObject& m_part;
    AString m_description;
};
