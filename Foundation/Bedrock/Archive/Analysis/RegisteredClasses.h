#pragma once

#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include <vector>

// Returns every class of the registry, newest first.
inline std::vector<const ARuntimeClass*> registeredClasses() {
    std::vector<const ARuntimeClass*> classes;
    for (auto* cls = ARuntimeClass::getNewestARuntimeClass(); cls; cls = cls->getNextARuntimeClass())
        classes.push_back(cls);
    return classes;
}
