/*
 * Lists the GUID as the persistent member of a project identity, under schema 1.
 */
#include "Bedrock/ModelFiles/ProjectIdentity.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(ProjectIdentity, .schema = 1) {
    DD_ENTRY(m_guid);
    dd.allowMultipleBlobs();
}
