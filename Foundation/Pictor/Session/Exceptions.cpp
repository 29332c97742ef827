/*
 * Gives each codec failure its standard English text and throws it as a FormatCodecException. The
 * destructors of the exception classes are defined here too, those of the listed classes by
 * expanding Exceptions.def.
 */
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

const char* standardText(CodecFailure failure) {
    switch (failure) {
    case CodecFailure::InvalidArgument:
        return "NULL parameter";
    case CodecFailure::PropertiesNotSet:
        return "Required Properties Not Set";
    case CodecFailure::InvalidRowDimensions:
        return "Invalid RowIterator dimensions";
    case CodecFailure::RowsMismatch:
        return "RowIterator-Set Parameters mismatch";
    // Two failures share this text, so a handler must compare `failure()` to tell them apart.
    case CodecFailure::ParametersMismatch:
    case CodecFailure::InvalidSize:
        return "Parameters Set mismatch";
    case CodecFailure::MultipleFrames:
        return "The format does not support multiple frames";
    case CodecFailure::InvalidParameter:
        return "Invalid parameter";
    case CodecFailure::InvalidBitsPerPixel:
        return "Invalid Bits Per Pixel";
    case CodecFailure::CorruptFile:
        return "Corrupt image file";
    case CodecFailure::Unsupported:
        break;
    }
    // Reached for Unsupported, and for any number cast to the enum that no case names.
    return "Unsupported data model type";
}

} // namespace

// Defined here, so that each class has its type information once, whichever library throws or catches.
PICTORException::~PICTORException() = default;
CodedException::~CodedException() = default;

// The header expands the same list to classes that only declare their destructors; this expansion
// supplies the definitions.
#define PICTOR_EXCEPTION(Name, Failure) Name::~Name() = default;
#include "Pictor/Session/Exceptions.def"
#undef PICTOR_EXCEPTION

void throwCodecFailure(CodecFailure failure) {
    throw new FormatCodecException(standardText(failure), failure);
}

} // namespace Pictor
