/*
 * Links providers of pixel rows into a chain in which each filter owns the inputs it reads from.
 * An input can be connected as it is or with a conversion put in front of it. Init then fixes size
 * and model once; the form without a model takes it from the input, which must be connected by
 * then. The stored model also marks the filter as initialised, and size and model cannot be read
 * before. Some questions about rows go on to a single input of the same size and otherwise get a
 * default answer.
 */
#include "Pictor/Pixels/ImageFilter.h"

#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

using enum FilterFailure;

[[noreturn]] void fail(FilterFailure failure) {
    const char* text = failure == NotInitialised  ? "Init has not been called"
                       : failure == NoInput       ? "No valid inputs"
                       : failure == TooManyInputs ? "Too many connected inputs"
                                                  : "Init has already been called";
    // Thrown as a pointer, so a handler has to catch a pointer; one that catches by reference does
    // not see it.
    throw new ImageFilterException(text, failure);
}

} // namespace

bool RowProviderInterface::columnRange(int& first, int& count) {
    first = 0;
    count = size().width;
    return true;
}

std::uint32_t RowProviderInterface::rowBytes() const {
    return alignedRowBytes(size().width, dataModel()->pixelSizeCode());
}

bool insertConversion(RowProviderPtr& provider, const DataModel& required) {
    if (!required.differs(*provider->dataModel())) return true;
    const auto* source = dynamic_cast<const ColorModelInterface*>(provider->dataModel());
    const auto* target = dynamic_cast<const ColorModelInterface*>(&required);
    if (!source || !target) return false;
    // The source is asked first, the target only when the source has no conversion. If neither has
    // one, provider stays as the caller passed it.
    if (source->canConvertTo(*target))
        provider = source->createConversionTo(*target, std::move(provider));
    else if (target->canConvertFrom(*source))
        provider = target->createConversionFrom(*source, std::move(provider));
    else
        return false;
    return provider != nullptr;
}

bool ImageFilter::addInput(RowProviderPtr& input, const DataModel& required) {
    if (!insertConversion(input, required)) return false;
    m_inputs.push_back(std::move(input));
    return true;
}

void ImageFilter::connectInput(RowProviderPtr input) { m_inputs.push_back(std::move(input)); }

void ImageFilter::init(const Size2i& size) {
    if (m_model) fail(AlreadyInitialised);
    // With several inputs there is no single model to take over. With none, input() below fails
    // with NoInput.
    if (m_inputs.size() > 1) fail(TooManyInputs);
    init(size, *input().dataModel());
}

void ImageFilter::init(const Size2i& size, const DataModel& model) {
    if (m_model) fail(AlreadyInitialised);
    // The clone frees the filter from the lifetime of the caller's model, which may belong to an
    // input.
    m_model = model.clone();
    m_size = size;
}

RowProviderInterface& ImageFilter::input(int index) const {
    // The index must be below the number of inputs.
    if (m_inputs.empty()) fail(NoInput);
    return *m_inputs[index];
}

Size2i ImageFilter::size() const {
    if (!m_model) fail(NotInitialised);
    return m_size;
}

const DataModel* ImageFilter::dataModel() const {
    if (!m_model) fail(NotInitialised);
    return m_model.get();
}

// Spans of the input hold for the output only while its columns are the input's.
RowProviderInterface* ImageFilter::inputOfSameSize() const {
    return m_inputs.size() == 1 && m_inputs[0]->size() == m_size ? m_inputs[0].get() : nullptr;
}

bool ImageFilter::queryFlag() const {
    const RowProviderInterface* source = inputOfSameSize();
    return source && source->queryFlag();
}

bool ImageFilter::columnRange(int& first, int& count) {
    // If a 200-pixel row is scaled to 100, a range of 150 to 199 from the input would lie outside
    // the output, so the full width is given instead.
    if (RowProviderInterface* source = inputOfSameSize()) return source->columnRange(first, count);
    first = 0;
    count = m_size.width;
    return true;
}

void ImageFilter::notify(int subject, int value) {
    if (m_inputs.size() == 1) m_inputs[0]->notify(subject, value);
}

int ImageFilter::queryCount() const {
    const RowProviderInterface* source = inputOfSameSize();
    return source ? source->queryCount() : 1;
}

void ImageFilter::keepPixelsOf(ImageRep& image, const Rectangle2i*) {
    // The rectangle is not handed on: each input gets null in its place.
    for (const auto& input : m_inputs) input->keepPixelsOf(image, nullptr);
}

bool ImageFilter::isValid() const {
    // The test for inputs is needed because all_of is true for an empty list.
    return m_model && !m_inputs.empty() &&
           std::all_of(m_inputs.begin(), m_inputs.end(), [](const auto& input) { return input->isValid(); });
}

void ImageFilter::convertPixel(ImagePixel& pixel) const {
    // The first input that is itself an ImageFilter takes the pixel, and later inputs are not
    // asked. Without such an input the pixel stays as it is.
    for (const auto& input : m_inputs)
        if (const auto* filter = dynamic_cast<const ImageFilter*>(input.get()))
            return filter->convertPixel(pixel);
}

} // namespace Pictor
