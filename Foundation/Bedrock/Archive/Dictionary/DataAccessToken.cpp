/*
 * Resolves a token to the element at the end of its chain of owners, and raises touch events on
 * behalf of that element. The second half finds, for a given object, the helper that turns its
 * owner's token into its own, searching from the object's class towards its bases.
 */
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Dictionary/TouchEvents.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

BEDROCK_DEFINE_PERSISTENT(DataAccessTokenBase) {}

namespace {

const char* nameOf(DataAccessTokenBase::ParentType type) {
    switch (type) {
    case DataAccessTokenBase::PT_None:
        return "PT_None";
    case DataAccessTokenBase::PT_Element:
        return "PT_Element";
    case DataAccessTokenBase::PT_Token:
        return "PT_Token";
    default:
        // The application's parent types 3 and 4 end up here.
        return "FIX ME";
    }
}

Element* elementOf(const DataAccessTokenBase* token) {
    // A token made from a null parent token still has type `PT_Token`: its word is 0 + 2 - 1 = 1,
    // which reads back as type 1 + 1 = 2 and parent null. The loop then stops on null, hence the
    // warning below.
    while (token && token->getParentType() == DataAccessTokenBase::PT_Token)
        token = static_cast<const DataAccessTokenBase*>(token->getParent());
    if (!token) {
        dbgWarn("Where is the token?");
        return nullptr;
    }
    // A chain may also end in `PT_None` or in an application's parent, which must not be cast to
    // an element.
    const bool namesElement = token->getParentType() == DataAccessTokenBase::PT_Element;
    return namesElement ? static_cast<Element*>(token->getParent()) : nullptr;
}

} // namespace

void DataAccessTokenBase::dump(ADumpContext& dc) const {
    dc.printf("token(%s, %p)", nameOf(getParentType()), getParent());
}

Element* DataAccessToken::getElementFromToken() { return elementOf(this); }

const Element* DataAccessToken::getElementFromToken() const { return elementOf(this); }

void DataAccessToken::preTouchElement() const {
    if (const Element* const element = elementOf(this)) EventPreTouchElement(element).raise();
}

void DataAccessToken::markAtomTouched(AtomType type, int otherData) {
    if (Element* const element = elementOf(this))
        EventMarkAtomTouched(element, ElementId(), otherData, type).raise();
}

void DataAccessToken::markAtomTouched(AtomType type, ElementId otherId) {
    if (Element* const element = elementOf(this))
        EventMarkAtomTouched(element, otherId, EventMarkAtomTouched::s_noData, type).raise();
}

DataAccessTokenHelper::DataAccessTokenHelper(const ARuntimeClass* cls) : DetachedVirtualSlot(cls) {
    // This cannot move to the base constructor, where `getStaticRegistrar` is still pure virtual.
    registerInstance();
}

DataAccessTokenHelper* DataAccessTokenHelper::getSlot(const ARuntimeClass* cls) {
    return static_cast<DataAccessTokenHelper*>(get(cls, s_registrar()));
}

DataAccessTokenBase DataAccessTokenHelper::tradeDataAccessTokenBase(void* object, const ARuntimeClass* cls,
                                                                    const DataAccessTokenBase& token) {
    if (!object) return token;
    for (; cls; cls = cls->getBaseClass()) {
        if (cls->getDetachedVTable()->isEmpty())
            continue; // nearly every class, and this runs for every object
        // `getSlot` looks at one class only, so this loop does the climbing. If D has no helper
        // but its base B has one, the helper receives B as `cls`, not D.
        if (const DataAccessTokenHelper* const helper = getSlot(cls))
            return helper->trade(object, cls, token);
    }
    return token;
}

DetachedVirtualSlot::StaticRegistrar& DataAccessTokenHelper::s_registrar() {
    // Built on first use, so that helpers which are static objects can register during
    // initialisation. `OwnClassOnly` is never promoted, so helpers may still be added after
    // lookups.
    static StaticRegistrar registrar("DataAccessTokenHelper", StaticRegistrar::Mode::OwnClassOnly);
    return registrar;
}
