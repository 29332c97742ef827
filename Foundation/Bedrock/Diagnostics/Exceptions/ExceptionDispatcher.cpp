/*
 * Keeps weak links to handlers in the order of their registration and offers an exception to each
 * in turn. One pointer search serves both to refuse duplicates and to find what to remove.
 */
#include "Bedrock/Diagnostics/Exceptions/ExceptionDispatcher.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

int ExceptionDispatcher::find(const ExceptionHandler* handler) const {
    for (int i = 0; i < m_handlers.size(); ++i)
        if (m_handlers[i].ptr() == handler) return i;
    return -1;
}

void ExceptionDispatcher::addExceptionHandler(ExceptionHandler* handler) {
    if (find(handler) >= 0) return dbgWarn(u"Exception Handler can not be registered twice");
    m_handlers.appendOne(ProxyLink(handler));
}

bool ExceptionDispatcher::removeExceptionHandler(ExceptionHandler* handler) {
    const int place = find(handler);
    if (place < 0) return false;
    m_handlers.remove(place);
    return true;
}

bool ExceptionDispatcher::onException(const ApplicationException* exception, const IExceptionHandler*) {
    // Handlers may change the list while they run, so the loop walks a copy: one added meanwhile
    // is first called for the next exception.
    const Arr<ProxyLink> handlers = m_handlers;
    bool handled = false;
    // A link to a destroyed handler gives null and is skipped. Handling does not end the loop;
    // later handlers are still called, with null as `from`.
    for (const ProxyLink& link : handlers)
        if (const auto handler = static_cast<ExceptionHandler*>(link.ptr()))
            handled |= handler->onException(exception, handled ? nullptr : this);
    return handled;
}
