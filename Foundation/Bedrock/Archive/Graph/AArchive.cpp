/*
 * Forwards each call to the one AArchiveImpl that the constructor creates, so the streams, the
 * header and the class maps live there and callers depend on no more than the public class. A
 * store runs StoreHeader, StoreModel and Close; a load runs LoadHeader, LoadModel and Close, on an
 * archive whose contents stream has that direction. Abort takes the place of Close after a
 * failure.
 */
#include "Bedrock/Archive/Graph/AArchive.h"

#include "Bedrock/Archive/Graph/AArchiveImpl.h"

AArchive::AArchive(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* contents, MyArchive* format,
                   std::shared_ptr<AArchiveHeader> header)
    : m_impl(std::make_unique<AArchiveImpl>(std::move(classMaps), contents, format, std::move(header))) {}

// Passing one stream twice makes HasFormatArchive false, since that compares the two pointers, and
// class definitions then go in among the contents.
AArchive::AArchive(std::shared_ptr<ArchiveClassMaps> classMaps, MyArchive* stream,
                   std::shared_ptr<AArchiveHeader> header)
    : AArchive(std::move(classMaps), stream, stream, std::move(header)) {}

// Defined here, where AArchiveImpl is a complete type; the header only declares it, and the
// unique_ptr could not delete it there.
AArchive::~AArchive() = default;

bool AArchive::IsLoading() const { return m_impl->IsLoading(); }
bool AArchive::IsStoring() const { return m_impl->IsStoring(); }
bool AArchive::HasFormatArchive() const { return m_impl->HasFormatArchive(); }
MyArchive* AArchive::getContentsArchive() const { return m_impl->getContentsArchive(); }
MyArchive* AArchive::getFormatArchive() const { return m_impl->getFormatArchive(); }
void AArchive::setFormatArchive(MyArchive* format) { m_impl->setFormatArchive(format); }
// After construction with a single stream, a different contents stream leaves the format pointer
// on the former one, so HasFormatArchive turns true until setFormatArchive is given the new stream
// too.
void AArchive::setContents(MyArchive* contents) { m_impl->setContents(contents); }
std::shared_ptr<ArchiveClassMaps> AArchive::getClassMaps() const { return m_impl->getClassMaps(); }
void AArchive::setClassMaps(std::shared_ptr<ArchiveClassMaps> classMaps) {
    m_impl->setClassMaps(std::move(classMaps));
}
AString AArchive::getFileName() const { return m_impl->getFileName(); }

void AArchive::StoreHeader(const void* applicationData, std::uint32_t size) {
    m_impl->StoreHeader(applicationData, size);
}
std::shared_ptr<AArchiveHeader> AArchive::LoadHeader(void* applicationData, std::uint32_t size) {
    return m_impl->LoadHeader(applicationData, size);
}
std::shared_ptr<AArchiveHeader> AArchive::getHeader() const { return m_impl->getHeader(); }
void AArchive::ForgetHeader() { m_impl->ForgetHeader(); }

bool AArchive::StoreModel(const AObject* root, const StoreModelOptions& options) {
    return m_impl->StoreModel(root, options);
}
bool AArchive::StoreModel(const void* root, const ARuntimeClass* rootClass,
                          const StoreModelOptions& options) {
    return m_impl->StoreModel(root, rootClass, options);
}
void AArchive::StoreRaw(const void* bytes, std::uint32_t size, const StoreModelOptions& options) {
    m_impl->StoreRaw(bytes, size, options);
}

GenericOwner AArchive::LoadModel(const LoadModelOptions& options, bool* corrupted,
                                 const ARuntimeClass* rootClass, Archive::ByteBucket* bucket) {
    return m_impl->LoadModel(options, corrupted, rootClass, bucket);
}
bool AArchive::EatModel(const LoadModelOptions& options, bool* corrupted, const ARuntimeClass* rootClass,
                        Archive::ByteBucket* bucket) {
    return m_impl->EatModel(options, corrupted, rootClass, bucket);
}

void AArchive::Close() { m_impl->Close(); }
void AArchive::Abort() { m_impl->Abort(); }
