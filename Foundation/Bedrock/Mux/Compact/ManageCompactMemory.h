// Keeps locators for each thread, one for each of the eight models that it used last, so that their windows
// stay mapped between calls.
//
// A locator that it returns is the calling thread's. Ask again rather than keeping it: it is reset whenever a
// task begins or ends on the thread, and is given to another model when that is the ninth. Blocks stay valid
// regardless.
#pragma once

#include "Bedrock/Mux/Compact/CompactMemoryLocator.h"
#include "Bedrock/Tasks/Threads/MultiThreadedService.h"

#include <array>

class CompactDataSpace;

namespace CompactMemory {

class LocatorCache {
public:
    CompactMemoryLocator& handOut(std::shared_ptr<CompactMemoryModel> model,
                                  std::shared_ptr<CompactMemoryView> view);
    // Gives all windows back to their models and resets the locators; without `giveBack` only those of closed
    // models.
    void trim(bool giveBack = true);

private:
    std::array<CompactMemoryLocator, 8> m_locators;
    std::array<BYTE, 8> m_order = {0, 1, 2, 3, 4, 5, 6, 7}; // the most recently used first
    UINT m_useCounter = 100;
};

} // namespace CompactMemory

class ManageCompactMemory
    : public Published<ManageCompactMemory, MultiThreadedService<CompactMemory::LocatorCache>> {
public:
    ManageCompactMemory() { configure(Tasking::OptInEnum(1)); }
    const char* getManagerName() const override { return "ManageCompactMemory"; }
    Owner<CompactMemory::LocatorCache> createLocal() override {
        return makeOwner<CompactMemory::LocatorCache>();
    }
    void processTransition(const Tasking::Transition& transition, void* local) override;
    // Resets those of the calling thread's locators whose models are closed.
    static void releaseClosedModels();

    // A missing model is a fatal diagnostic. With a `view`, the locator starts from that window.
    CompactMemoryLocator& getLocator(const CompactDataSpace& space,
                                     const CompactMemoryGenericPointer& pointer);
    CompactMemoryLocator& getLocator(const CompactDataSpace& space, BYTE accumulatorIndex);
    CompactMemoryLocator& getLocator(std::shared_ptr<CompactMemoryModel> model,
                                     std::shared_ptr<CompactMemoryView> view = {});
};

ManageCompactMemory& manageCompactMemory();
