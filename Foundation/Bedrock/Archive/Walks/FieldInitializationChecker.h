// Warns of plain fields that a constructor has left unset, with their access paths. The object must come from
// `ARuntimeClass::createObject`, which fills its memory with 0xCD first; a char of that value is a false
// alarm.
#pragma once

#include "Bedrock/Archive/Walks/AccessPathMakingVisitor.h"

class FieldInitializationChecker : public AccessPathMakingVisitor {
public:
    void visitBasic(const ADDEntry* entry, void* const* value) override;
};
