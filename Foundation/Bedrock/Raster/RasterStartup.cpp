// How the imaging library, and the platform's picture files, start and end.
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Raster/ReceiverForARasterImage.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Session/Session.h"
#include "Platform/Graphics/CImage.h"
#include "Platform/System/System.h"

#include <climits>
#include <mutex>

// Stays null while a host's session is in use, so destroyPictor can tell a session made here from
// one it must leave running.
constinit Pictor::PICTORSession* ARasterImage::m_pPICTORSession = nullptr;
constinit unsigned ARasterImage::m_pictorRefCount = 0;

namespace {
// Held for the whole of a start or stop, so a second thread's initializePictor returns after the
// first has finished setting the session up.
constinit std::mutex g_startAndStop;
}

void ARasterImage::initializePictor() {
    const std::lock_guard lock(g_startAndStop);
    // The count rises before the check for a host's session, so each start, even one that creates
    // nothing, needs its own destroyPictor.
    if (m_pictorRefCount++ > 0) return;
    const Pictor::PICTORSession* const live = Pictor::PICTORSession::live();
    if (live && live->codecCount() > 0) return; // the host has started it, and will stop it
    m_pPICTORSession = Pictor::initializeSession(Raster::specifierOf(FileUtil::getUniqueTempFileName()), 0);

    MEMORYSTATUSEX memory{};
    constexpr UInt64 twentiethInKilobytes = 20 * 1024;
    if (GlobalMemoryStatusEx(&memory))
        m_pPICTORSession->setTileMemory(
            int(std::min<UInt64>(memory.ullTotalVirtual / twentiethInKilobytes, INT_MAX)));
    m_pPICTORSession->setSourceRetention(Pictor::SourceRetention::keepForReducedReads);

    Pictor::registerCodecsWith(*m_pPICTORSession);
    for (int i = 0; i < Pictor::registerCodecs(); ++i)
        if (!Pictor::enabledCodec(i)) dbgWarn("PICTOR states codecs exist but they cannot be loaded");
}

void ARasterImage::destroyPictor() {
    const std::lock_guard lock(g_startAndStop);
    // Without the test for zero, an extra stop would wrap the unsigned count round to its largest
    // value.
    if (m_pictorRefCount == 0 || --m_pictorRefCount > 0 || !m_pPICTORSession) return;
    Pictor::destroySession();
    // Cleared so that, if a later start finds a host's session and returns early, the matching
    // stop does not destroy that one.
    m_pPICTORSession = nullptr;
    for (int i = 0; i < Pictor::registerCodecs(); ++i) Pictor::unregisterCodecs(i);
}

void ReceiverForARasterImage::establishPrecursors() {
    BroadcastType::addReceiver<&ReceiverForARasterImage::processBroadcastManagerStateChange>();
}

unsigned ReceiverForARasterImage::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    switch (broadcast.state()) {
    case ManagerState::InitManagers:
        // The token doubles as the mark that GDI+ is running: a repeated InitManagers does
        // nothing, and ExitManagers sets it to zero so that a later one starts it again.
        if (!m_gdiplusToken) GdiplusStartup(&m_gdiplusToken);
        return 1;
    case ManagerState::ExitManagers:
        GdiplusShutdown(std::exchange(m_gdiplusToken, 0));
        return 1;
    default:
        return 0;
    }
}
