// How a class becomes persistent: one line in the class, and one line for each field in a source file.
//
//     // Wall.h
//     #include "Bedrock/Core/Life/AObject.h"
//     class Wall : public AObject {
//     public:
//         BEDROCK_PERSISTENT(Wall, AObject)       // or BEDROCK_PERSISTENT_VALUE(Wall): see Persistent.h
//     private:
//         AString m_name;
//         OwnerArr<Door> m_doors;
//         Level* m_level = nullptr;
//         Owner<Mesh> m_cachedMesh;
//         double m_height = 0;
//     };
//
//     // Wall.cpp
//     #include "Bedrock/Archive/Dictionary/DefinePersistent.h"
//     BEDROCK_DEFINE_PERSISTENT(Wall, .schema = 2) {
//         DD_ENTRY(m_name);
//         DD_ENTRY(m_doors);
//         DD_ENTRY(m_level);
//         DD_ENTRY(m_cachedMesh).nonsaved().noncopied();
//         DD_ENTRY(m_height);
//
//         // Schema 1 stored the height in inches, in another field.
//         dd.detached<int>("m_inches", [](Wall& wall, int& inches, const ClassUpgradeContext&) {
//             wall.m_height = inches / 12.0;
//         });
//     }
//
// The block is a member function of the class, with the `ClassDescription` `dd`, and runs once while the
// module loads. Types and offsets are deduced; FieldTraits.h lists the types that a field may have. The class
// needs a default constructor, which may be private, unless it is abstract.
//
// Files know the class by its bare name, without namespaces. If another class has that name, or the class is
// renamed, `.persistentName = "OtherWall"` beside `.schema` sets the name in files. A store refuses a class
// whose name there leads to another one. Older files that hold the class under its bare name still load, as
// long as no other class has taken the name and it has half of the fields that they list, or all of them if
// other classes had the name, too.
//
// Files match fields by name, so adding, removing and reordering fields needs no upgrade, but a renamed field
// loses its value unless `DD_ENTRY_AS` names the old one. A field that an older file lacks keeps the value
// that the constructor gave it. Fields are stored in the order of their declaration: put strings, containers
// and pointers first and plain values last, by falling alignment, so that the plain values are copied as one
// block.
#pragma once

#include "Bedrock/Archive/Dictionary/ClassDescription.h"
#include "Platform/System/ExitWatch.h"

struct PersistentOptions {
    int schema = 0;                       // raise it when the meaning of stored fields changes
    const char* persistentName = nullptr; // the name in files, if it is not the class's
};

// The arguments behind the class initialise `PersistentOptions`.
#define BEDROCK_DEFINE_PERSISTENT(Class, ...)                                                                \
    BEDROCK_DEFINE_CLASS_MEMBERS(Class, .persistentName = PersistentOptions{__VA_ARGS__}.persistentName,     \
                                 .size = sizeof(Class), .create = &Class::createObject,                      \
                                 .getBase = &Class::getBaseClass, .destroy = &Class::destroyObject)          \
    void* Class::createObject() { return DDImpl::ClassAccess<Class>::create(); }                             \
    void Class::destroyObject(void* object) { DDImpl::ClassAccess<Class>::destroy(object); }                 \
    const DDImpl::ClassRegistration Class::_init(&Class::_runtimeClass,                                      \
                                                 PersistentOptions{__VA_ARGS__}.schema,                      \
                                                 &DDImpl::ClassAccess<Class>::describe);                     \
    static const platform::ExitWatch BEDROCK_JOIN(g_exitWatch, __COUNTER__)(&Class::_init);                  \
    void Class::_describe([[maybe_unused]] ClassDescription<Class>& dd)

// Lists a member as a field. Returns `FieldOptions`.
#define DD_ENTRY(member) dd.field(#member, &RecordedClass::member)
// The same for a member that files know under another name.
#define DD_ENTRY_AS(member, storedName) dd.field(storedName, &RecordedClass::member)
