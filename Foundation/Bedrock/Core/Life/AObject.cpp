#include "Bedrock/Core/Life/AObject.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

constinit ARuntimeClass
    AObject::classAObject({.runtimeName = "AObject", .size = sizeof(AObject), .mfcSchema = 0xFFFF});

namespace {

const ARuntimeClassInit g_init(&AObject::classAObject);

AString nameOf(const AObject* object, AString (ARuntimeClass::*name)() const) {
    return object ? (object->getRuntimeClass_()->*name)() : AString("<null>");
}

} // namespace

void AObject::dump(ADumpContext& dc) const { dc.printf("AObject of class %s\n", debugGetClassName()); }

AString AObject::getClassName() const { return nameOf(this, &ARuntimeClass::getName); }

AString AObject::getClassPersistentName() const { return nameOf(this, &ARuntimeClass::getPersistentName); }
