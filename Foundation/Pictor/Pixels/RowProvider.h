// Whatever delivers an image row by row, from the top: a file being read, a region of an image, a filter. A
// consumer sizes its buffer by `rowBytes` and calls `nextRow` as long as `rowsLeft` says.
//
// A row may consist of spans of valid pixels: `queryFlag` tells whether it does, `queryCount` how many the
// current row has, and `columnRange` takes the next of them.
#pragma once

#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Pixels/Geometry.h"

#include <memory>

namespace Pictor {

class DataBuffer;
class ImageRep;

class RowProviderInterface {
public:
    virtual ~RowProviderInterface() = default;

    // Writes the next row into the caller's buffer of at least `rowBytes` bytes.
    virtual void nextRow(DataBuffer& row) = 0;
    virtual int rowsLeft() const = 0;
    virtual Size2i size() const = 0;
    // The model of the delivered pixels; it belongs to the provider.
    virtual const DataModel* dataModel() const = 0;

    virtual bool queryFlag() const { return false; }
    // True when `first` and `count` are a valid span of the current row.
    virtual bool columnRange(int& first, int& count);
    // Advice for the source of a chain, which may ignore it.
    virtual void notify(int /*subject*/, int /*value*/) {}
    virtual int queryCount() const { return 1; }
    // The image is about to be written: a provider that reads from it goes on with the pixels it has now.
    // `target` is where the rows of this provider go themselves, one by one from the top; else it is null.
    virtual void keepPixelsOf(ImageRep& /*image*/, const Rectangle2i* /*target*/) {}

    virtual std::uint32_t rowBytes() const;
    virtual bool isValid() const { return true; }
};

// Every function that takes a provider owns it from the call on, also when it throws.
using RowProviderPtr = std::unique_ptr<RowProviderInterface>;

} // namespace Pictor
