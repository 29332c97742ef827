/*
 * Gives a tiled image its tiles and carries reads and writes of whole tiles to them. The
 * constructing methods settle a tiling policy, and `setUp` then builds the grid and records the
 * layout; a copy shares the grid of its source instead. Pixels come from rows decoded at once, or
 * stay in the file as pages of a paging system. Reads and writes of tiles hold the grid's lock for
 * their run. Reactors hear of a write after that lock has ended, either at once or through the
 * list that `notifyOfStoredTiles` empties.
 */
#include "Pictor/Images/TiledImage.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/SourcePaging.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

// 8388480 pixels, checked for images made from a descriptor before their tiles are counted.
constexpr int largestSide = 0x7FFF80;
// 16777216 tiles, for example 4096 rows of 4096 columns.
constexpr std::int64_t largestTileCount = 1 << 24;    // a gigabyte of records
// As many as 1024 by 1024 pixels; an image of exactly this size still counts as small.
constexpr std::int64_t smallestPagedImage = 0x100000; // pixels; smaller files are read whole

// Tiles are square, so both results may go into the same variable.
int sideOf(TilingPolicy tilingPolicy) {
    int side = 0;
    tileSizeForPolicy(tilingPolicy, side, side);
    return side;
}

// Rounds up, as a tile that is partly used is still needed: with a side of 64, 64 pixels take one
// tile and 65 take two. The sum is made in 64 bits so that it cannot overflow near the largest
// int.
int tilesFor(int pixels, int side) { return int((std::int64_t(pixels) + side - 1) / side); }

// Returns a policy that the model supports and that keeps the grid within `largestTileCount`, or
// throws. A policy chosen here passes the same tests as one that the caller named.
TilingPolicy checkedPolicy(TilingPolicy policy, const Size2i& size, const DataModel& model,
                           bool preferLarge) {
    if (policy == TilingPolicy::Choose || policy == TilingPolicy::ChooseAlso)
        policy = chooseTilingPolicy(size, model, preferLarge);
    if (!model.supportsTilingPolicy(policy))
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::TilingRefused);
    const int side = sideOf(policy);
    // With a side of 64, a square of 262144 pixels gives 4096 x 4096 tiles and just passes; one
    // more pixel of width adds a column and is refused.
    if (std::int64_t(tilesFor(size.height, side)) * tilesFor(size.width, side) > largestTileCount)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);
    return policy;
}

// A large image takes the tile size of its file, so that the tiles can stay there. Otherwise returns Choose.
TilingPolicy policyOfStoredTiles(const FileReadDescriptor& file) {
    using enum TilingPolicy;
    const DirectTileReadInterface* const reader = file.tileReader();
    if (!reader || std::int64_t(file.size().width) * file.size().height <= smallestPagedImage) return Choose;
    // The side must match exactly, since a page can stand for a tile only if both cover the same
    // pixels.
    for (const TilingPolicy policy : {Tiles64, Tiles128, Tiles256, Tiles512, Tiles1024})
        if (sideOf(policy) == reader->tileSize() && file.dataModel()->supportsTilingPolicy(policy))
            return policy;
    return Choose;
}

// Memory and paging file are taken in tiles of full width, so a tiny file of a very narrow image could take
// gigabytes.
bool wastesItsTiles(const Size2i& size, const DataModel& model, TilingPolicy policy) {
    // Both limits must be passed before an image is refused. With a side of 64 and 32 bits per
    // pixel, an image 1 pixel wide and 8000000 high takes 2048000000 bytes, 64 times its own
    // pixels, and is refused. At a width of 4 the ratio is exactly 16, and it passes.
    constexpr std::int64_t harmlessBytes = 256 << 20;
    constexpr std::int64_t worstRatio = 16;
    const std::int64_t side = sideOf(policy);
    const std::int64_t tilePixels = side * tilesFor(size.width, int(side)) * size.height;
    return tilePixels / 8 * model.bitsPerPixel() > harmlessBytes &&
           tilePixels > worstRatio * size.width * size.height;
}

// Decides whether the image holds on to its descriptor after construction. Without it, `read`
// composes from tiles, and neither a subsampling source nor a shared context can be had.
bool keepsSource(const FileReadDescriptor& source) {
    const SourceRetention retention = PICTORSession::instance().sourceRetention();
    return retention == SourceRetention::keep || (retention == SourceRetention::keepForReducedReads &&
                                                  source.accessKind() == AccessKind::SubSampling);
}

} // namespace

// The width proposes a policy first, and the height may then replace it with a smaller one. With
// `preferLarge`, the two largest policies are tried before the size is looked at.
TilingPolicy chooseTilingPolicy(const Size2i& size, const DataModel& model, bool preferLarge) {
    using enum TilingPolicy;
    const auto isAllowed = [&](TilingPolicy policy) { return model.supportsTilingPolicy(policy); };
    if (preferLarge)
        for (const TilingPolicy policy : {Tiles1024, Tiles512})
            if (isAllowed(policy)) return policy;
    // Tries the policies in ascending order and compares them as enum values, so their declared
    // order has to follow their size.
    const auto smallestThatHolds = [&](int pixels, TilingPolicy largest, TilingPolicy otherwise) {
        for (const TilingPolicy policy : {Tiles64, Tiles128, Tiles256, Tiles512, Tiles1024})
            if (policy <= largest && pixels <= sideOf(policy) && isAllowed(policy)) return policy;
        return otherwise;
    };

    // By the width: one tile, or many with little waste in the last.
    TilingPolicy byWidth = smallestThatHolds(size.width, Tiles1024, Choose);
    // Goes from large to small and takes the first whose last column is more than half used and
    // which needs enough columns. With a width of 3000, sides of 1024 and 512 give only 3 and 6
    // tiles; 256 gives 12 with 72 pixels of waste, and is taken.
    for (const TilingPolicy policy : {Tiles1024, Tiles512, Tiles256, Tiles128}) {
        if (byWidth != Choose) break;
        const int side = sideOf(policy);
        const int tiles = tilesFor(size.width, side);
        const std::int64_t waste = std::int64_t(tiles) * side - size.width;
        if (isAllowed(policy) && waste < side / 2 && (tiles == 1 || tiles >= (policy == Tiles128 ? 6 : 10)))
            byWidth = policy;
    }
    // Reached when no side fits well: a width of 1030 wastes 122 pixels even with tiles of 128,
    // which is more than the 63 allowed there.
    if (byWidth == Choose) byWidth = isAllowed(Tiles64) ? Tiles64 : model.defaultTilingPolicy();

    // A flat image would leave most of such tiles empty.
    if (size.height <= 64 && isAllowed(Tiles64)) return Tiles64;
    // Tiles that are more than half filled from top to bottom are good enough.
    if (size.height > sideOf(byWidth) / 2) return byWidth;
    // The height less one is rounded down to a multiple of 64 and then doubled. A height of 100
    // asks for 128 pixels, and 300 asks for 512. A height of 400 asks for 768, which no policy up
    // to Tiles512 holds, so the choice by width stands.
    return smallestThatHolds((size.height - 1) / 64 * 128, Tiles512, byWidth);
}

TiledImage::TiledImage() = default;

TiledImage::~TiledImage() {
    // Waits for a `constructCopy` in another thread, which holds this mutex shared while it takes
    // over the tiles.
    const std::lock_guard lock(m_lifeMutex);
    TiledImage::leaveSession();
}

void TiledImage::leaveSession() noexcept {
    // The shared context was made over this image's tiles, so it goes before they do. The
    // destructor runs these steps again on an image that has already left its session, so each
    // must bear being repeated.
    m_sharedContext.reset();
    ImageImp::leaveSession();
    m_grid.release();
    m_source.reset();
    m_size = {}; // nothing can be read any more
    m_constructed = false;
}

// --- construction

void TiledImage::setUp(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                       TilingPolicy tilingPolicy, PagingSystemInterface* source, PageVolume sourceVolume) {
    const int side = sideOf(tilingPolicy);
    // The model is cloned and the grid built before size, model and the constructed flag are set,
    // so an exception leaves the image unconstructed.
    auto ownModel = model.clone();
    // A line has the full width of a tile even in a narrower image. Without a page source, an
    // image 100 lines high with a side of 256 gets tiles of 100 lines.
    m_tileStride = int(alignedRowBytes(side, model.pixelSizeCode()));
    // An image that is lower than its tiles takes only its own lines. A page source delivers whole tiles.
    m_tileBytes = std::size_t(m_tileStride) * std::size_t(source ? side : std::min(side, size.height));
    m_grid.build(tilesFor(size.height, side), tilesFor(size.width, side), m_tileBytes, source, sourceVolume);
    m_tileSide = side;
    m_size = size;
    m_model = std::move(ownModel);
    m_clearColor = clearColor;
    m_constructed = true;
}

void TiledImage::constructBlank(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                                TilingPolicy tilingPolicy) {
    if (size.width < 1 || size.height < 1)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);
    tilingPolicy = checkedPolicy(tilingPolicy, size, model, false);
    // The bytes of the colour are later copied into tile buffers as they are, so its type must be
    // that of the pixels.
    if (clearColor.dataType != model.dataType())
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::WrongPixelType);
    setUp(size, model, clearColor, tilingPolicy);
}

void TiledImage::construct(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                           TilingPolicy tilingPolicy) {
    constructBlank(size, model, clearColor, tilingPolicy);
    // From here on `lockCell` and `unlockCell` do nothing, and `disableCellLocking` can no longer
    // change that. Reads and writes of whole tiles still take their locks.
    m_cellLocking = false;
    m_isCellLockingFixed = true;
}

void TiledImage::constructFromProvider(RowProviderPtr rows, Orientation orientation,
                                       TilingPolicy tilingPolicy) {
    const Size2i size = rows->size();
    const DataModel& model = *rows->dataModel();
    tilingPolicy = checkedPolicy(tilingPolicy, size, model, false);
    if (size.width < 1 || size.height < 1)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);
    setUp(orientedSize(size, orientation), model, ImagePixel(model.dataType()), tilingPolicy);
    // `setUp` has just set this flag; an exception or a cancelled decoding must not leave a
    // half-filled image that passes for complete.
    m_constructed = false; // until every row has come
    if (!decompose(std::move(rows), {0, 0}, orientation))
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::Cancelled);
    m_constructed = true;
    // `decompose` marks the image as modified, but these are the pixels of the source itself. Left
    // set, the flag would keep `read` from ever taking regions from the file.
    m_modified = false;
}

void TiledImage::constructFromDescriptor(const FileReadDescriptor& descriptor, TilingPolicy tilingPolicy,
                                         PagingMode pagingMode) {
    // The image works on a copy of its own, so the caller may close or change the descriptor. An
    // image from a stream gets none and later relies on its tiles alone.
    if (!descriptor.isFromStream()) m_source = std::make_unique<FileReadDescriptor>(descriptor);
    // The copy of a closed descriptor has no frame.
    if (m_source && m_source->frameIndex() < 0) m_source->selectFrame(std::max(descriptor.frameIndex(), 0));
    const FileReadDescriptor& file = m_source ? *m_source : descriptor;
    const DataModel* const model = file.dataModel();
    if (!model) throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::NoPixels);
    const Size2i size = file.size();
    if (size.width > largestSide || size.height > largestSide)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);
    // A policy named by the caller wins over the tile size of the file. If the file suggests none,
    // `checkedPolicy` still receives Choose and decides by size.
    if (tilingPolicy == TilingPolicy::Choose || tilingPolicy == TilingPolicy::ChooseAlso)
        tilingPolicy = policyOfStoredTiles(file);
    tilingPolicy = checkedPolicy(tilingPolicy, size, *model, file.supportsAccess(FrameAccess::SubSampling));
    if (wastesItsTiles(size, *model, tilingPolicy))
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);

    // Such files deliver a region faster than its tiles, except those whose tiles are the image's own.
    m_readsRegionsFromFile =
        file.orientation() == Orientation::TopLeft && file.supportsAccess(FrameAccess::SubSampling);
    // False means that nothing has been built yet, so all rows are decoded now.
    if (!constructFromPages(file, tilingPolicy, pagingMode)) {
        RowProviderPtr rows = file.createRowProvider();
        if (!rows)
            throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::NoPixels);
        constructFromProvider(std::move(rows), file.orientation(), tilingPolicy);
    }
    // Comes last because `file` may refer to this very descriptor.
    if (m_source && !keepsSource(*m_source)) m_source.reset();
}

// Leaves the tiles in the file when it can deliver them one by one.
bool TiledImage::constructFromPages(const FileReadDescriptor& file, TilingPolicy tilingPolicy,
                                    PagingMode pagingMode) {
    // Pages are not turned on their way into tiles, so other orientations have to go through the
    // row decomposer.
    if (file.isFromStream() || file.orientation() != Orientation::TopLeft) return false;
    PICTORSession& session = PICTORSession::instance();
    const Size2i size = file.size();
    const DataModel& model = *file.dataModel();
    const auto build = [&](SourcePagingSystem& system, PageSource& source) {
        setUp(size, model, ImagePixel(model.dataType()), tilingPolicy, &system, source.volume());
        return true;
    };

    const DirectTileReadInterface* const reader =
        session.directReadEnabled() && file.supportsAccess(FrameAccess::Tiles) ? file.tileReader() : nullptr;
    // The pages are then the image's own tiles, so a region gains nothing from being read past
    // them.
    if (reader && reader->tileSize() == sideOf(tilingPolicy)) {
        m_readsRegionsFromFile = false;
        DirectReadPagingSystem& system = session.directReadPagingSystem();
        return build(system, *system.createPageSource(file, tilingPolicy));
    }
    const bool isLarge = std::int64_t(size.width) * size.height > smallestPagedImage;
    // Without access to regions there is no way to fetch one page alone. Small images are decoded
    // at once even if the caller did not ask for it.
    if (pagingMode == PagingMode::ReadWhole || !isLarge || !file.supportsAccess(FrameAccess::Regions))
        return false;
    const bool stores =
        !file.supportsAccess(FrameAccess::SubSampling) && pagingMode != PagingMode::KeepInFile;
    DelayLoadPageSystem& system = session.delayLoadPageSystem();
    return build(system, *system.createPageSource(file, tilingPolicy, stores));
}

void TiledImage::constructCopy(ImageRep& other) {
    auto* const source = dynamic_cast<TiledImage*>(&other);
    if (!source)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::CannotCopy);
    // Must come before the tiles are shared, or the copy would miss what still waits in the cells
    // of writable contexts.
    source->releaseWritableContexts();
    // Shared, so that several threads may copy at once while the destructor waits for them all.
    const std::shared_lock isAlive(source->m_lifeMutex);
    m_grid.share(source->m_grid);
    // Handed on from copy to copy, so `refreshSharedImages` finds them all by comparing keys.
    m_sourceKey = source->m_sourceKey;
    m_model = source->m_model->clone();
    m_clearColor = source->m_clearColor;
    m_size = source->m_size;
    m_tileSide = source->m_tileSide;
    m_tileStride = source->m_tileStride;
    m_tileBytes = source->m_tileBytes;
    // A copy of a modified image must not read from the file either, since its pixels differ from
    // those there.
    m_modified = source->m_modified.load();
    m_constructed = source->m_constructed;
    // Keeps `leaveSourceFile` from closing the descriptor while it is being copied.
    const std::lock_guard lock(source->m_sourceMutex);
    if (!source->m_source) return;
    try {
        m_source = std::make_unique<FileReadDescriptor>(*source->m_source);
        m_readsRegionsFromFile = source->m_readsRegionsFromFile;
    } catch (PICTORException* failure) {
        const OwnedPictorException owned(failure); // the file is gone, and the tiles do without it
    }
}

// --- queries

int TiledImage::tileGrid(int& rows, int& columns) const {
    rows = m_grid.rows();
    columns = m_grid.columns();
    // Fits an int, as construction refuses more than 16777216 tiles.
    return rows * columns;
}

void TiledImage::setDataModel(const DataModel& model) {
    // The stored pixels are not converted, only read by another model, so stride and tile bytes
    // have to stay valid.
    if (!model.hasPixelSizeCode(m_model->pixelSizeCode()))
        throw new ImageException("TiledImage::setDataModel", ImageFailure::WrongModel);
    m_model = model.clone();
}

void TiledImage::setClearColor(const ImagePixel& color) {
    if (color.dataType != m_model->dataType())
        throw new ImageException("TiledImage::setClearColor", ImageFailure::WrongPixelType);
    m_clearColor = color;
}

bool TiledImage::disableCellLocking(bool disable) {
    if (!m_isCellLockingFixed) m_cellLocking = !disable;
    // Tells whether cells are lent without locks now, not whether the call changed anything. An
    // image made by `construct` returns true even when asked to enable locking.
    return !m_cellLocking;
}

void TiledImage::addReactor(ImageReactorInterface* reactor) {
    const std::lock_guard lock(m_reactors);
    m_reactors.add(reactor);
}

void TiledImage::removeReactor(ImageReactorInterface* reactor) {
    // Notifications hold the same lock, so this waits for one that runs in another thread.
    const std::lock_guard lock(m_reactors);
    m_reactors.remove(reactor);
}

// --- tiles

void TiledImage::lockCell(TilePosition position) const {
    // `unlockCell` tests the same flag, so the setting must not change while a cell is lent.
    if (m_cellLocking) m_grid.lock({position}, false);
}

void TiledImage::unlockCell(TilePosition position) const {
    if (m_cellLocking) m_grid.unlock({position}, false);
}

bool TiledImage::isBlank(TilePosition position) const {
    // The lock ends with the call; a caller that needs the answer to last must hold the tile
    // itself.
    const TileLock lock(m_grid, {position}, false);
    return m_grid.isBlank(position);
}

void TiledImage::readTiles(const TileRun& run, void* data) const {
    // Held until the blank tiles are filled as well. Otherwise a tile written in between would no
    // longer test as blank, and its buffer would keep whatever the caller had in it.
    const TileLock lock(m_grid, run, false);
    m_grid.read(run, data);
    for (int i = 0; i < run.count; ++i)
        if (m_grid.isBlank(run.at(i)))
            fillWithClearColor(static_cast<char*>(data) + std::size_t(i) * m_tileBytes, m_tileBytes);
}

void TiledImage::storeTiles(const TileRun& run, const void* data) {
    // Set before any tile changes, so `read` stops using the file before the two can differ.
    m_modified = true;
    const TileLock lock(m_grid, run, true);
    m_grid.write(run, data);
}

void TiledImage::writeTiles(const TileRun& run, const void* data) {
    // The lock has ended when this returns, so a reactor may read the new tiles.
    storeTiles(run, data);
    notifyReactors(run);
}

void TiledImage::storeTile(TilePosition position, const void* data) {
    storeTiles({position}, data);
    const std::lock_guard lock(m_storedMutex);
    // Added only after the tile is written, so whoever takes the list reports finished tiles.
    m_stored.push_back(position);
}

void TiledImage::notifyOfStoredTiles() {
    const std::lock_guard untilAllAreNotified(m_reactors); // also by another thread that has taken the list
    std::vector<TilePosition> stored;
    {
        // Held just for the swap, so that writers can go on adding tiles while reactors run.
        const std::lock_guard lock(m_storedMutex);
        stored.swap(m_stored);
    }
    // Takes the lock of the reactors a second time in this thread, so that lock has to be
    // recursive.
    for (const TilePosition position : stored) notifyReactors({position});
}

void TiledImage::notifyReactors(const TileRun& run) {
    const std::lock_guard lock(m_reactors);
    m_reactors.forEach([&](ImageReactorInterface& reactor) {
        for (int i = 0; i < run.count; ++i) reactor.tileModified(run.at(i).row, run.at(i).column);
    });
}

void TiledImage::readTileRow(int row, int firstColumn, int count, void* data) const {
    readTiles({{row, firstColumn}, count}, data);
}

void TiledImage::readTileColumn(int column, int firstRow, int count, void* data) const {
    // The last value makes the run go downwards: column 5 from row 2 with a count of 3 covers rows
    // 2, 3 and 4.
    readTiles({{firstRow, column}, count, true}, data);
}

void TiledImage::writeTileRow(int row, int firstColumn, int count, const void* data) {
    writeTiles({{row, firstColumn}, count}, data);
}

void TiledImage::writeTileColumn(int column, int firstRow, int count, const void* data) {
    writeTiles({{firstRow, column}, count, true}, data);
}

} // namespace Pictor
