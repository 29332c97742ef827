/*
 * Makes, copies and destroys blocks whose size is known only at run time. The header is
 * constructed at the start of a zeroed allocation, and the schema's fields are then built behind
 * it, in list order, by their traits. Creating and cloning share one builder, whose result has no
 * reference yet; a smart pointer or createForDD adds the first.
 */
#include "Bedrock/ExtensibleStorage/ESBlob.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/ExtensibleStorage/ESFieldTraits.h"
#include "Bedrock/ExtensibleStorage/ESSchema.h"
#include "Bedrock/Interface/PublicFrame.h"

#include <cstring>

// A file or a text may name this class itself. As with `createForDD`, the owner's reference must be counted.
template <> void* DDImpl::ClassAccess<ESBlob>::create() {
    ESBlob* const block = new ESBlob;
    block->getRefCt().addReference();
    return block;
}

BEDROCK_DEFINE_PERSISTENT(ESBlob) {}

ESBlob::ESBlob(ESSchema* schema) : m_schema(schema) { CHECK_POINTER(schema); }

ESBlob::~ESBlob() {
    if (m_schema) destroyFields(m_schema->m_fields.size());
}

// As a destroying delete, this runs before any destructor, so it can return and leave the block
// intact for its other users.
void ESBlob::operator delete(ESBlob* block, std::destroying_delete_t) {
    // A smart pointer has given up its reference already, and the last one leaves none.
    if (block->m_refCount.get() > 0 && !block->m_refCount.removeReference()) return;
    block->ESBlob::~ESBlob();
    Allor::Native::deallo(block);
}

COWPtr<ESBlob> ESBlob::create(ESSchema* schema) {
    CHECK_POINTER(schema);
    CHECK_STATE(schema->getImpl() != nullptr, s_noClass);
    return build(*schema, /*source=*/nullptr);
}

void* ESBlob::createForDD(ESSchema* schema) {
    CHECK_POINTER(schema);
    CHECK_STATE(schema->getImpl() != nullptr, s_noClass);
    ESBlob* const block = build(*schema, /*source=*/nullptr);
    block->m_refCount.addReference();
    return block;
}

RefPtr<ESBlob> ESBlob::clone() const { return m_schema ? build(*m_schema, this) : nullptr; }

ESBlob* ESBlob::build(ESSchema& schema, const ESBlob* source) {
    const auto size = std::size_t(schema.getImpl()->getSize());
    // Zeroing precedes the constructor, so a field whose traits have no defaultConstruct starts as
    // zero bytes.
    ESBlob* const block = new (std::memset(Allor::Native::newObject(size), 0, size)) ESBlob(&schema);
    int made = 0;
    try {
        for (const ESField& field : schema.m_fields) {
            const ESFieldTraitsBase& traits = *field.getTraits();
            if (source)
                traits.copyConstruct(source->storageOf(field), block->storageOf(field));
            else if (traits.defaultConstruct)
                traits.defaultConstruct(block->storageOf(field));
            // Counted once the field is complete: if the third one throws, `made` is 2 and the
            // first two are destroyed.
            ++made;
        }
    } catch (...) {
        block->destroyFields(made);
        // Without a schema the destructor skips the fields, which are already destroyed. The count
        // is still 0, so the delete goes straight on to free the block.
        block->m_schema = nullptr;
        delete block;
        throw;
    }
    return block;
}

// The first `count` of the schema's list, last first.
void ESBlob::destroyFields(int count) {
    for (int i = count - 1; i >= 0; --i) {
        const ESField& field = m_schema->m_fields[i];
        if (const auto destroy = field.getTraits()->destroy) destroy(storageOf(field));
    }
}

const ARuntimeClass* ESBlob::getRuntimeClass_() const {
    return m_schema ? m_schema->getImpl() : s_GetARunTimeClass();
}

void* ESBlob::storageOf(const ESField& field) {
    // Offsets count from the start of the header, not from its end.
    return reinterpret_cast<std::byte*>(this) + field.getEntry()->getFieldOffset();
}

const void* ESBlob::storageOf(const ESField& field) const {
    return const_cast<ESBlob*>(this)->storageOf(field);
}
