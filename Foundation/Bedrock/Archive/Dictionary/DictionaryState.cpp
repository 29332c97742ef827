/*
 * Forwards calls to the installed analysis; without one, nothing is initialized and invalidation
 * does nothing.
 */
#include "Bedrock/Archive/Dictionary/DictionaryState.h"

#include <atomic>

namespace {

constinit std::atomic<const DictionaryState::Analysis*> g_analysis = nullptr;

} // namespace

const DictionaryState::Analysis* DictionaryState::setAnalysis(const Analysis* analysis) {
    return g_analysis.exchange(analysis);
}

bool DictionaryState::isInitialized() {
    // Read once, so that the test and the call use the same record during an exchange.
    const Analysis* const analysis = g_analysis;
    return analysis && analysis->isInitialized();
}

void DictionaryState::invalidate(bool mustNotBeInitialized) {
    if (const Analysis* const analysis = g_analysis) analysis->invalidate(mustNotBeInitialized);
}
