// A library that does its work through one object. The library exports a function that makes the object,
//
//     extern "C" ADynamicLinkObject* oznInit() { return new Importer; }
//
// and a holder loads the library and owns the object for as long as it lives.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"

class ADynamicLinkObject {
public:
    virtual ~ADynamicLinkObject() = default;
};

class ADynamicLinkObjectHolder {
public:
    // A library that does not load gives a warning, and a holder without an object.
    explicit ADynamicLinkObjectHolder(const AString& libraryName);
    ~ADynamicLinkObjectHolder();

    ADynamicLinkObject* getDynamicLinkObject() const { return m_object.get(); }

private:
    ADynamicLinkObjectHolder() = default;

    ADynamicLinkLibrary m_library;
    Owner<ADynamicLinkObject> m_object;
};
