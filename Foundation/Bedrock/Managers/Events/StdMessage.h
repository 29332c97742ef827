// A message that is kept as a resource and up to three texts to insert. It becomes text when it is shown, in
// the language of that moment.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/ResourceId.h"

class StdMessage {
public:
    explicit StdMessage(const ResourceId& id) : m_resourceId(id) {}
    StdMessage(const ResourceId& id, const AString& arg1) : m_resourceId(id), m_arguments{arg1} {}
    StdMessage(const ResourceId& id, const AString& arg1, const AString& arg2)
        : m_resourceId(id), m_arguments{arg1, arg2} {}
    StdMessage(const ResourceId& id, const AString& arg1, const AString& arg2, const AString& arg3)
        : m_resourceId(id), m_arguments{arg1, arg2, arg3} {}

    AString getFormattedMessage() const;

protected:
    ResourceId getResourceId() const { return m_resourceId; }

private:
    ResourceId m_resourceId;
    Arr<AString> m_arguments;
};
