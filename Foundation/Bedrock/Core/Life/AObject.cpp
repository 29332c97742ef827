#include "Bedrock/Core/Life/AObject.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

constinit ARuntimeClass AObject::classAObject = {"AObject", nullptr};

void AObject::dump(ADumpContext& dc) const {
    dc.printf("AObject of class %s\n", getRuntimeClass_()->getName());
}
