/*
 * Hands out a thread's locators in order of recent use. Each getLocator() ends in handOut() on the
 * calling thread's own cache, which picks a locator, attaches the model and moves the locator to
 * the front. trim() resets the cache: fully when a task transition is processed, and just for
 * closed models through releaseClosedModels().
 */
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Mux/Compact/CompactDataSpace.h"

#include <algorithm>

CompactMemoryLocator& CompactMemory::LocatorCache::handOut(std::shared_ptr<CompactMemoryModel> model,
                                                           std::shared_ptr<CompactMemoryView> view) {
    if (!model) dbgAssertionFailed();
    // If none of the others fits, the last one is taken over.
    const auto place = std::find_if(m_order.begin(), m_order.end() - 1, [&](BYTE number) {
        return !m_locators[number].model() || m_locators[number].model() == model;
    });
    CompactMemoryLocator& locator = m_locators[*place];
    locator.attach(std::move(model), ++m_useCounter, std::move(view));
    // The numbers before the chosen one move back by one: choosing 2 turns 0 1 2 3 into 2 0 1 3.
    // The last place thus stays with the locator used longest ago.
    std::rotate(m_order.begin(), place, place + 1);
    return locator;
}

void CompactMemory::LocatorCache::trim(bool giveBack) {
    for (CompactMemoryLocator& locator : m_locators) locator.releaseView(giveBack);
}

ManageCompactMemory& manageCompactMemory() { return ManageCompactMemory::singleton(); }

void ManageCompactMemory::processTransition(const Tasking::Transition&, void* local) {
    if (local) static_cast<CompactMemory::LocatorCache*>(local)->trim();
}

void ManageCompactMemory::releaseClosedModels() {
    // Without a manager, or a cache for this thread, there are no locators to reset.
    const ManageCompactMemory* const manager = singletonIfExists();
    void* const local = manager ? manager->getThreadLocal() : nullptr;
    if (local) static_cast<CompactMemory::LocatorCache*>(local)->trim(/*giveBack=*/false);
}

CompactMemoryLocator& ManageCompactMemory::getLocator(const CompactDataSpace& space,
                                                      const CompactMemoryGenericPointer& pointer) {
    return getLocator(space, pointer.accumulatorIndex());
}

CompactMemoryLocator& ManageCompactMemory::getLocator(const CompactDataSpace& space, BYTE accumulatorIndex) {
    return getLocator(space.getModelChecked(accumulatorIndex));
}

CompactMemoryLocator& ManageCompactMemory::getLocator(std::shared_ptr<CompactMemoryModel> model,
                                                      std::shared_ptr<CompactMemoryView> view) {
    return local().handOut(std::move(model), std::move(view));
}
