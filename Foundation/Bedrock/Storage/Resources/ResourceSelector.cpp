/*
 * Turns a ResourceId, which may hold a symbolic name, a number or both, into the module and number
 * under which Windows finds the resource, and loads it from there. The getters first call
 * initialize(), which picks a binding from the type and set parts of the name and then completes
 * name and number from that binding's table. The static loaders build a temporary selector, take
 * the module from findResource() and pass both on to the system. Without a module in the binding,
 * the search goes through the loaded modules instead.
 */
#include "Bedrock/Storage/Resources/ResourceSelector.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Writing/JournalArchive.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Bedrock/Storage/Resources/ResourceType.h"
#include "Platform/System/Modules.h"
#include "Platform/System/Resources.h"

#include <string_view>

namespace {

// Only its address matters: it lies in this library, which is how moduleAt() finds the module.
constexpr char inThisLibrary = 0;

// Resources are numbered in 16 bits.
UINT resourceNumber(unsigned id) { return id & 0xFFFF; }

// This library is searched also before InitBedrockDLL has made it one of the program's extensions.
HINSTANCE searchModules(unsigned id, UINT systemType) {
    const UINT number = resourceNumber(id);
    const HINSTANCE found = AfxFindResourceHandle(number, systemType);
    // AfxFindResourceHandle returns a default module even when none has the resource, so its
    // answer has to be checked.
    if (FindResourceW(found, number, systemType)) return found;
    return platform::moduleAt(&inThisLibrary);
}

bool loadStringFrom(HINSTANCE module, unsigned id, CString* text) {
    const Resource* const found = FindResourceW(module, resourceNumber(id), RT_STRING);
    if (!found) return false;
    // The size is in bytes, so 10 bytes are 5 characters. The length is passed because no
    // terminator is relied on.
    text->SetString(static_cast<const TCHAR*>(found->data), int(found->size / sizeof(TCHAR)));
    return true;
}

// The name in the symbol table, which is the same for all languages: "String_View_Title" for
// "String_DEU-View_Title".
AString withoutLanguage(const AString& descriptor) {
    const int set = descriptor.find(u'_') + 1;
    const int hyphen = descriptor.find(u'-');
    // The hyphen counts only between the first two underscores. In "String_DEU-View_Title" set is
    // 7, the hyphen is at 10 and the next underscore at 15, so "DEU-" is cut out. In
    // "String_View_A-B" the hyphen at 13 lies behind the underscore at 11 and stays.
    const bool isInSet = hyphen >= set && hyphen < descriptor.find(u'_', set);
    return isInSet ? descriptor.left(set) + descriptor.mid(hyphen + 1) : descriptor;
}

AString firstLineOf(const ResourceId& id) {
    AString text;
    text.loadString(id);
    const int end = text.find(u'\n');
    return end < 0 ? text : text.left(end);
}

} // namespace

int ResourceId::compareCoreId(const CoreId& other) const {
    return ResourceSelector::safeCompare(*this, other.getCoreResourceId());
}

// "String_View_Title" has the type "String". Names with no underscore or with one of the excluded
// beginnings are untyped without a warning; otherwise "ID_FILE_OPEN" would be looked up as type
// "ID".
const ResourceType* ResourceSelector::captureType(const AString& descriptor) {
    const int end = descriptor.find(u'_');
    const std::u16string_view text = descriptor.astr();
    if (end < 0 || text.starts_with(u"ID") || text.starts_with(u"AFX") || text.starts_with(u"DESIGN"))
        return nullptr;
    const ResourceType* const type = ResourceType::lookup(descriptor.left(end));
    if (!type) dbgWarn("non-Ostin resource or bad type fragment");
    return type;
}

void ResourceSelector::findBinding() const {
    ManageResourceMap& manager = manageResourceMap();
    ResourceMap* map = nullptr;
    ResourceSymbolBinding* binding = nullptr;
    AString set;
    m_type = captureType(m_descriptor);
    if (m_type) {
        set = m_descriptor.mid(m_descriptor.find(u'_') + 1);
        const int end = set.find(u'_');
        // A typed name without a second underscore names no set and stays unbound.
        if (end < 0) return;
        set = set.left(end);
        map = manager.lookupDll(set);
    }
    // Untyped names and unknown sets use the default resources.
    if (!map) manager.getDefaultResources(&map, &binding);
    // For the set "DEU-View" this takes the binding for "DEU". If that language has not been
    // added, the result is null and the type decides below, which gives the preferred language.
    if (const int hyphen = set.find(u'-'); map && hyphen >= 0)
        binding = map->getOtherLocalizedResourceOnly(set.left(hyphen));
    if (map && !binding) {
        const bool isNonLocalized = m_type && m_type->behavior() == ResourceTypeBehavior::NonLocalized;
        binding = isNonLocalized ? map->getNonLocalized() : map->getResourceOnly();
    }
    m_binding = binding;
}

void ResourceSelector::initialize() const {
    // While no binding is found, the next getter tries again, so a map that is deployed later can
    // still be picked up.
    if (m_binding) return;
    findBinding();
    // "0" is the written form of no resource; getDescriptor() turns the empty state back into it.
    if (m_descriptor == u"0") {
        m_descriptor = AString();
        m_rawId = NoId;
    }
    const bool isNull = m_descriptor.isEmpty() && int(m_rawId) < 1;
    if (isNull || !m_binding) return;
    // A given number wins over the name. Otherwise the name is looked up, and a name unknown to
    // the table may still be a number in text form, such as "123".
    if (m_rawId == NoId) {
        int number = 0;
        if (const unsigned id = m_binding->getSymbolId(m_type ? withoutLanguage(m_descriptor) : m_descriptor))
            m_rawId = id;
        else if (m_descriptor.toInt(&number))
            m_rawId = unsigned(number);
    }
    // The name is taken from the table again, so that different names of one id end up the same,
    // without a language. safeCompare() relies on this. An id without a name gets its decimal
    // number.
    m_descriptor = m_binding->getSymbolName(m_rawId);
    if (m_descriptor.isEmpty()) m_descriptor.format("%d", int(m_rawId));
}

unsigned ResourceSelector::getRawId() const {
    initialize();
    return m_rawId;
}

ResourceId ResourceSelector::getResourceId() const {
    initialize();
    return ResourceId(m_descriptor, int(m_rawId));
}

AString ResourceSelector::getDescriptor() const {
    initialize();
    return m_descriptor.isEmpty() && m_rawId == NoId ? AString(u"0") : m_descriptor;
}

HINSTANCE ResourceSelector::getResourceInstance() const {
    initialize();
    return m_binding ? m_binding->getInstance() : nullptr;
}

HINSTANCE ResourceSelector::findResource(UINT systemType) const {
    const HINSTANCE instance = getResourceInstance();
    // Also reached when there is a binding but its library is not loaded.
    return instance ? instance : searchModules(m_rawId, systemType);
}

// The name is looked up in the table of this selector's binding; the id is 0 if it is not there.
ResourceId ResourceSelector::getControlId(const AString& name) const {
    initialize();
    return ResourceId(name, m_binding ? int(m_binding->getSymbolId(name)) : 0);
}

ResourceId ResourceSelector::getControlId(unsigned id) const {
    initialize();
    const AString name = m_binding ? m_binding->getSymbolName(id) : AString();
    // The new selector resolves the name by its own type and set, which need not lead to this
    // selector's binding.
    return ResourceSelector(ResourceId(name, int(id))).getResourceId();
}

// Loads a string that may have another id than the selector's, but from the selector's module.
// When that module is known, no other is searched. The last resort, a virtual core string, is open
// to untyped names only.
bool ResourceSelector::loadNearbyString(unsigned id, CString* text) const {
    if (const HINSTANCE instance = getResourceInstance()) return loadStringFrom(instance, id, text);
    if (loadStringFrom(searchModules(id, RT_STRING), id, text)) return true;
    return !m_type && CoreId(u"", int(id)).loadVirtualCoreString(text);
}

bool ResourceSelector::loadString(const ResourceId& id, CString* text) {
    const ResourceSelector selector(id);
    return selector.loadNearbyString(selector.getRawId(), text);
}

HICON ResourceSelector::loadIcon(const ResourceId& id) {
    const ResourceSelector selector(id);
    // The module is searched for the icon group, since LoadIconW takes the group's number and
    // picks the image itself.
    return LoadIconW(selector.findResource(RT_GROUP_ICON), resourceNumber(selector.getRawId()));
}

HICON ResourceSelector::loadIcon(const ResourceId& id, CButton* button) {
    // SetIcon returns the button's previous icon, so null here does not mean that loading failed.
    if (button) return button->SetIcon(loadIcon(id));
    dbgWarn("no button target for loadIcon");
    return nullptr;
}

HCURSOR ResourceSelector::loadCursor(const ResourceId& id) {
    const ResourceSelector selector(id);
    return LoadCursorW(selector.findResource(RT_GROUP_CURSOR), resourceNumber(selector.getRawId()));
}

// Returns a pointer to the resource's own data, not a copy. An unknown type name and a missing
// resource both give null and a size of 0.
const void* ResourceSelector::loadResource(const ResourceId& id, const AString& typeName, int* size) {
    const Resource* found = nullptr;
    if (const ResourceType* const type = ResourceType::lookup(typeName)) {
        const ResourceSelector selector(id);
        const HINSTANCE module = selector.findResource(type->systemType());
        found = FindResourceW(module, resourceNumber(selector.getRawId()), type->systemType());
    }
    if (size) *size = found ? int(found->size) : 0;
    return found ? found->data : nullptr;
}

// No terminator is added, so the caller needs the size to find the end of the text.
const char* ResourceSelector::loadResourceAsciiFile(const ResourceId& id, int* size) {
    return static_cast<const char*>(loadResource(id, u"AsciiFile", size));
}

const unsigned char* ResourceSelector::loadResourceDataFile(const ResourceId& id, int* size) {
    return static_cast<const unsigned char*>(loadResource(id, u"DataFile", size));
}

// A missing dialog is a failure and leaves initialization untouched. Missing initialization data
// is not: the call succeeds and stores null there.
Err ResourceSelector::loadResourceDialogTemplate(const ResourceId& id, const void** dialogTemplate,
                                                 const void** initialization) {
    const void* const dialog = loadResource(id, u"Dialog", nullptr);
    if (dialogTemplate) *dialogTemplate = dialog;
    if (!dialog) return Err::Failure;
    if (initialization) *initialization = loadResource(id, u"DlgInit", nullptr);
    return Err::Success;
}

AString ResourceSelector::formatResourceIdForDiagnostic(const ResourceId& id, bool withText) {
    const ResourceSelector selector(id);
    const AString text = AString().format("%s = %d", selector.getDescriptor(), int(selector.getRawId()));
    return withText ? AString().format("%s (%s)", text, firstLineOf(id)) : text;
}

AString ResourceSelector::formatDialogIdForDiagnostic(const ResourceId& id) {
    return formatResourceIdForDiagnostic(id, /*withText=*/false);
}

AString ResourceSelector::formatResourceIdIntoDescriptor(const ResourceId& id) {
    return AString().format("%s , %s", JournalArchiveBase::enquote(firstLineOf(id)),
                            ResourceSelector(id).getDescriptor());
}

AString ResourceSelector::formatCoreIdIntoDescriptor(CoreId id) {
    return formatResourceIdIntoDescriptor(id.getCoreResourceId());
}

// Takes back the name from the result of formatResourceIdIntoDescriptor(), where it follows the
// last space. Text without a space is returned whole, as reverseFind() gives -1 and mid() then
// starts at 0.
AString ResourceSelector::getResourceNameFromDescriptor(const AString& text) {
    return text.mid(text.reverseFind(u' ') + 1);
}

AString ResourceSelector::formatResourceIdIntoHelpTopic(const ResourceId& id) {
    return u"H" + ResourceSelector(id).getDescriptor();
}

AString ResourceSelector::formatCoreIdIntoHelpTopic(const CoreId& id) {
    return u"H" + id.getCoreDescriptor();
}

int ResourceSelector::safeCompare(const ResourceId& a, const ResourceId& b) {
    const ResourceSelector first(a), second(b);
    const int order = first.getDescriptor().compare(second.getDescriptor());
    // Equal names are ordered by number. The unsigned difference wraps, and the cast restores its
    // sign: 3 - 5 becomes -2.
    return order ? order : int(first.getRawId() - second.getRawId());
}

ResourceId ResourceSelector::safeFromUInt(unsigned id) {
    return ResourceSelector(ResourceId(AString(), int(id))).getResourceId();
}

unsigned ResourceSelector::lookupCommandId(const AString& name) {
    if (name.find(u"Cid(ID_EXTERNAL_TOOLS)") >= 0) return CoreId::FirstExternalCommand;
    // NoId makes initialize() look up the name; it is also the result when the name is neither
    // found nor a number.
    return ResourceSelector(ResourceId(name, int(NoId))).getRawId();
}

AString ResourceSelector::lookupCommandName(CoreId id) {
    // The commands of design options share the name of the first one.
    return (id.isDesignOptionCommand() ? CoreId(u"", CoreId::FirstDesignOption) : id).getCoreDescriptor();
}
