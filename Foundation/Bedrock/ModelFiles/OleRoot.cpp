#include "Bedrock/ModelFiles/OleRoot.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Files/CompoundFile.h"
#include "Platform/Files/FileSystem.h"

#include <cstring>

namespace {

// A storage, its table of functions and the first of those; from a member, one step more.
constexpr int depthFromStorage = 3;
constexpr int depthFromMember = 4;

constinit std::atomic<unsigned> g_tracedLines = 0;

void release(IStorage*& storage) {
    if (!storage) return;
    describeStg(u"RELEASEstg", storage, depthFromStorage);
    std::exchange(storage, nullptr)->Release();
}

// Why a chain ends at this address; null when it goes on.
const char* endOfChain(std::uintptr_t address, int stepsLeft) {
    constexpr std::uintptr_t endOfUserSpace = std::uintptr_t(1) << 47;
    if (address == 0) return stepsLeft <= 1 ? " ohNULL" : "";
    if (address < 0x10000) return " CORRUPTlo";
    if (address >= endOfUserSpace) return " CORRUPThi";
    if (stepsLeft == 0) return "";
    return address & 1 ? " ODD" : nullptr;
}

} // namespace

void describeStg(const AString& label, const void* address, int depth) {
    if (!OleRoot::testDanglingRootStorage()) return;
    AString line = AString().format("0x%06x %s", ++g_tracedLines, label);
    for (int step = 0; step < depth; ++step) {
        line.format("%s%s0x%p", line, step == 0 ? " " : "->", address);
        if (const char* const end = endOfChain(reinterpret_cast<std::uintptr_t>(address), depth - 1 - step)) {
            line += end;
            break;
        }
        std::memcpy(&address, address, sizeof address);
    }
    FYI::fyiComment(line, /*timeStamped=*/true);
}

OleRoot::~OleRoot() {
    clearTempStorage();
    release(m_rootStg);
}

void OleRoot::clearTempStorage() {
    release(m_tempFileRootStg);
    if (m_tempFileName.isEmpty()) return;
    if (DeleteFileW(m_tempFileName) || GetLastError() == ERROR_FILE_NOT_FOUND ||
        GetLastError() == ERROR_PATH_NOT_FOUND)
        m_tempFileName = AString();
    else
        dbgWarn(AString().format("Failed to delete %s", m_tempFileName));
}

void OleRoot::describe(const AString& label) const {
    describeStg(label, &m_rootStg, depthFromMember);
    describeStg(label + u"(temp)", &m_tempFileRootStg, depthFromMember);
}

bool OleRoot::testDanglingRootStorage() { return DebugModes::TestDanglingRootStorage.isSet(); }
