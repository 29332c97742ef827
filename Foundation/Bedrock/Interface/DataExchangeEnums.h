// Public enumerations of the data-exchange log.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define DATA_EXCHANGE_MESSAGE_ID_VALUES(VALUE) \
    VALUE(None, 0) \
    VALUE(UnitOfProgressCompleted, 1) \
    VALUE(ObjectCreated, 2) \
    VALUE(UnexpectedResult, 3) \
    VALUE(InvalidSourceObject, 4) \
    VALUE(InvalidDataSet, 5) \
    VALUE(GenericError, 6) \
    VALUE(ObjectNotSupported, 7) \
    VALUE(ObjectNotConverted, 8) \
    VALUE(InvalidRenderingStyle, 9) \
    VALUE(EmptyObject, 10)
// Defines the message kinds, severities and levels of detail of the log as numbered, named values.
// Severity rises with the number, from Info at 0 to FatalError at 3, and so does verbosity, so new
// rows should keep that order. A zero-initialised verbosity is Minimal; Default is 1.
PUBLIC_ENUM(DataExchangeMessageId, DATA_EXCHANGE_MESSAGE_ID_VALUES)
#undef DATA_EXCHANGE_MESSAGE_ID_VALUES

#define DATA_EXCHANGE_MESSAGE_SEVERITY_VALUES(VALUE) \
    VALUE(Info, 0) \
    VALUE(Warning, 1) \
    VALUE(Error, 2) \
    VALUE(FatalError, 3)
PUBLIC_ENUM(DataExchangeMessageSeverity, DATA_EXCHANGE_MESSAGE_SEVERITY_VALUES)
#undef DATA_EXCHANGE_MESSAGE_SEVERITY_VALUES

#define DATA_EXCHANGE_MESSAGE_VERBOSITY_VALUES(VALUE) \
    VALUE(Minimal, 0) \
    VALUE(Default, 1) \
    VALUE(Verbose, 2)
PUBLIC_ENUM(DataExchangeMessageVerbosity, DATA_EXCHANGE_MESSAGE_VERBOSITY_VALUES)
#undef DATA_EXCHANGE_MESSAGE_VERBOSITY_VALUES
// clang-format on
