/*
 * Takes over a pipe, tells it when its target end starts and finishes, and then destroys it;
 * misuse gets a warning and changes nothing.
 */
#include "Bedrock/Tasks/Parallel/PipeHolder.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

bool PipeHolder::warnUnless(bool ok) {
    if (!ok) dbgWarn("PipeHolder problem");
    return ok;
}

bool PipeHolder::assign(Owner<_PipeBase>&& pipe) {
    if (!warnUnless(pipe && !m_pipe)) return false;
    m_pipe = std::move(pipe);
    return true;
}

bool PipeHolder::assignAndPrime(Owner<_PipeBase>&& pipe) {
    // Returns early so that a refused call does not ready a pipe already held.
    if (!assign(std::move(pipe))) return false;
    m_pipe->readyTarget();
    return true;
}

void PipeHolder::flush() {
    if (!warnUnless(bool(m_pipe))) return;
    m_pipe->finishTarget();
    m_pipe.destroy();
}
