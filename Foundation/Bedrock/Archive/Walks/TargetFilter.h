// Tells a visitor which objects it need not enter, because no object of the class that it looks for can lie
// in them.
#pragma once

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Core/Containers/AddressMap.h"

class TargetFilter {
public:
    // The target must be registered: see Accessibility.h. Runs the dictionary analysis.
    explicit TargetFilter(const ARuntimeClass* target) : m_target(analysed(target)) {}

    const ARuntimeClass* target() const { return m_target.getClass(); }
    // During a file preview the analysis knows no graph, and everything is entered.
    bool mayHoldTarget(const ARuntimeClass* cls) {
        if (const bool* const known = m_results.find(cls)) return *known;
        DictionaryAnalysis& analysis = dictionaryAnalysis();
        return m_results
            .insert(cls, !analysis.isComplete() || analysis.isAccessible({/*ownerOf=*/false, cls}, m_target))
            .first;
    }

private:
    static const ARuntimeClass* analysed(const ARuntimeClass* cls) {
        dictionaryAnalysis().initialize();
        return cls;
    }

    DictionaryAnalysisDefs::AccessibleToClass m_target;
    AddressMap<bool> m_results; // by class
};
