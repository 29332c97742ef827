#include "Bedrock/ModelFiles/ModelIdentity.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

constinit const ModelIdentity ModelIdentity::invalidIdentity;
constinit const ModelIdentity ModelIdentity::identityForFileBasedModel(GUID{
    0xFACE0000, 0x1223, 0x3344, {0x44, 0x55, 0x55, 0x56, 0x66, 0x66, 0x63, 0x33}});
constinit const ModelIdentity ModelIdentity::identityForPre2013Model(GUID{
    0xFACE1111, 0x2012, 0x2012, {0x20, 0x12, 0x20, 0x12, 0x20, 0x12, 0x20, 0x12}});

BEDROCK_DEFINE_PERSISTENT(ModelIdentity, .schema = 1) { DD_ENTRY(m_identityGUID); }
