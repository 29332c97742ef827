#include "Pictor/Images/TiledImage.h"

#include "Pictor/Codecs/CodecInterfaces.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/SourcePaging.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr int largestSide = 0x7FFF80;
constexpr std::int64_t largestTileCount = 1 << 24;    // a gigabyte of records
constexpr std::int64_t smallestPagedImage = 0x100000; // pixels; smaller files are read whole

int sideOf(unsigned tilingPolicy) {
    int side = 0;
    tileSizeForPolicy(int(tilingPolicy), side, side);
    return side;
}

int tilesFor(int pixels, int side) { return int((std::int64_t(pixels) + side - 1) / side); }

unsigned checkedPolicy(unsigned policy, const Size2i& size, const DataModel& model, bool preferLarge) {
    if (policy == 5 || policy == 6) policy = chooseTilingPolicy(size, model, preferLarge);
    if (!model.supportsTilingPolicy(int(policy)))
        throw new ImageConstructionException("TiledImage::construct", 0);
    const int side = sideOf(policy);
    if (std::int64_t(tilesFor(size.height, side)) * tilesFor(size.width, side) > largestTileCount)
        throw new ImageConstructionException("TiledImage::construct", 2);
    return policy;
}

bool keepsSource(const FileReadDescriptor& source) {
    const int retention = PICTORSession::instance().sourceRetention();
    return retention == int(SourceRetention::keep) ||
           (retention == int(SourceRetention::keepForReducedReads) && source.accessKind() == 2);
}

} // namespace

unsigned chooseTilingPolicy(const Size2i& size, const DataModel& model, bool preferLarge) {
    const auto isAllowed = [&](int policy) { return model.supportsTilingPolicy(policy); };
    if (preferLarge)
        for (const int policy : {4, 3})
            if (isAllowed(policy)) return unsigned(policy);
    const auto smallestThatHolds = [&](int pixels, int last, int otherwise) {
        for (int policy = 0; policy <= last; ++policy)
            if (pixels <= sideOf(unsigned(policy)) && isAllowed(policy)) return policy;
        return otherwise;
    };

    // By the width: one tile, or many with little waste in the last.
    int byWidth = smallestThatHolds(size.width, 4, -1);
    for (int policy = 4; byWidth < 0 && policy > 0; --policy) {
        const int side = sideOf(unsigned(policy));
        const int tiles = tilesFor(size.width, side);
        const std::int64_t waste = std::int64_t(tiles) * side - size.width;
        if (isAllowed(policy) && waste < side / 2 && (tiles == 1 || tiles >= (policy == 1 ? 6 : 10)))
            byWidth = policy;
    }
    if (byWidth < 0) byWidth = isAllowed(0) ? 0 : model.defaultTilingPolicy();

    // A flat image would leave most of such tiles empty.
    if (size.height <= 64 && isAllowed(0)) return 0;
    if (size.height > sideOf(unsigned(byWidth)) / 2) return unsigned(byWidth);
    return unsigned(smallestThatHolds((size.height - 1) / 64 * 128, 3, byWidth));
}

TiledImage::TiledImage() = default;

TiledImage::~TiledImage() {
    const std::lock_guard lock(m_lifeMutex);
    TiledImage::leaveSession();
}

void TiledImage::leaveSession() noexcept {
    m_sharedContext.reset();
    ImageImp::leaveSession();
    m_grid.release();
    m_source.reset();
}

// --- construction

void TiledImage::setUp(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                       unsigned tilingPolicy, PagingSystemInterface* source, PageVolume sourceVolume) {
    const int side = sideOf(tilingPolicy);
    auto ownModel = model.clone();
    m_tileStride = int(alignedRowBytes(side, model.pixelSizeCode()));
    m_tileBytes = std::size_t(m_tileStride) * std::size_t(side);
    m_grid.build(tilesFor(size.height, side), tilesFor(size.width, side), m_tileBytes, source, sourceVolume);
    m_tileSide = side;
    m_size = size;
    m_model = std::move(ownModel);
    m_clearColor = clearColor;
    m_constructed = true;
}

void TiledImage::constructBlank(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                                unsigned tilingPolicy) {
    if (size.width < 1 || size.height < 1) throw new ImageConstructionException("TiledImage::construct", 2);
    tilingPolicy = checkedPolicy(tilingPolicy, size, model, false);
    if (clearColor.dataType != model.dataType())
        throw new ImageConstructionException("TiledImage::construct", 1);
    setUp(size, model, clearColor, tilingPolicy);
}

void TiledImage::construct(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
                           unsigned tilingPolicy) {
    constructBlank(size, model, clearColor, tilingPolicy);
    m_cellLocking = false;
    m_isCellLockingFixed = true;
}

void TiledImage::constructFromProvider(RowProviderPtr rows, int orientation, unsigned tilingPolicy) {
    const Size2i size = rows->size();
    const DataModel& model = *rows->dataModel();
    tilingPolicy = checkedPolicy(tilingPolicy, size, model, false);
    if (size.width < 1 || size.height < 1) throw new ImageConstructionException("TiledImage::construct", 2);
    setUp(orientation < 4 ? size : Size2i{size.height, size.width}, model, ImagePixel(model.dataType()),
          tilingPolicy);
    m_constructed = false; // until every row has come
    decompose(std::move(rows), {0, 0}, orientation);
    m_constructed = true;
    m_modified = false;
}

void TiledImage::constructFromDescriptor(const FileReadDescriptor& descriptor, unsigned tilingPolicy) {
    if (!descriptor.isFromStream()) m_source = std::make_unique<FileReadDescriptor>(descriptor);
    // The copy of a closed descriptor has no frame.
    if (m_source && m_source->frameIndex() < 0) m_source->selectFrame(std::max(descriptor.frameIndex(), 0));
    const FileReadDescriptor& file = m_source ? *m_source : descriptor;
    const DataModel* const model = file.dataModel();
    if (!model) throw new ImageConstructionException("TiledImage::construct", 7);
    const Size2i size = file.size();
    if (size.width > largestSide || size.height > largestSide)
        throw new ImageConstructionException("TiledImage::construct", 2);
    tilingPolicy = checkedPolicy(tilingPolicy, size, *model, file.supportsAccess(FrameAccess::SubSampling));

    // Such files deliver a region faster than its tiles, except those whose tiles are the image's own.
    m_readsRegionsFromFile = file.orientation() == 0 && file.supportsAccess(FrameAccess::SubSampling);
    if (!constructFromPages(file, tilingPolicy)) {
        RowProviderPtr rows = file.createRowProvider();
        if (!rows) throw new ImageConstructionException("TiledImage::construct", 7);
        constructFromProvider(std::move(rows), file.orientation(), tilingPolicy);
    }
    if (m_source && !keepsSource(*m_source)) m_source.reset();
}

// Leaves the tiles in the file when it can deliver them one by one.
bool TiledImage::constructFromPages(const FileReadDescriptor& file, unsigned tilingPolicy) {
    if (file.isFromStream() || file.orientation() != 0) return false;
    PICTORSession& session = PICTORSession::instance();
    const Size2i size = file.size();
    const DataModel& model = *file.dataModel();
    const auto build = [&](SourcePagingSystem& system, PageSource& source) {
        setUp(size, model, ImagePixel(model.dataType()), tilingPolicy, &system, source.volume());
        return true;
    };

    const DirectTileReadInterface* const reader =
        session.directReadEnabled() && file.supportsAccess(FrameAccess::Tiles) ? file.tileReader() : nullptr;
    if (reader && reader->tileSize() == sideOf(tilingPolicy)) {
        m_readsRegionsFromFile = false;
        DirectReadPagingSystem& system = session.directReadPagingSystem();
        return build(system, *system.createPageSource(file, tilingPolicy));
    }
    const bool isLarge = std::int64_t(size.width) * size.height > smallestPagedImage;
    if (session.pagingMode() == 2 || !isLarge || !file.supportsAccess(FrameAccess::Regions)) return false;
    const bool stores = !file.supportsAccess(FrameAccess::SubSampling) && session.pagingMode() != 1;
    DelayLoadPageSystem& system = session.delayLoadPageSystem();
    return build(system, *system.createPageSource(file, tilingPolicy, stores));
}

void TiledImage::constructCopy(const ImageRep& other) {
    const auto* const source = dynamic_cast<const TiledImage*>(&other);
    if (!source) throw new ImageConstructionException("TiledImage::construct", 3);
    const std::shared_lock isAlive(source->m_lifeMutex);
    m_grid.share(source->m_grid);
    m_sourceKey = source->m_sourceKey;
    m_model = source->m_model->clone();
    m_clearColor = source->m_clearColor;
    m_size = source->m_size;
    m_tileSide = source->m_tileSide;
    m_tileStride = source->m_tileStride;
    m_tileBytes = source->m_tileBytes;
    m_modified = source->m_modified.load();
    m_constructed = source->m_constructed;
    const std::lock_guard lock(source->m_sourceMutex);
    if (!source->m_source) return;
    try {
        m_source = std::make_unique<FileReadDescriptor>(*source->m_source);
        m_readsRegionsFromFile = source->m_readsRegionsFromFile;
    } catch (PICTORException* failure) {
        delete failure; // the file is gone, and the tiles do without it
    }
}

// --- answers

int TiledImage::tileGrid(int& rows, int& columns) const {
    rows = m_grid.rows();
    columns = m_grid.columns();
    return rows * columns;
}

void TiledImage::setDataModel(const DataModel& model) {
    if (!model.hasPixelSizeCode(m_model->pixelSizeCode()))
        throw new ImageException("TiledImage::setDataModel", 1);
    m_model = model.clone();
}

void TiledImage::setClearColor(const ImagePixel& color) {
    if (color.dataType != m_model->dataType()) throw new ImageException("TiledImage::setClearColor", 4);
    m_clearColor = color;
}

bool TiledImage::disableCellLocking(bool disable) {
    if (!m_isCellLockingFixed) m_cellLocking = !disable;
    return !m_cellLocking;
}

void TiledImage::addReactor(ImageReactorInterface* reactor) {
    const std::lock_guard lock(m_reactors);
    m_reactors.add(reactor);
}

void TiledImage::removeReactor(ImageReactorInterface* reactor) {
    const std::lock_guard lock(m_reactors);
    m_reactors.remove(reactor);
}

// --- tiles

void TiledImage::lockCell(TilePosition position) const {
    if (m_cellLocking) m_grid.lock({position}, false);
}

void TiledImage::unlockCell(TilePosition position) const {
    if (m_cellLocking) m_grid.unlock({position}, false);
}

bool TiledImage::isBlank(TilePosition position) const {
    const TileLock lock(m_grid, {position}, false);
    return m_grid.isBlank(position);
}

void TiledImage::readTiles(const TileRun& run, void* data) const {
    const TileLock lock(m_grid, run, false);
    m_grid.read(run, data);
    for (int i = 0; i < run.count; ++i)
        if (m_grid.isBlank(run.at(i)))
            fillWithClearColor(static_cast<char*>(data) + std::size_t(i) * m_tileBytes, m_tileBytes);
}

void TiledImage::writeTiles(const TileRun& run, const void* data) {
    m_modified = true;
    {
        const TileLock lock(m_grid, run, true);
        m_grid.write(run, data);
    }
    notifyReactors(run);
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
    readTiles({{firstRow, column}, count, true}, data);
}

void TiledImage::writeTileRow(int row, int firstColumn, int count, const void* data) {
    writeTiles({{row, firstColumn}, count}, data);
}

void TiledImage::writeTileColumn(int column, int firstRow, int count, const void* data) {
    writeTiles({{firstRow, column}, count, true}, data);
}

} // namespace Pictor
