// What the dictionary needs of the analysis, which lies in a higher room and installs these functions.
#pragma once

namespace DictionaryState {

struct Analysis {
    bool (*isInitialized)();
    // Drops the results, because a table has come or gone. With `mustNotBeInitialized`, a finished analysis is a
    // fatal diagnostic. Called from initialisers and destructors at exit, so it must not create a singleton.
    void (*invalidate)(bool mustNotBeInitialized);
};

// The record must stay valid until it is replaced. Null: there is no analysis. Returns the former one.
const Analysis* setAnalysis(const Analysis* analysis);

bool isInitialized();
void invalidate(bool mustNotBeInitialized);

} // namespace DictionaryState
