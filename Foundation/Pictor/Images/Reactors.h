// Remembers which tiles of an image others have written, for whoever keeps copies of them.
#pragma once

#include "Pictor/Images/ImageRep.h"

#include <atomic>
#include <memory>

namespace Pictor {

class TileModifiedReactor : public ImageReactorInterface {
public:
    // Registers with the image until it is deleted or detached.
    explicit TileModifiedReactor(ImageRep&);
    ~TileModifiedReactor() override { detach(); }
    TileModifiedReactor(const TileModifiedReactor&) = delete;
    TileModifiedReactor& operator=(const TileModifiedReactor&) = delete;
    void detach() noexcept;

    void tileModified(int tileRow, int tileColumn) override { flag(tileRow, tileColumn) = true; }
    bool isModified(int tileRow, int tileColumn) const { return flag(tileRow, tileColumn); }
    void forget(int tileRow, int tileColumn) { flag(tileRow, tileColumn) = false; }

private:
    std::atomic<bool>& flag(int tileRow, int tileColumn) const {
        return m_flags[std::size_t(tileRow) * std::size_t(m_columns) + std::size_t(tileColumn)];
    }

    ImageRep* m_image;
    int m_columns = 0;
    std::unique_ptr<std::atomic<bool>[]> m_flags;
};

} // namespace Pictor
