/*
 * Looks up the archive manager of an outside class through one function pointer shared by the
 * whole program. It starts null, so setFinder comes before the first `of`.
 */
#include "Bedrock/Archive/Graph/A3PartyObject.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <atomic>

namespace {

constinit std::atomic<A3Party::ArchiveMgr::Finder> g_finder = nullptr;

} // namespace

BEDROCK_DEFINE_PERSISTENT(A3PartyObject) {}

bool isA3PartyObjectClass(const ARuntimeClass* cls) {
    // Only the immediate base counts: null, A3PartyObject itself and a class two levels below it
    // all give false.
    return cls && cls->getBaseClass() == A3PartyObject::s_GetARunTimeClass();
}

A3Party::ArchiveMgr& A3Party::ArchiveMgr::of(const ARuntimeClass* cls) {
    if (ArchiveMgr* const manager = g_finder.load()(cls)) return *manager;
    dbgAssertionFailed();
    Archive::throwException(Archive::InvalidDD, "no archive manager for class " + cls->getName(), nullptr);
}

A3Party::ArchiveMgr::Finder A3Party::ArchiveMgr::setFinder(Finder finder) {
    return g_finder.exchange(finder);
}
