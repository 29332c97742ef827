/*
 * Passes one boolean from a journal record to the global setting for the result order of
 * circXLine2d. Creating a new record resets that setting to false.
 */
#include "Bedrock/Geometry/Planar/UseOldCircXLine2dOrderingConventionDirective.h"

#include "Bedrock/Geometry/Planar/Intersections2d.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"

using Directive = UseOldCircXLine2dOrderingConventionDirective;

JournalDataClass Directive::s_class(
    [] {
        useOldCircXLine2dOrdering(false); // the value of the new record
        return newJournalData<Directive>();
    },
    "UseOldCircXLine2dOrderingConvention", "0.0u", /*isBlocking=*/true, /*isDirective=*/true,
    /*thirdFlag=*/true);

void Directive::serialize(JournalEntryWrapper& entry) {
    // The base call comes first because publish() passes on boolValue(), which reading the entry
    // may change.
    JournalDataBool::serialize(entry);
    publish();
}

void Directive::publish() const {
    if (this == s_class.dataFromFile()) useOldCircXLine2dOrdering(boolValue());
}
