/*
 * Holds one mapped window of a model's file, moves it on request and turns file offsets into
 * addresses inside it. reopenView replaces the window through mapView, which stamps it with the
 * model's generation; isCurrent compares that stamp later. addressOf and blockAddress only look
 * things up: null means that the range is not reachable through the present window.
 */
#include "Bedrock/Mux/Compact/CompactMemoryView.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Mux/Compact/CompactBlockLayout.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Platform/Files/FileMapping.h"

#include <algorithm>
#include <utility>

CompactMemoryView::~CompactMemoryView() {
    if (m_window.address && !UnmapViewOfFile(m_window.address, m_window.size)) ++_countSoftFailedUnmap();
}

bool CompactMemoryView::mapView(UInt64 offset, UInt64 size, BYTE* place) {
    // Read before mapping: if the windows are invalidated meanwhile, this one carries the old
    // number and counts as stale.
    const UINT generation = m_model->viewGeneration();
    BYTE* const address = m_model->mapWindow(offset, size, place);
    if (address) m_window = {address, offset, size, generation};
    return address != nullptr;
}

void CompactMemoryView::reopenView(UInt64 offset, UInt64 need, UInt64 wanted) {
    // Clears m_window first, so that after a throw the destructor does not unmap the same range
    // again.
    const MappedViewOfFile former = std::exchange(m_window, {});
    if (former.address && !UnmapViewOfFile(former.address, former.size)) {
        const DWORD error = GetLastError();
        ++_countHardFailedUnmap();
        m_model->throwManagerException(u"Exception in reopenView. UnmapViewOfFile failed.", error);
    }
    // A window does not shrink here: need 2, wanted 4 and former 8 MiB give 8 MiB.
    const UInt64 size = std::max({need, wanted, former.size}), start = m_model->fitWindow(offset, size);
    // The old address has just been freed and may suit again, but another thread can take it
    // first; then the system chooses the place.
    if (former.address && size == former.size) {
        if (mapView(start, size, former.address)) return;
        ++_countSoftFailedMap();
    }
    if (mapView(start, size, nullptr)) return;
    if (size > need) {
        m_model->keepWindowsSmall();
        // The start is computed anew, since a smaller window moves back less. keepWindowsSmall has
        // raised the generation by now, and mapView picks up the new one.
        if (mapView(m_model->fitWindow(offset, need), need, nullptr)) return;
    }
    const DWORD error = GetLastError();
    ++_countHardFailedMap();
    m_model->throwManagerException(u"Exception in reopenView. MapViewOfFileEx failed.", error);
}

BYTE* CompactMemoryView::addressOf(UInt64 offset, UInt64 count) const {
    if (!m_window.address || offset < m_window.fileOffset || !m_model->holds(offset, count)) return nullptr;
    const UInt64 distance = offset - m_window.fileOffset;
    // The sum cannot overflow, because `holds` has shown that offset plus count stays within the
    // data.
    return distance + count <= m_window.size ? m_window.address + distance : nullptr;
}

BYTE* CompactMemoryView::blockAddress(UInt64 offset) const {
    if (offset % CompactBlockLayout::Alignment != 0) return nullptr;
    // The length itself must be reachable before it is read; the second lookup then covers the
    // whole block.
    const BYTE* const block = addressOf(offset, CompactBlockLayout::LengthSize);
    return block ? addressOf(offset, CompactBlockLayout::of(block).length()) : nullptr;
}

bool CompactMemoryView::isCurrent() const {
    return m_window.address && m_window.generation == m_model->viewGeneration();
}

// The expected count is 2 because the copy counts as a holder too. A null `view` gives 0 and so
// false.
bool CompactMemoryView::hasOneHolder(const std::shared_ptr<CompactMemoryView>& view) {
    // Releasing the copy orders the caller after whatever former holders did; `use_count` alone would not.
    return std::shared_ptr(view).use_count() == 2;
}
