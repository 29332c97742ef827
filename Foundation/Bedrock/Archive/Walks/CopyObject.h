// Makes a deep copy of a persistent object through the data dictionary:
//
//     Owner<Building> copy(static_cast<Building*>(copyObject(&building)));
//
// Every owned object is copied, a shared one once. A plain pointer leads to the copy of its target, or to the
// target itself if that is not copied. The same goes for an embedded target, but a pointer into a container
// that is not copied becomes null, and a set or map loses the entries with such a pointer in their keys.
// Fields that are noncopied, or are not in the dictionary, keep what the default constructor gave them.
// Objects of outside components are stored and loaded by their A3Party::ArchiveMgr; if that writes nothing,
// the copy has a null pointer.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"

class AObject;

class CopyObserver {
public:
    // Called once for each new object of the family of AObject, before its fields are copied.
    virtual void objectCopied(const AObject* source, AObject* copy) = 0;

protected:
    ~CopyObserver() = default;
};

// Each may be null.
struct CopyObjectOptions {
    Owner<ObjectsByTag>* pUnvisitedTargets = nullptr; // receives what the copy refers to but does not own
    const vmk::Set<const ADDEntry*>* pExcludedFields = nullptr; // pointer fields that count as noncopied
    CopyObserver* pCopyObserver = nullptr;
};

// The caller owns the result. Runs the dictionary analysis; copies on different threads do not interfere. If
// an exception passes on, nothing of the copy remains. These are fatal diagnostics, followed by
// Archive::SoftwareProblem: an object with two sole owners, one whose class cannot make objects, and an
// `Owner` that the constructor fills without being declared `constructedOwner`.
void* copyObject(const AObject* object, const CopyObjectOptions& options = {});
void* copyObject(const void* object, const ARuntimeClass* objectClass, const CopyObjectOptions& options = {});
