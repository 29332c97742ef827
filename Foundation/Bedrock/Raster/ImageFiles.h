// Picture files for `ARasterImage`, read and written through the imaging library.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Raster/RasterEnums.h"
#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/StringBuffer.h"

#include <functional>
#include <optional>

namespace Pictor {
enum class CodecKind : int;
}

namespace Raster {

// Returns the result of `work`, or false if it throws an exception of the imaging library, of a file, or of
// the standard library.
bool succeeds(const std::function<bool()>& work);

Pictor::FileSpecifier specifierOf(const AString& path);
ImageFileFormat formatFromFileName(const AString& path); // see ImageFileFormat::None
std::optional<Pictor::CodecKind> codecKindOf(ImageFileFormat format);

// Whether `bytes`, the content of the file at `path`, are still recognised without that file's name and
// neighbors.
bool opensAlone(const Arr<char>& bytes, const AString& path);

// Returns rows of any RGB model as 8-bit pixels whose first byte is red, and other rows as they are. Throws
// PICTORException*.
Pictor::RowProviderPtr withRedFirst(Pictor::RowProviderPtr rows);

struct WriteOptions {
    ImageFileFormat format = ImageFileFormat::Png;
    std::optional<int> jpegQuality = {};
    bool compressesTiff = true;
    double dpiX = 0; // no resolution is written unless both are above 0
    double dpiY = 0;
};

// A failure leaves an existing file as it was. Links are followed, and access rights kept.
bool writeImageFile(Pictor::RowProviderPtr rows, const AString& path, const WriteOptions& options);
// Returns the bytes of such a file. They are empty after a failure, and always for TIFF, which needs a file.
Arr<char> encodeImage(Pictor::RowProviderPtr rows, const WriteOptions& options);

// A name in the folder for temporary files. The file is deleted with the object.
class TemporaryFile {
public:
    TemporaryFile();
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    const AString& path() const { return m_path; }
    // Creates the file, for its owner only. Throws CFileException*.
    void write(const Arr<char>& bytes) const;

private:
    AString m_path;
};

} // namespace Raster
