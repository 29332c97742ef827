// One asset of a renderer's library, such as a material, a light or a texture: a collection of properties
// that knows where it comes from. It is a property itself, so it can be connected to a property of another
// asset.
#pragma once

#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Properties/Assets/AProperties.h"

class ARasterImage;

class RenderingAsset : public AProperties {
public:
    BEDROCK_PERSISTENT(RenderingAsset, AProperties)
    static constexpr const char* hasPersistentName(int*) { return "Asset"; }

    static constexpr const TCHAR* GENERIC = u"Generic";                      // the default name
    static constexpr const TCHAR* SYSTEM_LIBRARY = u"assetlibrary_base.zvq"; // the default library
    // The names of well-known members.
    static constexpr const TCHAR* KEYWORD = u"keyword";
    static constexpr const TCHAR* DESCRIPTION = u"description";
    static constexpr const TCHAR* LOCATION = u"location";
    static constexpr const TCHAR* SYSTEM = u"system";
    static constexpr const TCHAR* CATEGORY = u"category";
    static constexpr const TCHAR* THUMBNAIL = u"thumbnail";
    static constexpr const TCHAR* PREVIEWSCENE = u"PreviewScene";

    RenderingAsset();
    RenderingAsset(const AString& name, RenderingAssetType::Enum eType);
    RenderingAsset(const RenderingAsset& other);
    ~RenderingAsset() override;

    void dump(ADumpContext& dc) const override;
    void assign(const AProperty& other) override;
    // The clone of an asset named "Decal" keeps only name, type and members, and so do the assets chained to
    // it through "surface_material".
    RenderingAsset* clone() const override;
    // Compares name, type, members, scene, and the library name without regard to case; with a plain
    // collection, only the members.
    bool isEqual(const AProperty& other) const override;
    PropertyType::Enum getType() const override { return PropertyType::Asset; }
    bool write(AStorage& storage) const override;
    bool read(AStorage& storage) override;

    AString getTitle() const { return m_title; } // it is not stored
    void setTitle(AString title) { m_title = std::move(title); }
    AString getLibraryName() const { return m_sLibrary; }
    AString getScene() const { return m_sScene; }
    void setScene(AString scene) { m_sScene = std::move(scene); }
    RenderingAssetType::Enum getAssetType() const { return m_eAssetType; } // from a file it can be any number
    bool isGeneric() const { return isGeneric_(); }
    bool isGeneric_() const { return getName() == GENERIC; }

    // Display names. Those of the map types and of All are empty.
    static const AString& getAssetTypeName(RenderingAssetType::Enum type);
    static const AString& getAssetTypeName_(RenderingAssetType::Enum type);
    static RenderingAssetType::Enum getAssetTypeByName(const AString& name) {
        return getAssetTypeByName_(name);
    }
    static RenderingAssetType::Enum getAssetTypeByName_(const AString& name); // Invalid if none has it

    // Returns whether the edit scope would accept this asset with the property in place of the member of its
    // name, or appended to that member if it is a list. Destroys the property in every case, also when it
    // throws.
    bool isValidProperty(AProperty* pProperty) const;
    bool isValidProperty_(AProperty* property) const;

    // Returns a new 32-bit bitmap of the preview, owned by the caller; null if there is none or it cannot be
    // decoded. Both need the imaging library to convert between bitmaps and stored bytes.
    ARasterImage* getImage() const;
    void setImage(ARasterImage* image); // takes ownership; null removes the preview
    // Returns where the file of the member "thumbnail" is expected on this machine: in a material library or
    // below the temporary folder. A relative path with two folders or more is returned as it is. Empty if
    // there is no such string. Creating the folder may throw CFileException*.
    AString getExternalThumbnailFile(bool createFolder) const;

private:
    static const Arr<AString>& getTypeNames();
    Owner<RenderingAsset> cloneDecal() const;
    Owner<ARasterImage> copyImage() const;

    AString m_title;
    AString m_sLibrary = SYSTEM_LIBRARY;
    AString m_sScene;
    Owner<ARasterImage> m_oImage;
    RenderingAssetType::Enum m_eAssetType;
};

// Passes an asset between modules in a RefPtr, whoever owns it.
class RenderingAssetHolder {
public:
    virtual ~RenderingAssetHolder() = default;
    virtual const RenderingAsset* getAsset() const = 0;
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

private:
    mutable ThreadSafeReferenceCount m_refCount;
};

// The asset must outlive the holder.
class RenderingAssetHolderConst : public RenderingAssetHolder {
public:
    explicit RenderingAssetHolderConst(const RenderingAsset* asset) : m_asset(asset) {}
    const RenderingAsset* getAsset() const override { return m_asset; }

private:
    const RenderingAsset* m_asset;
};

class RenderingAssetHolderOwner : public RenderingAssetHolder {
public:
    explicit RenderingAssetHolderOwner(RenderingAsset* asset) : m_asset(asset) {}
    const RenderingAsset* getAsset() const override { return m_asset.get(); }

private:
    Owner<RenderingAsset> m_asset;
};

// Orders assets by their integer "sort_order", which counts as 0 where it is missing.
struct EnvironmentAssetPriorityComparer {
    bool operator()(const RenderingAsset* a, const RenderingAsset* b) const;
};
