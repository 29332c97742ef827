// An ASCII grid is text of at least 1,024 bytes. Within those it has its header: keywords in any order and
// letter case, each followed by its value. A keyword may be shortened.
//
//     ncols, nrows            the size
//     cellsize                the side of a square cell
//     xllcorner, yllcorner    the outer corner of the lower-left cell; or else
//     xllcenter, yllcenter    its centre
//     NODATA_value            optional; -9999 without it
//
// The cells follow on the next line that does not begin with a word, row by row from the north. Any white
// space separates them, so a row need not be a line. One cell with a decimal point or an exponent makes all
// of them real.
#pragma once

#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

struct AAIGridDataSet : FrameDescription {
    // Whether the keywords are there; looks at no value.
    static bool testHeader(const BoundedReader& file);

    // Reads an integer grid to its end, to be sure of the type. A grid of nothing but no-data values is
    // refused.
    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    bool isFloat() const { return modelKind == ModelKind::Gray32f; }

    // Not a number where the header has something else.
    double xll = 0, yll = 0; // the outer corner
    double cellSize = 0;
    std::string noDataText = {}; // empty without the keyword
    std::uint64_t dataStart = 0;
};

} // namespace Pictor
