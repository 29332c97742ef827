// A persistent value that names a class. It is loaded as null if the archive does not describe the class, or
// the program does not have it.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"

class ClassDefinitionRef {
public:
    BEDROCK_PERSISTENT_VALUE(ClassDefinitionRef)

    constexpr ClassDefinitionRef(const ARuntimeClass* cls = nullptr) : m_ref(cls) {}

    const ARuntimeClass* classPtr() const { return m_ref; }
    friend bool operator==(const ClassDefinitionRef&, const ClassDefinitionRef&) = default;

private:
    const ARuntimeClass* m_ref;
};
