/*
 * Keeps one flag per tile of an image, set when the image reports that tile as written.
 */
#include "Pictor/Images/Reactors.h"

namespace Pictor {

TileModifiedReactor::TileModifiedReactor(ImageRep& image) : m_image(&image) {
    int rows = 0;
    const int count = image.tileGrid(rows, m_columns);
    m_flags = std::make_unique<std::atomic<bool>[]>(std::size_t(count));
    // Registered last, when the flags exist, because the image may report tiles from now on.
    image.addReactor(this);
}

void TileModifiedReactor::detach() noexcept {
    if (m_image) m_image->removeReactor(this);
    m_image = nullptr;
}

} // namespace Pictor
