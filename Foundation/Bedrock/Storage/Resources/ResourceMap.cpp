/*
 * Keeps a module's resource bindings, each a module handle with a table of symbol names, and loads
 * the libraries with translated resources. A map is created before threading starts, gets its name
 * from setProjectSetName() or deploy(), and is made known to ManageResourceMap.
 * initializeResourceOnly() then loads the library for the preferred language first and further
 * languages on later calls. A binding that is superseded is kept until the map dies, because
 * others may hold plain pointers to it.
 */
#include "Bedrock/Storage/Resources/ResourceMap.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Managers/Libraries/ResourceOnlyDllUtils.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

namespace {

// The first map named "Ostin". With constinit no initializer runs at startup that could overwrite
// a pointer already set by another static object's constructor.
constinit ResourceMap* g_productMap = nullptr;

// The path of a library in the best folder for a language; an empty language stands for the preferred ones.
AString pathInInstallation(const AString& name, const AString& language) {
    const AString& folder = bootstrapInfo().installedDirectory;
    if (language.isEmpty()) return National::selectLanguageCodeFile(folder, name, u"DLL");
    return National::selectLanguageCodeFile(folder, name, u"DLL",
                                            National::convertLanguageXXXToType(language));
}

// For "Bedrock" the library is "BedrockRes". A failure gives a warning and null, which the callers
// store like any other handle.
HMODULE loadLibrary(const AString& projectSetName, const AString& language) {
    const AString path = pathInInstallation(projectSetName + u"Res", language);
    const HMODULE module = ResourceOnlyDllUtils::loadDLL(path);
    if (!module) dbgWarn(AString().format("Failure to load resource-only DLL %s", path));
    return module;
}

// BedrockDB and BedrockUI belong to Bedrock.
AString projectSetNameOf(const AString& moduleName) {
    for (const TCHAR* const suffix : {u"DB", u"UI", u"MFC"}) {
        // "BedrockUI" has 9 characters, so length is 7 and the result "Bedrock". The length goes
        // negative for a name shorter than the suffix, which must be ruled out before mid(). A
        // name with no such suffix gives an empty string.
        const int length = moduleName.getLength() - int(wcslen(suffix));
        if (length >= 0 && moduleName.mid(length).compareNoCase(suffix) == 0) return moduleName.left(length);
    }
    return {};
}

} // namespace

// Deployed means that loading was tried: a null instance counts too, so a library that failed is
// not loaded again.
void ResourceSymbolBinding::setInstance(HMODULE instance) {
    m_instance = instance;
    m_isDeployed = true;
}

// A name that occurs twice keeps its last id, while an id with several names keeps the first.
// Without a table both indexes stay empty.
void ResourceSymbolBinding::buildIndexes() const {
    for (const ResourceName* row = m_symbols; row && row->name; ++row) {
        m_ids[row->name] = row->id;
        m_names.insert({row->id, row->name});
    }
}

unsigned ResourceSymbolBinding::getSymbolId(const AString& name) const {
    // Whichever lookup comes first builds both indexes, and call_once makes other threads wait
    // until they are complete.
    std::call_once(m_indexed, [this] { buildIndexes(); });
    const auto found = m_ids.find(name);
    return found == m_ids.end() ? 0 : found->second;
}

AString ResourceSymbolBinding::getSymbolName(unsigned id) const {
    std::call_once(m_indexed, [this] { buildIndexes(); });
    const auto found = m_names.find(id);
    return found == m_names.end() ? AString() : found->second;
}

ResourceMap::ResourceMap(const ResourceName* resourceOnly, HMODULE instance,
                         const ResourceName* nonLocalized) {
    // The translated part has no module until initializeResourceOnly() sets one.
    if (resourceOnly) m_resourceOnly = makeOwner<ResourceSymbolBinding>(nullptr, resourceOnly);
    if (instance) m_nonLocalized = makeOwner<ResourceSymbolBinding>(instance, nonLocalized);
}

ResourceMap::~ResourceMap() {
    if (g_productMap == this) g_productMap = nullptr;
    // The manager may be gone already when a map is destroyed late, so it is asked for only if it
    // exists.
    if (ManageResourceMap* const manager = ManageResourceMap::singletonIfExists()) manager->forgetMap(this);
}

Owner<ResourceMap> ResourceMap::createFileBasedResourceMap(const ResourceName* resourceOnly, HMODULE instance,
                                                           const ResourceName* nonLocalized) {
    getMainThreadInfo().assertPreThreading("createFileBasedResourceMap");
    Owner<ResourceMap> map = makeOwner<ResourceMap>(resourceOnly, instance, nonLocalized);
    // A map without translated resources is not registered here; it becomes known by deployMap()
    // once it is named.
    if (resourceOnly) manageResourceMap().addMap(map.get());
    return map;
}

ResourceSymbolBinding* ResourceMap::getOtherLocalizedResourceOnly(const AString& language) const {
    const auto found = m_otherLocalized.find(language);
    return found == m_otherLocalized.end() ? nullptr : found->second.get();
}

ResourceSymbolBinding* ResourceMap::addOtherLocalizedResourceOnly(const AString& language) {
    if (!m_resourceOnly) return nullptr;
    Owner<ResourceSymbolBinding>& binding = m_otherLocalized[language];
    // Ids are the same in all languages, so the new binding shares the symbol table and differs in
    // its module. A binding already present for the language is superseded, not deleted.
    replace(binding, makeOwner<ResourceSymbolBinding>(nullptr, m_resourceOnly->symbols()));
    return binding.get();
}

void ResourceMap::replace(Owner<ResourceSymbolBinding>& binding, Owner<ResourceSymbolBinding> successor) {
    // The old binding must be moved out first, as the assignment below would delete it.
    if (binding) m_replaced.push_back(std::move(binding));
    binding = std::move(successor);
}

void ResourceMap::setProjectSetName(const AString& name) {
    if (name == u"Ostin" && g_productMap) {
        if (g_productMap == this) return;
        // This map hands its own resources to the first "Ostin" map and leaves the manager without
        // ever taking the name. Naming the first map again changes nothing.
        g_productMap->replace(g_productMap->m_nonLocalized, std::move(m_nonLocalized));
        manageResourceMap().removeMap(this);
        return;
    }
    if (name == u"Ostin") g_productMap = this;
    m_projectSetName = name;
    // With no library to wait for, the map can be deployed at once.
    if (!m_resourceOnly && m_nonLocalized) manageResourceMap().deployMap(this);
}

void ResourceMap::deploy() {
    if (m_projectSetName.isEmpty()) {
        if (!m_nonLocalized) dbgWarn("Must specify either DLL name or handle");
        const HMODULE module = m_nonLocalized ? m_nonLocalized->getInstance() : nullptr;
        // The name comes from the module's file: "BedrockDB" gives "Bedrock".
        m_projectSetName = projectSetNameOf(ManageResourceMap::getRawDllName(module));
    }
    manageResourceMap().deployMap(this);
}

void ResourceMap::initializeResourceOnly(const AString& name) {
    if (!m_resourceOnly) return;
    // The first call loads the preferred language and must come before threads start. Later calls
    // matter only for names such as "DEU-Bedrock", which loads "BedrockRes" for "DEU", once per
    // language.
    if (!m_resourceOnly->isDeployed()) {
        getMainThreadInfo().assertPreThreading("initializeResourceOnly");
        m_resourceOnly->setInstance(loadLibrary(name, u""));
        return;
    }
    const int hyphen = name.find(u'-');
    const AString language = name.left(hyphen);
    if (hyphen < 0 || getOtherLocalizedResourceOnly(language)) return;
    const HMODULE module = loadLibrary(name.mid(hyphen + 1), language);
    // Not null, since a map without m_resourceOnly has returned above.
    addOtherLocalizedResourceOnly(language)->setInstance(module);
}
