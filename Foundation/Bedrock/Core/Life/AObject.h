// The root of all classes whose objects can be stored and asked for their class at run time.
#pragma once

class ADumpContext;

// What is known of a class at run time. Constant-initialised, so that it is whole before any initialiser
// runs.
struct ARuntimeClass {
    const char* m_runtimeName = nullptr;
    ARuntimeClass* (*m_getBaseClass)() = nullptr;

    const char* getName() const { return m_runtimeName; }
};

class AObject {
public:
    virtual ~AObject() = default;
    virtual void dump(ADumpContext& dc) const;
    virtual ARuntimeClass* getRuntimeClass_() const { return s_GetARunTimeClass(); }

    static ARuntimeClass* s_GetARunTimeClass() { return &classAObject; }
    static ARuntimeClass classAObject;
};
