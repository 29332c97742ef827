// The storage of one entity: this header and, behind it in the same allocation, the values of all fields at
// the offsets that the schema's class gives them. Copies of an entity share a block until one of them is
// written.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

#include <new>

class ESField;
class ESSchema;

class ESBlob : public AObject {
public:
    BEDROCK_CLASS_MEMBERS(ESBlob, AObject)
    BEDROCK_DICTIONARY_MEMBERS(ESBlob)

    // A header alone, without a schema.
    ESBlob() = default;
    ESBlob(const ESBlob&) = delete;
    ESBlob& operator=(const ESBlob&) = delete;
    ~ESBlob() override;
    // The dictionary knows an entity as the sole owner of its block, and its users delete what they replace.
    // So deleting a block gives up one reference, and destroys it only with the last.
    static void operator delete(ESBlob* block, std::destroying_delete_t);

    // Both make a block of default values, and throw InvalidOperationException for a schema without a class.
    static COWPtr<ESBlob> create(ESSchema* schema);
    static void* createForDD(ESSchema* schema); // the caller owns its one reference
    // Returns null without a schema. Throws ArgumentException for a value that could not be set, such as a
    // NaN from a file.
    RefPtr<ESBlob> clone() const;

    // The class of the schema, if there is one.
    const ARuntimeClass* getRuntimeClass_() const override;
    ESSchema* getSchema() const { return m_schema; }
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

private:
    friend class ESEntity;

    static constexpr const char* s_noClass =
        "This Schema is unfinished or damaged, and can have no Entities.";

    explicit ESBlob(ESSchema* schema);

    // Copies the values of `source`, unless that is null. The result has no reference yet.
    static ESBlob* build(ESSchema& schema, const ESBlob* source);
    void destroyFields(int count);
    void* storageOf(const ESField& field);
    const void* storageOf(const ESField& field) const;

    mutable ThreadSafeReferenceCount m_refCount;
    ESSchema* m_schema = nullptr;
};
