// Serves the assets of one library. Other modules implement managers and register them here.
//
// The registry has no lock: its operations must not run at the same time. It releases what is left in it when
// the library is unloaded, so a module unregisters its managers before it is closed. Identifiers are compared
// without regard to case.
#pragma once

#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Core/Text/AString.h"

class AWidgetDef;
class RenderingAsset;

class RenderingAssetManager {
public:
    virtual ~RenderingAssetManager() = default;
    // Returns whether this manager serves assets with that library name.
    virtual bool supportsLibrary(const AString& libraryName) const = 0;
    // It must not be empty, nor change while the manager is registered.
    virtual AString getLibraryIdentifier() const = 0;
    // Returns new definitions of the controls that edit the asset, owned by the caller; or null.
    virtual AWidgetDef* createWidgetDef(RenderingAsset* asset) = 0;
    // Returns the full path of an image file that an asset refers to.
    virtual AString resolveFilePath(const AString& path) = 0;

    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    // Takes a reference to the manager, and releases the one that had its identifier.
    static void registerManager(RenderingAssetManager* manager);
    static void unregisterManager(const AString& identifier);

protected:
    friend class AWidgetDefImageFileReference;
    friend class AWidgetDefMappable;

    // The result is null or valid while it stays registered. Of several that serve an asset, the one whose
    // identifier sorts first is chosen.
    static RenderingAssetManager* getManagerFor(const AString& identifier);
    static RenderingAssetManager* getManagerFor(const RenderingAsset* asset);

private:
    mutable ThreadSafeReferenceCount m_refCount;
};
