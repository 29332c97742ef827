/*
 * Creates the models of a data space, hands them out by index, and closes them at the end. The
 * model count doubles as the engaged flag: it stays 0 until the whole set exists, so before that
 * lookups give null and the loops do nothing. Totals and the filling order come from the
 * statistics of the models. Invalidation only advances their epochs, which locators compare when
 * asked for their archive.
 */
#include "Bedrock/Mux/Compact/CompactDataSpace.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FyiScope.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <cstdio>

using CompactMemory::AccumulatorCount;

CompactDataSpace::~CompactDataSpace() {
    if (!isCachingEngaged()) return;
    // An exception leaving a destructor would end the program, and the models would stay open.
    ignoreFailure([this] { reportUsage(); });
    for (const auto& model : m_models) model->close();
    ManageCompactMemory::releaseClosedModels(); // the disk space is free once nobody maps the files
}

void CompactDataSpace::reportUsage() const {
    CompactMemoryModel::Statistics total;
    for (const auto& model : m_models) {
        const CompactMemoryModel::Statistics usage = model->statistics();
        total.blocksAllocated += usage.blocksAllocated;
        total.bytesAllocated += usage.bytesAllocated;
        total.blocksFreed += usage.blocksFreed;
        total.bytesFreed += usage.bytesFreed;
    }
    if (total.blocksAllocated == 0 && total.bytesAllocated == 0)
        FYI::fyiComment("compact data space was created but never used");
    else
        FYI::fyiComment(formatText("compact data space: %ld blocks, occupying total of %ld bytes",
                                   total.blocksAllocated, total.bytesAllocated));
    // Blocks and bytes are reported apart because CompactMemoryLocator::freeBlock counts 0 bytes
    // outside test mode.
    if (total.blocksFreed != 0) FYI::fyiComment(formatText("freed %ld blocks", total.blocksFreed));
    if (total.bytesFreed != 0) FYI::fyiComment(formatText("freed total of %ld bytes", total.bytesFreed));
}

void CompactDataSpace::engageCaching(const Arr<AString>* paths) {
    // Checked before the engaged state, so a wrong number of paths is reported even when the call
    // would do nothing.
    if (paths && paths->size() != AccumulatorCount) {
        std::puts("EngageCaching failing...Is document not saved?  Exiting...");
        return dbgWarn("Must contain AccumulatorCount strings or be omitted entirely.");
    }
    if (isCachingEngaged()) return;
    // Counts attempts: it also rises when creating a model throws below.
    ++_countCachingEngaged();
    const FyiMethodScope trace(FYI::VerboseNotes, "CompactDataSpace::engageCaching", this);

    decltype(m_models) models; // so that a failure leaves no file behind
    for (BYTE i = 0; i < AccumulatorCount; ++i)
        models[i] = paths ? std::make_shared<CompactMemoryModel>((*paths)[i], i)
                          : std::make_shared<CompactMemoryModel>(i);
    // The count comes last, since it makes the space engaged. Both steps come after everything
    // that may throw.
    m_models = std::move(models);
    m_modelCount = AccumulatorCount;
}

std::shared_ptr<CompactMemoryModel> CompactDataSpace::getModel(BYTE accumulatorIndex) const {
    return accumulatorIndex < m_modelCount ? m_models[accumulatorIndex] : nullptr;
}

// The range test is made again in getModel, so even if the diagnostic returns, the result is null
// and not an access past the array.
std::shared_ptr<CompactMemoryModel> CompactDataSpace::getModelChecked(BYTE accumulatorIndex) const {
    if (accumulatorIndex >= m_modelCount) dbgAssertionFailed();
    return getModel(accumulatorIndex);
}

void CompactDataSpace::visitModels(
    const std::function<void(std::shared_ptr<CompactMemoryModel>)>& visit) const {
    for (int i = 0; i < m_modelCount; ++i) visit(m_models[i]);
}

void CompactDataSpace::visitDataSpacePaths(const std::function<void(AString)>& visit) const {
    for (int i = 0; i < m_modelCount; ++i) visit(m_models[i]->path());
}

CompactMemory::Balancer CompactDataSpace::getBalancer() const {
    UInt64 bytes[AccumulatorCount] = {}; // read once: other threads go on storing
    for (int i = 0; i < m_modelCount; ++i) bytes[i] = m_models[i]->statistics().bytesAllocated;
    CompactMemory::Balancer balancer;
    // The index in the pair decides ties, because this sort is not stable. With 50, 20, 20 and
    // then 90 for the rest, the order is 1, 2, 0, 3 to 7. A space that is not engaged has only
    // zeros and gives 0 to 7.
    std::ranges::sort(balancer.order, {}, [&](BYTE index) { return std::pair(bytes[index], index); });
    return balancer;
}

void CompactDataSpace::invalidateArchive() {
    const ThreadTaskScope task(costAccumulator<"bInvalidateArchive">());
    if (!isCachingEngaged()) dbgWarn("CompactDataSpace is not engaged; cannot invalidateArchive");
    // Locators are not touched here. Each finds out in expansionArchive, where its remembered
    // epoch no longer matches.
    for (int i = 0; i < m_modelCount; ++i) m_models[i]->advanceEpoch();
}
