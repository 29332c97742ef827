// Which codec reads a file: first those that know its extension, then by content.
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"
#include "Platform/Base/Text.h"

#include <algorithm>
#include <optional>

namespace Pictor {

bool PICTORSession::isReadableFile(const FileSpecifier& file) const { return isReadableFileSpec(file); }

FileTest PICTORSession::findCodec(const FileSpecifier& file, ImageFormatCodec*& codec) const {
    codec = nullptr;
    if (file.kind() != FileSpecifier::file) return FileOfOtherFormat;
    std::u16string wide = splitFilePathW(file.path().wide()).extension;
    std::transform(wide.begin(), wide.end(), wide.begin(), foldCase);
    const std::string extension = StringBuffer(wide).utf8();

    // A codec that throws does not know the file.
    const auto test = [&](ImageFormatCodec& any) -> std::optional<FileTest> {
        try {
            return any.testFile(file, m_readArgument.get());
        } catch (PICTORException* exception) {
            const OwnedPictorException owned(exception);
            return {};
        }
    };
    for (ImageFormatCodec* const any : m_codecs) {
        const auto result = any->matchesExtension(extension.c_str()) ? test(*any) : std::nullopt;
        if (!result) continue;
        if (*result == FileOfOtherFormat) break;
        codec = any;
        return *result;
    }
    // Then by content: formats with a signature of their own go before those that take many a file for
    // theirs.
    const auto search = [&](bool isWeak, auto isWanted) {
        for (ImageFormatCodec* const any : m_codecs) {
            if (any->hasWeakSignature() != isWeak) continue;
            const auto result = test(*any);
            if (!result || !isWanted(*result)) continue;
            codec = any;
            return *result;
        }
        return FileOfOtherFormat;
    };
    FileTest result = search(false, [](FileTest answer) { return answer != FileOfOtherFormat; });
    if (!codec) result = search(true, [](FileTest answer) { return answer == FileReadable; });
    if (!codec) result = search(true, [](FileTest answer) { return answer == FileEncodingUnsupported; });
    return result;
}

} // namespace Pictor
