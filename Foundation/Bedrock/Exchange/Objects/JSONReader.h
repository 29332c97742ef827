// Fills persistent objects from the JSON form that JSONWriter.h describes. The text may come from anywhere.
//
// A member that is missing, or is of another kind than its field, leaves the field as it is; only a pointer
// whose member is no object becomes null. A plain pointer to the document is set to `document`, and one to an
// element to the element that was entered last. Those that the text for an existing object does not mention
// stay, unless `document` is given or a pointer to an element is null, and one that was not set since
// `createObject` counts as null. A reference that names no object, names one of the wrong class, or would
// give an object two owners is reported, and leaves its pointer as it is. A set or map drops entries whose
// keys refer to no object, and all but the first of equal keys. One of pointers with a comparison of its own
// also drops a null, since it may compare what they lead to. The JSON value does not change.
//
// Reading throws InvalidOperationException for a "type" that is unknown or does not fit its pointer, and for
// nesting beyond `Document::s_maxDepth`. What was read into an existing object until then stays.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Exchange/Objects/JSONWriter.h"

class ADocument;

namespace JSON {

// If it is empty, an id is read as any other object.
using ElementIdReader = std::function<void(ElementId& id, Value& json)>;

// Takes an integer, and ignores anything else.
void defaultElementIdReader(ElementId& id, Value& json);

// Makes an object of the class that "type" names. Returns null if `json` is no object or the class is
// abstract.
Owner<AObject> fromJSON(Value& json, ADocument* document = nullptr,
                        ElementIdReader elementIdReader = defaultElementIdReader,
                        FieldFilter fieldFilter = shouldSerializeField);
// These two ignore the outermost "type", and do nothing for a null object.
void fromJSON(AObject* object, Value& json, ADocument* document = nullptr,
              ElementIdReader elementIdReader = defaultElementIdReader,
              FieldFilter fieldFilter = shouldSerializeField);
void fromJSON(void* address, const Reflection::Type& type, Value& json);

// The reverse of `getClassPersistentName`; null if there is no such class. Of schemas in conflict, it takes
// the definition that applies to `document`.
const ARuntimeClass* getClassByPersistentName(const char* name, ADocument* document = nullptr);

} // namespace JSON
