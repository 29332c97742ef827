// The image that the library decodes or creates: a grid of square tiles, each kept in a paging system until
// somebody reads it. Row composers and decomposers read and write it a band of tiles at a time; everybody
// else comes through `Image`, `read` and `paste`.
#pragma once

#include "Pictor/Images/ImageRep.h"
#include "Pictor/Images/TileGrid.h"

#include <atomic>
#include <shared_mutex>

namespace Pictor {

class TiledImage : public ImageImp {
public:
    TiledImage();
    ~TiledImage() override;

    // One of these makes a new image complete. They throw ImageConstructionException* and leave it
    // unconstructed.
    void constructFromDescriptor(const FileReadDescriptor&, TilingPolicy tilingPolicy, PagingMode pagingMode);
    void constructFromProvider(RowProviderPtr, Orientation orientation, TilingPolicy tilingPolicy);
    void constructBlank(const Size2i&, const DataModel&, const ImagePixel& clearColor,
                        TilingPolicy tilingPolicy);
    // For an image that only one thread ever uses: its cells are lent without locks.
    void construct(const Size2i&, const DataModel&, const ImagePixel& clearColor, TilingPolicy tilingPolicy);
    void constructCopy(ImageRep&);

    Size2i size() const override { return m_size; }
    int tileGrid(int& rows, int& columns) const override;
    Size2i tileSize() const override { return {m_tileSide, m_tileSide}; }
    const DataModel* dataModel() const override { return m_model.get(); }
    void setDataModel(const DataModel&) override;
    FileReadDescriptor* sourceDescriptor() const override { return m_source.get(); }
    const ImagePixel& clearColor() const override { return m_clearColor; }
    void setClearColor(const ImagePixel&) override;
    bool isConstructed() const override { return m_constructed; }
    bool isModified() const override { return m_modified; }
    bool isSameImage(const ImageRep&) const override { return false; }

    RowProviderPtr read(const Size2i& size, const Size2i& origin,
                        Orientation orientation = Orientation::TopLeft) override;
    void clear() override;
    void paste(RowProviderPtr, const Size2i& position, bool transparent) override;
    void blend(RowProviderPtr, const Size2i& position, unsigned opacity, bool transparent) override;
    void pasteOriented(RowProviderPtr, const Size2i& position) override;
    void pasteRegion(RowProviderPtr, const Size2i& position, Orientation orientation);

    void addReactor(ImageReactorInterface*) override;
    void removeReactor(ImageReactorInterface*) override;
    bool disableCellLocking(bool disable) override;

    void leaveSession() noexcept override;

    // Brings what was written through contexts into the image.
    void releaseWritableContexts();

    // A descriptor of the caller's own on the image's file, if that delivers reduced sizes and still holds
    // the image's pixels; null otherwise.
    std::unique_ptr<FileReadDescriptor> openSubSamplingSource() const;

    // A read-only context over the whole image that keeps many tiles, for an image whose tiles are otherwise
    // decoded anew for each context. It is the caller's until `turn` ends. Null for other images, and once
    // the image has been modified.
    ImageContext* sharedContext(std::unique_lock<std::recursive_mutex>& turn);

    // --- whole tiles, in buffers laid end to end
    std::size_t tileBytes() const { return m_tileBytes; }
    // Bytes of one line of a tile.
    int tileStride() const { return m_tileStride; }
    TilePosition tileIndexOf(int y, int x) const { return {y / m_tileSide, x / m_tileSide}; }
    // Tiles are read and written whole: a reader gets a tile as it was before a write or after it.
    void readTileRow(int row, int firstColumn, int count, void* data) const;
    void readTileColumn(int column, int firstRow, int count, void* data) const;
    void writeTileRow(int row, int firstColumn, int count, const void* data);
    void writeTileColumn(int column, int firstRow, int count, const void* data);
    void writeTile(TilePosition position, const void* data) {
        writeTileRow(position.row, position.column, 1, data);
    }
    // For writers that hold a lock: it notifies no reactor, as these may read the image. That is done by the
    // next `notifyOfStoredTiles`, without the lock.
    void storeTile(TilePosition position, const void* data);
    void notifyOfStoredTiles();
    // A blank tile has no pixels of its own: it reads as the clear colour.
    bool isBlank(TilePosition) const;
    void fillWithClearColor(void* buffer, std::size_t bytes) const;
    // Keeps writers off a tile until `unlockCell`.
    void lockCell(TilePosition) const;
    void unlockCell(TilePosition) const;

    // Moves the tiles of the image and its copies off their file. An image that was opened separately still
    // needs it.
    static void refreshSharedImages(TiledImage&);

private:
    void setUp(const Size2i&, const DataModel&, const ImagePixel& clearColor, TilingPolicy tilingPolicy,
               PagingSystemInterface* source = nullptr, PageVolume sourceVolume = 0);
    bool constructFromPages(const FileReadDescriptor&, TilingPolicy tilingPolicy, PagingMode pagingMode);
    void readTiles(const TileRun&, void* data) const;
    void writeTiles(const TileRun&, const void* data);
    void storeTiles(const TileRun&, const void* data);
    void notifyReactors(const TileRun&);
    // Returns false if the session's progress callback stopped it.
    bool decompose(RowProviderPtr, const Size2i& position, Orientation orientation);
    void leaveSourceFile();

    mutable TileGrid m_grid;
    const void* m_sourceKey = this; // equal for images whose pixels came from one place
    std::unique_ptr<FileReadDescriptor> m_source;
    std::unique_ptr<DataModel> m_model;
    ImagePixel m_clearColor;
    Size2i m_size;
    int m_tileSide = 0;
    int m_tileStride = 0;
    std::size_t m_tileBytes = 0;
    bool m_readsRegionsFromFile = false; // until the first write
    std::atomic<bool> m_modified = false;
    bool m_constructed = false;
    bool m_cellLocking = true;
    bool m_isCellLockingFixed = false;
    mutable std::shared_mutex
        m_lifeMutex; // held by whoever copies the image, so that it does not go meanwhile
    mutable std::mutex m_sourceMutex;
    SlotTable<ImageReactorInterface> m_reactors;
    std::mutex m_storedMutex;
    std::vector<TilePosition> m_stored;        // tiles of which no reactor has been notified
    std::recursive_mutex m_sharedContextMutex; // who reports its progress may draw the image again
    std::unique_ptr<ImageContext> m_sharedContext;
};

// The policy for an image of this size; large tiles first for files that deliver reduced sizes.
TilingPolicy chooseTilingPolicy(const Size2i&, const DataModel&, bool preferLarge);

} // namespace Pictor
