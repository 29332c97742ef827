/*
 * Creates, parses, prints, hashes and orders GUIDs. New ones come from the system or, in a debug
 * mode, from one counter shared by all threads under a lock. That counter reserves blocks of 4096
 * numbers and tries to record the end of a block in a file before it gives out the first of them.
 * Messages are collected under the lock and sent after its release.
 */
#include "Bedrock/Core/Values/GUIDvalue.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Paths.h"
#include "Platform/Values/Com.h"

#include <algorithm>
#include <cstring>
#include <mutex>

namespace {

// The GUIDs of the debug mode "SyntheticGUIDs": consecutive numbers. A file beside the journals says up to
// which number they may be in use, so that the next run goes on behind it.
class SyntheticGUIDs {
public:
    GUID next() {
        Reports reports;
        const GUID guid = take(reports);
        // Without the lock: who writes into the journal makes others wait, and may wait for a GUID himself.
        if (!reports.note.isEmpty()) FYI::fyiComment(reports.note);
        for (const AString& warning : reports.warnings) dbgWarn(warning);
        return guid;
    }

private:
    struct Reports {
        AString note;
        Arr<AString> warnings;
    };

    // The first call, without a file, reserves up to 4096 and gives 1; the 4097th call reserves up
    // to 8192.
    GUID take(Reports& reports) {
        const std::lock_guard lock(m_lock);
        if (!m_hasStarted) start(reports);
        if (m_last >= m_reserved) reserve(reports);
        ++m_last;
        // The number fills Data1 with its low 32 bits, then Data2 and Data3. Counting up before
        // use means that 0, the null GUID, is not the first one given.
        return {DWORD(m_last), WORD(m_last >> 32), WORD(m_last >> 48), {}};
    }
    void start(Reports& reports) {
        const AString folder = AutoName::journalDirectory(false);
        if (folder.isEmpty()) return; // the next call tries again
        m_hasStarted = true;
        // Calls made before the folder was known may have reserved a block that no file records.
        // Dropping its rest makes take() reserve again, this time with the path set.
        m_reserved = m_last;
        m_path = folder + u"\\synthGUID.dat";
        CFile file;
        if (!file.Open(m_path, CFile::modeRead | CFile::shareDenyNone)) return;
        UInt64 reserved;
        // This run may already have passed the number in the file, so the higher one counts. Last
        // and reserved then agree, and take() reserves a new block at once.
        if (file.Read(&reserved, sizeof reserved) == sizeof reserved)
            m_last = m_reserved = std::max(m_last, reserved);
        else
            reports.warnings.appendOne(
                AString().format("unable to open for read presumed-8-byte file %s", m_path));
    }
    void reserve(Reports& reports) {
        m_reserved += 4096;
        reports.note.format("s_synthGUIDcounter hit %08x-%04x-%04x", DWORD(m_last), WORD(m_last >> 32),
                            WORD(m_last >> 48));
        if (m_path.isEmpty()) return;
        platform::FileReplacement file(platform::toNative(m_path));
        if (file.write({reinterpret_cast<const char*>(&m_reserved), sizeof m_reserved}) && file.commit())
            return;
        reports.warnings.appendOne(AString().format("unable to create for write 8-byte file %s", m_path));
        // Without a path later blocks are counted in memory only, and the warning is not repeated.
        m_path = AString();
    }

    std::mutex m_lock;
    bool m_hasStarted = false;
    UInt64 m_last = 0;
    UInt64 m_reserved = 0; // the last number that the file covers
    AString m_path;        // empty when nothing is kept
};

} // namespace

constinit const GUIDvalue GUIDvalue::invalidGUIDvalue;

GUIDvalue::GUIDvalue(GUIDconstructionOption option) {
    if (option != GUIDconstructNew) return;
    if (DebugModes::SyntheticGUIDs.isSet())
        m_guid = sharedInstance<SyntheticGUIDs>().next();
    else if (UuidCreate(&m_guid) != S_OK)
        dbgAssertionFailed();
}

GUIDvalue::GUIDvalue(const AString& text) { CLSIDFromString(u"{" + text + u"}", &m_guid); }
GUIDvalue::GUIDvalue(int, const std::string& utf8) : GUIDvalue(StringUtil::fromUtf8(utf8)) {}

AString GUIDvalue::asAString() const { return UuidToString(m_guid); }
std::string GUIDvalue::getGuid() const { return StringUtil::toUtf8(asAString()); }

// Each half starts from the same value and is hashed alone, so equal halves cancel out in the
// final xor, as they do for the null GUID.
UInt64 GUIDvalue::hash() const {
    BYTE bytes[sizeof m_guid];
    std::memcpy(bytes, &m_guid, sizeof bytes);
    UInt64 halves[2];
    for (int half = 0; half < 2; ++half) {
        halves[half] = 0xcbf29ce484222325;
        for (int i = 0; i < 8; ++i) halves[half] = (halves[half] ^ bytes[half * 8 + i]) * 0x100000001b3;
    }
    return halves[0] ^ halves[1];
}

// On a little-endian machine the lowest byte of Data1 is compared first: 00000100-… comes before
// 00000001-….
bool operator<(const GUIDvalue& a, const GUIDvalue& b) {
    return std::memcmp(&a.m_guid, &b.m_guid, sizeof a.m_guid) < 0;
}
