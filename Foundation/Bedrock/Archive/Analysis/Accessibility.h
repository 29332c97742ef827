// The two ends of the question whether an object of one class can lie inside an object of another: in a base
// part, in an embedded object, or at the end of a chain of owners. Plain pointers do not count. Walks use it
// to skip the branches that cannot hold what they look for.
//
//     const DictionaryAnalysisDefs::RegisterAccessibleToClass doors(Door::s_GetARunTimeClass()); // at load time
//     ...
//     dictionaryAnalysis().isAccessible({/*ownerOf=*/false, Wall::s_GetARunTimeClass()}, Door::s_GetARunTimeClass());
#pragma once

class ARuntimeClass;

namespace DictionaryAnalysisDefs {

class AccessibleFromClass {
public:
    // With `ownerOf`, whatever an owner of `cls` may hold: an object of that class or of a derived one.
    // Without it, the parts of an object of exactly that class.
    AccessibleFromClass(bool ownerOf, const ARuntimeClass* cls) : m_ownerOf(ownerOf), m_class(cls) {}

    bool ownerOf() const { return m_ownerOf; }
    const ARuntimeClass* getClass() const { return m_class; }

private:
    bool m_ownerOf;
    const ARuntimeClass* m_class;
};

class AccessibleToClass {
public:
    // Warns if the analysis has run and the class is not registered; it is then accessible from nowhere.
    AccessibleToClass(const ARuntimeClass* cls);

    const ARuntimeClass* getClass() const { return m_class; }

private:
    const ARuntimeClass* m_class;
};

// Registers a class as a target for good, and keeps its module loaded. DataAccessTokenBase, Identifier and
// ElementId are targets from the start. A new target after the analysis has the dictionary analysed again,
// which must not happen during a load or a walk.
class RegisterAccessibleToClass {
public:
    explicit RegisterAccessibleToClass(const ARuntimeClass* cls);
    explicit RegisterAccessibleToClass(const AccessibleToClass& target)
        : RegisterAccessibleToClass(target.getClass()) {}
};

} // namespace DictionaryAnalysisDefs
