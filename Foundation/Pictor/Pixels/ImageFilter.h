// A row provider that pulls its rows from others: the base of every conversion, scale, shear and clip. The
// constructor of a filter connects its inputs, then calls `init` once; the filter owns its inputs and its
// model.
#pragma once

#include "Pictor/Pixels/RowProvider.h"

#include <vector>

namespace Pictor {

// The side of a colour model that knows its conversions. A creation returns the filter, or the input itself
// when none is needed.
class ColorModelInterface {
public:
    virtual ~ColorModelInterface() = default;
    virtual bool canConvertTo(const ColorModelInterface& target) const = 0;
    virtual RowProviderPtr createConversionTo(const ColorModelInterface& target,
                                              RowProviderPtr input) const = 0;
    virtual bool canConvertFrom(const ColorModelInterface& source) const = 0;
    virtual RowProviderPtr createConversionFrom(const ColorModelInterface& source,
                                                RowProviderPtr input) const = 0;
};

// Puts the conversion to the required model behind the provider, when its model is another one. False when
// there is none: the provider then stays as it was.
bool insertConversion(RowProviderPtr& provider, const DataModel& required);

class ImageFilter : public RowProviderInterface {
public:
    Size2i size() const override;
    const DataModel* dataModel() const override;
    bool queryFlag() const override;
    bool columnRange(int& first, int& count) override;
    void notify(int subject, int value) override;
    int queryCount() const override;
    void keepPixelsOf(ImageRep& image, const Rectangle2i* target) override;
    bool isValid() const override;

    // Carries a pixel, given in the source's terms, down the chain: afterwards it is one of this filter's
    // output. Pixels that a conversion does not know pass it unchanged.
    virtual void convertPixel(ImagePixel& pixel) const;

protected:
    // Connects the input, converted to the required model. False when there is no conversion: the input then
    // stays the caller's.
    bool addInput(RowProviderPtr& input, const DataModel& required);
    void connectInput(RowProviderPtr input);

    // For a filter whose output has the model of its only input.
    void init(const Size2i& size);
    void init(const Size2i& size, const DataModel& model);

    RowProviderInterface& input(int index = 0) const;
    int inputCount() const { return static_cast<int>(m_inputs.size()); }

private:
    RowProviderInterface* inputOfSameSize() const;

    std::vector<RowProviderPtr> m_inputs;
    std::unique_ptr<DataModel> m_model;
    Size2i m_size;
};

} // namespace Pictor
