/*
 * Ties a job to its manager: `beginWork` returns the grant that the manager fills in through
 * `prepare` during `requestRows`, so `setManager` has to come first.
 */
#include "Pictor/Session/Job.h"

namespace Pictor {

Job::~Job() {
    if (m_manager) m_manager->unregisterJob(this);
}

void Job::setManager(JobManager& manager) {
    m_manager = &manager;
    manager.registerJob(this);
}

const TileGrant& Job::beginWork() {
    m_manager->requestRows(this);
    return m_grant;
}

void Job::endWork() {
    // Cleared first, because the manager may free the buffer from now on.
    m_grant = {};
    m_manager->yieldRows(this);
}

void Job::prepare(int tileCount, void* base) {
    m_grant = {tileCount, tileBytes(), static_cast<std::byte*>(base)};
}

} // namespace Pictor
