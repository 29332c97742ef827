/*
 * Defines the family browser's schema and registers it through `ESSchemaBuilder`. Its single text
 * and its three lists share one runtime class, since an array field is described by the class of
 * its values.
 */
#include "Bedrock/ExtensibleStorage/ESSystemSchemas.h"

#include "Bedrock/ExtensibleStorage/ESFieldShape.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"

void ESSystemSchemas::buildFamilyBrowserSchema() {
    const ARuntimeClass* const string = AString::s_GetARunTimeClass();
    ESSchemaBuilder builder(s_familyBrowserSchema);
    builder.setSchemaName("FamilyBrowserStatus");
    builder.addSimpleField("UserNameField", string);
    builder.addSimpleField("IsInFavoritePage", esClassOf<bool>());
    builder.addArrayField("FamilyExpandStatusListField", string);
    builder.addArrayField("FavoriteListField", string);
    builder.addArrayField("FavoriteExpandStatusListField", string);
    builder.setReadAccessLevel(ESAccessLevel::Application);
    builder.setWriteAccessLevel(ESAccessLevel::Application);
    builder.setVendorId(s_vendorId);
    // At level Application the access hook gets this GUID to recognize the family browser by.
    builder.setApplicationGUID(s_familyBrowserApplication);
    builder.finish();
}
