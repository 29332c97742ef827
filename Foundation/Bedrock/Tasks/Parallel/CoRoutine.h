// Work that takes turns on one thread. Each co-routine reports its readiness, and the set lets the readiest
// take a step. Co-routines pass data to each other through a pipe.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Containers/VMKxtree.h"

class _CoBase;
class _PipeBase;

class CoRoutineSet {
public:
    BEDROCK_CLASS_ALLOCATION

    CoRoutineSet() = default;
    // A copy has the same members.
    CoRoutineSet(const CoRoutineSet& other) { *this = other; }
    CoRoutineSet& operator=(const CoRoutineSet& other);
    virtual ~CoRoutineSet();

    // These change the membership only: a co-routine that is taken out keeps its pipe.
    void connect(_CoBase* member);
    void disconnect(_CoBase* member);

    // Runs one step of the readiest member and returns its result, or true if none is ready.
    bool doCoRoutine();
    // Runs steps until one returns true or no member is ready.
    void invokeCoRoutines();

private:
    friend class _CoBase;
    _CoBase* chooseMember() const;

    vmk::Set<_CoBase*> m_members;
    vmk::Set<_CoBase*> m_connected; // by their own `connect`, members or not
};

class _CoBase {
public:
    BEDROCK_CLASS_ALLOCATION

    _CoBase() = default;
    _CoBase(const _CoBase&) = delete;
    _CoBase& operator=(const _CoBase&) = delete;

    virtual double readiness() = 0; // not ready up to 1e-9
    virtual bool advance() = 0;     // one step; true to give the turn back
    virtual ~_CoBase();

    // They return false, with a warning, if the co-routine is already in the requested state.
    bool connect(CoRoutineSet* set, _PipeBase* pipe);
    bool disconnect();
    _PipeBase* pipe() const { return m_pipe; }

private:
    friend class CoRoutineSet;
    CoRoutineSet* m_set = nullptr;
    _PipeBase* m_pipe = nullptr;
    vmk::Set<CoRoutineSet*> m_memberOf;
};
