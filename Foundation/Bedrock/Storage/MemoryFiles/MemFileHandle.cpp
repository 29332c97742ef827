#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/MemoryFiles/SmartChunkyMemFile.h"

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <mutex>
#include <vector>

namespace {

// The idle files, all contiguous and empty. The one that came back last goes out first.
class MemFilePool final : public Published<MemFilePool> {
public:
    Owner<CloseOnDeleteMemFile> take() {
        const std::lock_guard lock(m_mutex);
        if (m_idle.empty()) return makeOwner<CloseOnDeleteMemFile>();
        Owner<CloseOnDeleteMemFile> file = std::move(m_idle.back());
        m_idle.pop_back();
        return file;
    }

    void giveBack(Owner<CloseOnDeleteMemFile> file) {
        const std::lock_guard lock(m_mutex);
        try {
            m_idle.push_back(std::move(file));
        } catch (const std::bad_alloc&) { // the file is deleted instead
        }
    }

private:
    std::mutex m_mutex;
    std::vector<Owner<CloseOnDeleteMemFile>> m_idle;
};

MemFilePool& getMemFiles() { return MemFilePool::singleton(); }

// Made at load time, so that it outlives the singletons that hold handles.
const MemFilePool& g_earlyPool = getMemFiles();

// Bucket n counts the sizes above 2^(n-1), up to 2^n.
class SizeHistogram {
public:
    void count(UInt64 size) {
        const std::size_t bucket = size == 0 ? 0 : std::bit_width(size - 1);
        m_buckets[std::min(bucket, m_buckets.size() - 1)].fetch_add(1, std::memory_order_relaxed);
    }

    void dump(const TCHAR* kind, const TCHAR* storage) const {
        CString line = formatText("MemFileStats histogram[%s][%s]:", kind, storage);
        for (const std::atomic<int>& bucket : m_buckets) line += formatText(" %11d", bucket.load());
        FYI::fyiComment(line, /*timeStamped=*/true);
    }

private:
    std::array<std::atomic<int>, 32> m_buckets{};
};

constinit SizeHistogram g_logicalSizes[2]; // indexed by whether the file was chunked
constinit SizeHistogram g_physicalSizes[2];

} // namespace

MemFileHandle::MemFileHandle() : m_file(getMemFiles().take()) {}

MemFileHandle::~MemFileHandle() {
    if (!m_file->isOpen()) return; // somebody aborted it
    const bool isChunky = m_file->isChunky();
    if (m_file->GetLength() > INT_MAX)
        dbgWarn("MemFileHandle::~MemFileHandle has exceeded max supported size");
    g_logicalSizes[isChunky].count(m_file->GetLength());
    g_physicalSizes[isChunky].count(m_file->getPhysicalSize());

    MemFilePool* const pool = MemFilePool::singletonIfExists();
    if (isChunky || !pool) return;
    m_file->SetLength(0);
    m_file->SetFilePath(u"");
    pool->giveBack(std::move(m_file));
}

CFile* MemFileHandle::getFile() const { return m_file.get(); }

void MemFileHandle::dumpMemFileStats() {
    g_logicalSizes[false].dump(u"logical ", u"nonChunky");
    g_logicalSizes[true].dump(u"logical ", u"   chunky");
    g_physicalSizes[false].dump(u"physical", u"nonChunky");
    g_physicalSizes[true].dump(u"physical", u"   chunky");
}
