// The data space of a document whose elements are kept compacted: eight files, so that threads can store side
// by side. It is engaged, invalidated and destroyed by the thread that owns the document; once it is engaged,
// any thread may ask for its models.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Mux/Compact/CompactMemoryGenericPointer.h"
#include "Bedrock/Mux/Objects/DataSpace.h"

#include <array>
#include <functional>
#include <memory>

class CompactMemoryModel;

namespace CompactMemory {

// The accumulator indexes, in the order in which their models should be filled.
struct Balancer {
    std::array<BYTE, AccumulatorCount> order = {0, 1, 2, 3, 4, 5, 6, 7};
};

} // namespace CompactMemory

class CompactDataSpace : public Mux::DataSpace {
public:
    // Notes its usage in the journal and closes the models, even those that locators still hold.
    ~CompactDataSpace() override;

    // Makes eight temporary files, or opens the eight `paths` read-only; any other number of paths is refused
    // with a warning. Does nothing when already engaged. Throws CompactMemoryManagerException*, and is then
    // not engaged.
    void engageCaching(const Arr<AString>* paths = nullptr);
    bool isCachingEngaged() const { return m_modelCount > 0; }

    // Null for an index without a model; for the checked form that is a fatal diagnostic.
    std::shared_ptr<CompactMemoryModel> getModel(BYTE accumulatorIndex) const;
    std::shared_ptr<CompactMemoryModel> getModelChecked(BYTE accumulatorIndex) const;
    bool hasModel(BYTE accumulatorIndex, const CompactMemoryModel* model) const {
        return accumulatorIndex < m_modelCount && m_models[accumulatorIndex].get() == model;
    }
    // Both go by index.
    void visitModels(const std::function<void(std::shared_ptr<CompactMemoryModel>)>& visit) const;
    void visitDataSpacePaths(const std::function<void(AString)>& visit) const;
    // The model with the least data comes first.
    CompactMemory::Balancer getBalancer() const;

    // Makes every locator give up its expansion archive. It runs as a task, so this thread's locators are
    // reset.
    void invalidateArchive();

private:
    void reportUsage() const;

    std::array<std::shared_ptr<CompactMemoryModel>, CompactMemory::AccumulatorCount> m_models;
    int m_modelCount = 0;
};
