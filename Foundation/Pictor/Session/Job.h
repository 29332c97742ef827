// A job walks a region of a tiled image band by band (a band is one row or column of tiles) in tile memory
// that the job manager grants. Row composers and decomposers are jobs.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor {

class Job;

class JobManager {
public:
    virtual ~JobManager() = default;
    // Replaces the budget of tile memory and answers it in units of 16 KB.
    virtual std::int64_t setTileMemory(int kilobytes) = 0;
    virtual int tileMemoryKilobytes() const = 0;
    virtual void registerJob(Job*) = 0;
    virtual void unregisterJob(Job*) = 0;
    // Hands the job a buffer for as many tiles of a band as the budget allows, one at least, through
    // `Job::prepare`. It never waits, since jobs of one thread would wait for each other; no memory at all
    // throws PICTORException*.
    virtual void requestRows(Job*) = 0;
    // Takes the buffer back when memory is short; else the job keeps it for its next band.
    virtual void yieldRows(Job*) = 0;
};

// Tile buffers laid end to end.
struct TileGrant {
    int tileCount = 0;
    std::size_t bytesPerTile = 0;
    std::byte* base = nullptr;
};

struct BandExtent {
    int bandCount = 0;
    int tilesPerBand = 0;
};

class Job {
public:
    Job() = default;
    Job(const Job&) = delete;
    Job& operator=(const Job&) = delete;
    virtual ~Job();

    virtual std::size_t tileBytes() const = 0;
    virtual BandExtent bandExtent() const = 0;
    // Whether the bands are visited in decreasing order.
    virtual bool isReversed() const = 0;
    virtual void progress(int& line, int& total) const = 0;

    // Registers the job. Call it when the object is complete, not in a constructor: the manager asks the job
    // back.
    void setManager(JobManager&);
    const TileGrant& beginWork();
    void endWork();

    // For the manager.
    void prepare(int tileCount, void* base);
    void setState(int handle) { m_handle = handle; }
    int context() const { return m_handle; }

private:
    JobManager* m_manager = nullptr;
    TileGrant m_grant;
    int m_handle = -1;
};

} // namespace Pictor
