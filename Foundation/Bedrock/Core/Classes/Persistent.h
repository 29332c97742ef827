// The line by which a class declares that it has a run-time class record. It stands first in the public
// section, and brings the library's `operator new` along:
//
//     class Wall : public Element {
//     public:
//         BEDROCK_PERSISTENT(Wall, Element)
//
// The fields are listed in a source file: see Archive/Dictionary/DefinePersistent.h, which has a whole
// example. The named base class must lie at the start of the object, so it comes first among several.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"

class ARuntimeClass;
template <class T> class ClassDescription;

namespace DDImpl {
template <class T> struct ClassAccess;
class ClassRegistration;
} // namespace DDImpl

// A stored class that derives from `AObject`. A pointer to it may hold an object of any derived class.
#define BEDROCK_PERSISTENT(Class, Base)                                                                      \
    BEDROCK_RUNTIME_CLASS(Class, Base)                                                                       \
    BEDROCK_DICTIONARY_MEMBERS(Class)

// A stored class outside the family of `AObject`; the second argument, its persistent base class, is
// optional. A pointer to it is stored as pointing to exactly this class.
#define BEDROCK_PERSISTENT_VALUE(Class, ...)                                                                 \
    BEDROCK_CLASS_MEMBERS(Class, __VA_ARGS__)                                                                \
    const ARuntimeClass* getRuntimeClass_() const { return s_GetARunTimeClass(); }                           \
    BEDROCK_DICTIONARY_MEMBERS(Class)

// A class that derives from `AObject` and is known by its record, but is never stored.
// Its source file states BEDROCK_DEFINE_RUNTIME_CLASS (ARuntimeClass.h).
#define BEDROCK_RUNTIME_CLASS(Class, Base)                                                                   \
    BEDROCK_CLASS_MEMBERS(Class, Base)                                                                       \
    const ARuntimeClass* getRuntimeClass_() const override { return s_GetARunTimeClass(); }

// The pieces of the three above.

namespace DDImpl {
template <class Base = void> struct DeclaredBase {
    using Type = Base;
};
} // namespace DDImpl

#define BEDROCK_CLASS_MEMBERS(Class, ...)                                                                    \
    using RecordedClass = Class;                                                                             \
    using RecordedBase = DDImpl::DeclaredBase<__VA_ARGS__>::Type;                                            \
    static const ARuntimeClass* s_GetARunTimeClass();                                                        \
    static const ARuntimeClass* getBaseClass();                                                              \
    static const char* hasPersistentName(void*) { return nullptr; }                                          \
    static ARuntimeClass _runtimeClass;

#define BEDROCK_DICTIONARY_MEMBERS(Class)                                                                    \
    BEDROCK_CLASS_ALLOCATION                                                                                 \
    static void* createObject();                                                                             \
    static void destroyObject(void* object);                                                                 \
    static void _describe(ClassDescription<Class>& dd);                                                      \
    static const DDImpl::ClassRegistration _init;                                                            \
    friend struct DDImpl::ClassAccess<Class>;
