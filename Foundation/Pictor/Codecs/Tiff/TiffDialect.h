// Two codecs read TIFF files and share their property classes: the TIFF codec and the one for QB TIFF. Each
// has its own range of localized texts.
#pragma once

namespace Pictor {

enum class TiffDialect { Plain, QB };

// The id that a text of the TIFF codec has in the dialect.
constexpr int textIn(TiffDialect dialect, int plainText) {
    constexpr int firstPlainText = 14100, firstQBText = 23100;
    return dialect == TiffDialect::QB ? plainText - firstPlainText + firstQBText : plainText;
}

} // namespace Pictor
