/*
 * Lets co-routines take turns by readiness. Membership is stored on both sides, in the set and in
 * the co-routine, and each change updates both, so that whichever is destroyed first can remove
 * itself from the other. A connection adds a pipe to that, and a co-routine has one at most.
 */
#include "Bedrock/Tasks/Parallel/CoRoutine.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

bool warnOfTransition() {
    dbgWarn("Bad CoBase transition");
    return false;
}

} // namespace

CoRoutineSet& CoRoutineSet::operator=(const CoRoutineSet& other) {
    // A copy, because disconnecting erases from m_members while the second loop runs.
    const vmk::Set<_CoBase*> former = m_members;
    for (_CoBase* const member : other.m_members) connect(member);
    for (_CoBase* const member : former)
        if (!other.m_members.contains(member)) disconnect(member);
    return *this;
}

CoRoutineSet::~CoRoutineSet() {
    while (!m_connected.empty()) (*m_connected.begin())->disconnect();
    while (!m_members.empty()) disconnect(*m_members.begin());
}

void CoRoutineSet::connect(_CoBase* member) {
    m_members.insert(member);
    member->m_memberOf.insert(this);
}

void CoRoutineSet::disconnect(_CoBase* member) {
    m_members.erase(member);
    member->m_memberOf.erase(this);
}

_CoBase* CoRoutineSet::chooseMember() const {
    _CoBase* readiest = nullptr;
    double most = 1e-9;
    for (_CoBase* const member : m_members) {
        const double readiness = member->readiness();
        // A tie does not replace the earlier choice: of 0.2, 0.7 and 0.7, the first 0.7 in set
        // order wins.
        if (readiness <= most) continue;
        most = readiness;
        readiest = member;
    }
    return readiest;
}

bool CoRoutineSet::doCoRoutine() {
    _CoBase* const member = chooseMember();
    // Having no ready member counts as true, or invokeCoRoutines() would never end.
    return !member || member->advance();
}

void CoRoutineSet::invokeCoRoutines() {
    while (!doCoRoutine()) {}
}

_CoBase::~_CoBase() {
    if (m_set) disconnect();
    while (!m_memberOf.empty()) (*m_memberOf.begin())->disconnect(this);
}

bool _CoBase::connect(CoRoutineSet* set, _PipeBase* pipe) {
    if (!set || m_set) return warnOfTransition();
    set->connect(this);
    set->m_connected.insert(this);
    m_set = set;
    m_pipe = pipe;
    return true;
}

bool _CoBase::disconnect() {
    if (!m_set) return warnOfTransition();
    m_set->disconnect(this);
    m_set->m_connected.erase(this);
    m_set = nullptr;
    m_pipe = nullptr;
    return true;
}
