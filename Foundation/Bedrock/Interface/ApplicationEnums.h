// Public enumerations of the application's options: macro security and languages.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define APPLICATION_MACRO_OPTIONS_VALUES(VALUE) \
    VALUE(EnableMacros, 0) \
    VALUE(DisableMacros, 1)
// Defines the choices for macros and the interface languages as numbered, named values. The same
// name need not have the same number: EnableMacros is 0 for ApplicationMacroOptions and
// DocumentMacroOptions but 2 for UIDocumentMacroOptions, where 0 is Prompt, so convert between
// them by name and not by a cast. LanguageType::Unknown is -1 and has a name, so Enum::isValid
// accepts it; a zero-initialised language is English_USA.
PUBLIC_ENUM(ApplicationMacroOptions, APPLICATION_MACRO_OPTIONS_VALUES)
#undef APPLICATION_MACRO_OPTIONS_VALUES

#define DOCUMENT_MACRO_OPTIONS_VALUES(VALUE) \
    VALUE(EnableMacros, 0) \
    VALUE(DisableMacros, 1)
PUBLIC_ENUM(DocumentMacroOptions, DOCUMENT_MACRO_OPTIONS_VALUES)
#undef DOCUMENT_MACRO_OPTIONS_VALUES

#define UI_DOCUMENT_MACRO_OPTIONS_VALUES(VALUE) \
    VALUE(Prompt, 0) \
    VALUE(DisableMacros, 1) \
    VALUE(EnableMacros, 2)
PUBLIC_ENUM(UIDocumentMacroOptions, UI_DOCUMENT_MACRO_OPTIONS_VALUES)
#undef UI_DOCUMENT_MACRO_OPTIONS_VALUES

#define LANGUAGE_TYPE_VALUES(VALUE) \
    VALUE(Unknown, -1) \
    VALUE(English_USA, 0) \
    VALUE(German, 1) \
    VALUE(Spanish, 2) \
    VALUE(French, 3) \
    VALUE(Italian, 4) \
    VALUE(Dutch, 5) \
    VALUE(Chinese_Simplified, 6) \
    VALUE(Chinese_Traditional, 7) \
    VALUE(Japanese, 8) \
    VALUE(Korean, 9) \
    VALUE(Russian, 10) \
    VALUE(Czech, 11) \
    VALUE(Polish, 12) \
    VALUE(Hungarian, 13) \
    VALUE(Brazilian_Portuguese, 14) \
    VALUE(English_GB, 15)
PUBLIC_ENUM(LanguageType, LANGUAGE_TYPE_VALUES)
#undef LANGUAGE_TYPE_VALUES
// clang-format on
