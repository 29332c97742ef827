// Stores a model, a graph of persistent objects, into a byte stream and loads it again, also after its
// classes have changed. Bedrock/Archive/FORMAT.md, in the source tree, describes the bytes.
//
//     #include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
//     #include "Bedrock/Archive/Streams/MyArchive.h"
//
//     MyArchive out(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
//     AArchive writer(std::make_shared<ArchiveClassMaps>(), &out, nullptr);
//     writer.StoreHeader(nullptr, 0);
//     writer.StoreModel(&building, {});
//     writer.Close();
//
//     MyArchive in(&file, MyArchive::load);
//     AArchive reader(std::make_shared<ArchiveClassMaps>(), &in, nullptr);
//     if (!reader.LoadHeader(nullptr, 0)) return {}; // not an archive
//     GenericOwner loaded = reader.LoadModel({});
//     reader.Close();
//
// Failures are thrown by pointer: Archive::Exception, or the CException of the stream below. After one, call
// Abort. An archive is used by one thread at a time, and never owns its streams.
#pragma once

#include "Bedrock/Archive/Graph/GenericOwner.h"
#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <memory>

class ADocument; // the application's
class AArchiveHeader;
class AArchiveImpl;
class AObject;
class AProgressCtrl;
class ArchiveClassMaps;
class Element; // the application's
class ISegmentedBlockWriter;
class MyArchive;
template <class Value> class AddressMap;

namespace Archive {

class ByteBucket;

// How a stored graph is framed. The loader must be given the value that the store was given.
enum class Integrity : int { Plain = 0, ByteCounted = 1, Checksummed = 2 };

} // namespace Archive

class AArchive {
public:
    BEDROCK_CLASS_ALLOCATION

    struct StoreModelOptions {
        // Whether a plain pointer to an object that nothing stored owns makes StoreModel return false instead
        // of throwing Archive::BadReference. Such a graph cannot be loaded.
        bool m_allowUnresolved = false;
        // Objects that are stored elsewhere: pointers to them are stored, they themselves are not.
        const Arr<const void*>* m_excludedObjects = nullptr;
        // For many small stores with the same excluded objects, which must differ and not be null: their
        // positions in that list, from 1. Without it, each store lists them again.
        const AddressMap<std::uint32_t>* m_excludedTags = nullptr;
        // Is set to positions from 0 to 10000, but to none above the number of objects: fill the bar yourself
        // afterwards. Inside a ThrowOnCancelScope the user's cancel ends the store.
        AProgressCtrl* m_progress = nullptr;
        // Leaves out the root's class, which the class maps must hold already and LoadModel must be told.
        bool m_rootClassImplied = false;
        // The document that the graph belongs to. It decides between the definitions of a schema in conflict:
        // an entity with another definition is stored as this document's, and a warning names the fields that
        // it loses. Without one, the load is taken to know no document either.
        ADocument* m_document = nullptr;
        Archive::Integrity m_integrity = Archive::Integrity::Plain;
        AString m_streamName = {};
        std::uint32_t* m_byteCountOut = nullptr;        // receives the size of a byte-counted graph
        ISegmentedBlockWriter* m_blockWriter = nullptr; // required unless the integrity is Plain
    };

    struct LoadModelOptions {
        // Take the places of the store's excluded objects, in the same order. The archive cannot check their
        // classes.
        const Arr<const void*>* m_externals = nullptr;
        Archive::Integrity m_integrity = Archive::Integrity::Plain;
        int m_streamId = 0;            // for the bucket of EatModel
        AString m_streamName = {};     // for warnings
        bool* m_upgradedOut = nullptr; // is set if an upgrade or `afterLoad` ran, and otherwise left alone;
                                       // whether classes have changed: see ArchiveClassMaps::oldLoadFormat
        std::uint32_t* m_byteCountOut = nullptr;
        // The DocUpgradeKey that upgrades receive: this element, else the root if `m_rootIsUpgradeKey`, else
        // the first external.
        Element* m_upgradeKeyElement = nullptr;
        bool m_rootIsUpgradeKey = false;
        // Refuses a file in which a thousand objects own each other in a row. Their destructors may need more
        // stack than there is.
        bool m_refusesLongChains = false;
    };

    // The direction is that of `contents`, which may be null until setContents. Class definitions go to
    // `format`; when that is a stream of its own, the writer completes it with
    // ArchiveClassMaps::storeAllClasses, and a loader reads it with loadAllClasses before the first model,
    // but after LoadHeader. Pass no header if StoreHeader or LoadHeader will be called.
    AArchive(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* contents, MyArchive* format,
             std::shared_ptr<AArchiveHeader> header);
    AArchive(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* stream,
             std::shared_ptr<AArchiveHeader> header);
    AArchive(const AArchive&) = delete;
    AArchive& operator=(const AArchive&) = delete;
    virtual ~AArchive();

    bool IsLoading() const;
    bool IsStoring() const;
    bool HasFormatArchive() const;
    // While a byte-counted graph is stored or loaded, the stream in memory that holds it.
    MyArchive* getContentsArchive() const;
    MyArchive* getFormatArchive() const;
    void setFormatArchive(MyArchive* format);
    // Leaves the format stream as it is.
    void setContents(MyArchive* contents);
    std::shared_ptr<ArchiveClassMaps> getClassMaps() const;
    void setClassMaps(std::shared_ptr<ArchiveClassMaps> classMaps);
    AString getFileName() const;

    // Both require an archive without a header. A store drops its header when it ends; a load keeps it until
    // ForgetHeader.
    void StoreHeader(const void* applicationData, std::uint32_t size);
    // Fills `applicationData` with the first `size` bytes of the stored ones. Returns null if the stream
    // holds no header, fewer bytes than that, or any while `applicationData` is null. Throws
    // Archive::FutureFile.
    std::shared_ptr<AArchiveHeader> LoadHeader(void* applicationData, std::uint32_t size);
    std::shared_ptr<AArchiveHeader> getHeader() const;
    void ForgetHeader();

    // Stores `root` and all that it owns, directly or not. The graph must not change meanwhile. Returns false
    // if references stay unresolved and the options allow that.
    bool StoreModel(const AObject* root, const StoreModelOptions& options);
    bool StoreModel(const void* root, const ARuntimeClass* rootClass, const StoreModelOptions& options);
    // Frames a graph that is already in stored form.
    void StoreRaw(const void* bytes, std::uint32_t size, const StoreModelOptions& options);

    // Loads one graph whole and runs its upgrades, or throws and leaves no object behind. The result is empty
    // for an empty section, and for an unframed graph whose root class no longer exists. Its class is
    // whatever the stream says: check it with verifyClass (StdSerializer.h).
    //
    // Objects whose class this program lacks are left out without a warning, and the next store loses them.
    // Their classes are those in `getClassMaps()->classLoadArray()` whose `runtimeClass` is null; tell the
    // user before you save over such a model.
    //
    // A wrong checksum only warns and sets `*corrupted`, unless Options::deleteCorruptedOnOpen. `rootClass`
    // is given exactly if the store had `m_rootClassImplied`. `bucket` receives a byte-counted graph's bytes.
    GenericOwner LoadModel(const LoadModelOptions& options, bool* corrupted = nullptr,
                           const ARuntimeClass* rootClass = nullptr, Archive::ByteBucket* bucket = nullptr);
    // Passes over one graph; a byte-counted one is only checked, not built. Returns false if it was empty.
    // Class definitions inside it are passed over too, and later graphs that depend on them throw
    // Archive::BadClass. To skip graphs freely, define the classes beforehand (storeAllClasses).
    bool EatModel(const LoadModelOptions& options, bool* corrupted = nullptr,
                  const ARuntimeClass* rootClass = nullptr, Archive::ByteBucket* bucket = nullptr);

    // Closes the contents stream, which writes out its buffer; its file and the format stream stay open.
    void Close();
    // Aborts the contents stream, which drops its buffer.
    void Abort();

private:
    friend class ArchiveClassMaps;

    std::unique_ptr<AArchiveImpl> m_impl;
};
