// Makes and destroys the objects of a sub-type. See registerInstantiator in MuxSeeder.h.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Mux/Objects/TypeGraph.h"

namespace Mux {

template <class T> class _Instantiator : public ReferenceableClass {
public:
    // Must not return null.
    virtual Owner<T> instantiate(SubType subType) = 0;
    // Called by MuxSeeder::dispose only, which deletes the object if it is left in `object`.
    virtual void destroy(SubType subType, Owner<T>& object) = 0;
};

// Makes default-constructed objects of class `Made`.
template <class T, class Made = T> class Instantiator : public _Instantiator<T> {
public:
    Owner<T> instantiate(SubType) override { return makeOwner<Made>(); }
    void destroy(SubType, Owner<T>& object) override { object.destroy(); }
};

} // namespace Mux
