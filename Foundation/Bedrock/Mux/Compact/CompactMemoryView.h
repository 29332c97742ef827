// One mapped window of a compact memory model's file. It is shared by the locator that works through it and
// by the blocks and batches that keep it mapped; only a sole holder may move it. Destroying it needs no
// model.
#pragma once

#include "Platform/Base/Types.h"

#include <memory>

class CompactMemoryModel;

struct MappedViewOfFile {
    BYTE* address = nullptr; // null when nothing is mapped
    UInt64 fileOffset = 0;
    UInt64 size = 0;
    UINT generation = 0; // the model's, when it was mapped
};

class CompactMemoryView {
public:
    explicit CompactMemoryView(CompactMemoryModel& model) : m_model(&model) {}
    ~CompactMemoryView();
    CompactMemoryView(const CompactMemoryView&) = delete;
    CompactMemoryView& operator=(const CompactMemoryView&) = delete;

    // Maps `need` bytes at `offset`, both multiples of the view alignment, or the last bytes of the file if
    // that ends earlier. The window has `wanted` bytes, and does not shrink, if the system allows that. It
    // keeps its address where possible. Throws CompactMemoryManagerException* and is then empty.
    void reopenView(UInt64 offset, UInt64 need, UInt64 wanted = 0);

    // Return null unless all of the bytes, or the whole block, lie in the window and in the model's data.
    BYTE* addressOf(UInt64 offset, UInt64 count) const;
    BYTE* blockAddress(UInt64 offset) const;

    const MappedViewOfFile& window() const { return m_window; }
    bool belongsTo(const CompactMemoryModel& model) const { return m_model == &model; }
    // Whether it is mapped, and the model has not invalidated its windows since.
    bool isCurrent() const;
    static bool hasOneHolder(const std::shared_ptr<CompactMemoryView>& view);

private:
    bool mapView(UInt64 offset, UInt64 size, BYTE* place);

    CompactMemoryModel* m_model;
    MappedViewOfFile m_window;
};
