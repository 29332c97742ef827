// The root of the classes whose objects can be asked for their class at run time. A derived class states
// BEDROCK_PERSISTENT or BEDROCK_RUNTIME_CLASS (Core/Classes/Persistent.h).
#pragma once

#include "Bedrock/Core/Classes/ARuntimeClass.h"

class ADumpContext;

class AObject {
public:
    using RecordedClass = AObject;

    virtual ~AObject() = default;
    virtual void dump(ADumpContext& dc) const;
    virtual const ARuntimeClass* getRuntimeClass_() const { return s_GetARunTimeClass(); }

    bool isKindOf(const ARuntimeClass* cls) const { return getRuntimeClass_()->isDerivedFrom(cls); }
    // Both return "<null>" when called on a null pointer.
    AString getClassName() const;
    AString getClassPersistentName() const;
    const char* debugGetClassName() const { return getRuntimeClass_()->GetDebugName(); }

    static const ARuntimeClass* s_GetARunTimeClass() { return &classAObject; }
    static ARuntimeClass classAObject; // it has no table, so a bare AObject cannot be stored

protected:
    static const ARuntimeClass* getBaseClass() { return nullptr; }
};
