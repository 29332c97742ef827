// The policy under which an appearance asset is edited. Other modules implement it, and link an asset to it
// with `AProperty::setIsEditable`. Properties hold it weakly: once it is destroyed they are outside any
// scope.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Text/AString.h"

class AProperty;
class RenderingAsset;

class AppearanceAssetEditScopeInterface : public AObject, public ReferenceableClass {
public:
    // Returns whether `connectNewAsset` can make an asset of this schema.
    virtual bool validateSchemaIdentifier(AString /*schema*/) const { return false; }
    // Judges a copy of an asset in which a change has been made. The copy is destroyed after the call.
    virtual bool validateRenderingAsset(RenderingAsset* /*trial*/) const { return false; }
    // Report that a connected asset has entered or left the scope. Its property keeps owning it. `asset` is
    // null for a connected property that is no asset.
    virtual void attachAsset(RenderingAsset* asset) = 0;
    virtual void detachAsset(RenderingAsset* asset) = 0;
    // Returns the asset that the property belongs to. With null the property is neither editable nor valid.
    virtual RenderingAsset* getOwningAsset(const AProperty* property) = 0;
    // Makes an asset of the schema and connects it to the property.
    virtual void connectNewAsset(AProperty* property, AString schema) = 0;
    virtual bool isPropertyEditable(const RenderingAsset* /*owner*/, const AProperty* /*property*/) const {
        return false;
    }
};
