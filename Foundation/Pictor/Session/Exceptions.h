// What the imaging library throws: always a pointer to an object made with `new`, which the handler owns.
// Catch `PICTORException*` for every failure of the library; `failure()` tells those of one class apart.
//
//     try {
//         const FileReadDescriptor file(specifier);
//     } catch (FileDescriptorException* exception) {
//         const OwnedPictorException owned(exception);
//         return exception->failure() == DescriptorFailure::NoCodec ? UnknownFormat : Unreadable;
//     }
#pragma once

#include "Pictor/Session/StringBuffer.h"

#include <memory>

namespace Pictor {

class PICTORException {
public:
    PICTORException() = default;
    explicit PICTORException(const StringBuffer& message) : m_message(message) {}
    virtual ~PICTORException();
    const StringBuffer& message() const { return m_message; }

private:
    StringBuffer m_message;
};

// Takes over a caught exception on the first line of its handler. Call `release` before throwing it on.
using OwnedPictorException = std::unique_ptr<PICTORException>;

// The base of the classes below. `code` is the number of their `failure()`, for logs and messages.
class CodedException : public PICTORException {
public:
    ~CodedException() override;
    unsigned code() const { return m_code; }

protected:
    CodedException(const StringBuffer& message, unsigned code) : PICTORException(message), m_code(code) {}

private:
    unsigned m_code;
};

enum class SettingsFailure : unsigned { ImagesExist = 0, NoSession = 2 };

enum class SystemFailure : unsigned { InvalidPageVolume = 2, PagingFilesFull = 3, PagingTransferFailed = 4 };

enum class FileIOFailure : unsigned { WriteFailed = 5 };

enum class FilterFailure : unsigned {
    NotInitialised = 0,
    NoInput = 1,
    WrongModel = 2, // the input cannot be had in the model that the filter works on
    TooManyInputs = 3,
    AlreadyInitialised = 4,
};

enum class PaletteFailure : unsigned { InvalidEntries = 0 };

enum class ImageFailure : unsigned {
    RegionOutside = 0,
    WrongModel = 1,
    NoReactors = 2,
    CannotBlend = 3,
    WrongPixelType = 4,
    NotConstructed = 5,
    SourceUnreadable = 7, // the file that the tiles lie in no longer delivers them
};

enum class ConstructionFailure : unsigned {
    TilingRefused = 0,  // by the model
    WrongPixelType = 1, // of the clear color
    InvalidSize = 2,
    CannotCopy = 3,
    BufferTooSmall = 5,
    StrideTooSmall = 6,
    NoPixels = 7,  // or no model
    Cancelled = 8, // by the session's progress callback
};

enum class ContextFailure : unsigned { TileAlreadyHeld = 0, ReadOnly = 1, OutOfBounds = 2 };

enum class DescriptorFailure : unsigned {
    CannotOpen = 0,   // the codec cannot open the file or its frame
    NoStreams = 1,    // the codec does not read streams
    InvalidFrame = 3, // also: a descriptor on a stream was copied
    NoCodec = 4,      // no codec reads the file, or the chosen one cannot write to the output
};

// `throwCodecFailure` throws these with their standard texts.
enum class CodecFailure : unsigned {
    InvalidArgument = 0,
    PropertiesNotSet = 1,
    InvalidRowDimensions = 2,
    RowsMismatch = 3,       // the rows are not those that the frame describes
    ParametersMismatch = 4, // model kind, depth, size and palette do not go together
    MultipleFrames = 5,
    InvalidParameter = 6, // a model kind or a palette that the format does not have
    InvalidBitsPerPixel = 7,
    CorruptFile = 8,
    InvalidSize = 9,
    Unsupported = 10,
};

#define PICTOR_EXCEPTION(Name, Failure)                                                                      \
    class Name : public CodedException {                                                                     \
    public:                                                                                                  \
        Name(const StringBuffer& message, Failure failure) : CodedException(message, unsigned(failure)) {}   \
        Name(const char* message, Failure failure) : Name(AsciiStringBuffer(message), failure) {}            \
        ~Name() override;                                                                                    \
        Failure failure() const { return Failure(code()); }                                                  \
    };
#include "Pictor/Session/Exceptions.def"
#undef PICTOR_EXCEPTION

// Throws FormatCodecException* with the standard text of the failure, for example "Invalid Bits Per Pixel".
[[noreturn]] void throwCodecFailure(CodecFailure failure);

} // namespace Pictor
