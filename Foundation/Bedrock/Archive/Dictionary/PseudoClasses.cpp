/*
 * Gives each of ten plain data types, such as bool or int, a class record with a table of one
 * field, and a persistent class to go with it. Constructing `g_pseudoClasses` fills them all in;
 * the functions at the end then convert between data type, record and tag by position, the tag
 * being the number of the data type.
 */
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Platform/Base/NeverDestroyed.h"

namespace {

template <ADataType Type, class T> class PseudoClass {
public:
    // Constant-initialized, so its address, name and size are there before any constructor runs,
    // and `s_records` can be a constant expression.
    static constinit inline ARuntimeClass s_record{
        {.runtimeName = nameOfDataType(Type), .size = sizeof(T), .isPseudoClass = true}};

    PseudoClass()
        : m_entry(AString(nameOfDataType(Type)) + "field", 0, Type, SimpleFieldContainerManager::Instance(),
                  nullptr, &s_record),
          m_table(alignof(T), &m_entry, 1, /*schemaNumber=*/0) {
        ARuntimeClassMemberInit(
            &s_record, nameOfDataType(Type), sizeof(T), /*mfcSchema=*/0, []() -> void* { return nullptr; },
            /*getBase=*/nullptr, [](void* value) { delete static_cast<T*>(value); }, &m_table,
            /*propertyTemplate=*/nullptr, /*pseudoClass=*/true, /*newDetachedVTable=*/false);
        const ARuntimeClassInit init(&s_record);
        PersistentClass& stored = *DDImpl::getPseudoPersistentClass(unsigned(Type));
        stored.tag = std::uint16_t(Type);
        stored.runtimeClass = &s_record;
        stored.addField({.entry = &m_entry});
    }
    // The table and the stored class are given the address of `m_entry`, so a copy would still
    // refer to the entry of the original.
    PseudoClass(const PseudoClass&) = delete;

private:
    ADDEntry m_entry;
    ADDTable m_table;
};

template <class... Class> struct PseudoClasses : Class... {
    static constexpr const ARuntimeClass* s_records[] = {&Class::s_record...};
};

// In the order of their data types.
using AllPseudoClasses =
    PseudoClasses<PseudoClass<ADataType::Bool, bool>, PseudoClass<ADataType::Char, char>,
                  PseudoClass<ADataType::Short, short>, PseudoClass<ADataType::Int, int>,
                  PseudoClass<ADataType::Long, LONG>, PseudoClass<ADataType::Float, float>,
                  PseudoClass<ADataType::Double, double>, PseudoClass<ADataType::TChar, TCHAR>,
                  PseudoClass<ADataType::Guid, GUID>, PseudoClass<ADataType::ClassRef, ARuntimeClassRef>>;
constexpr unsigned s_count = std::size(AllPseudoClasses::s_records);

// Must stay above `g_pseudoClasses`: objects of one source file are constructed in the order of
// their definitions, and the constructors of `PseudoClass` write to this array.
PersistentClass g_storedClasses[s_count];
const NeverDestroyed<AllPseudoClasses> g_pseudoClasses;

} // namespace

const ARuntimeClass* DDImpl::getPseudoClass(ADataType type) {
    if (!FieldType::IsPlainDataType(type)) Archive::raiseSoftwareProblemException(nullptr);
    // Relies on data types numbered from 1 in the order of the list: `Bool` is 1 at index 0,
    // `ClassRef` is 10 at index 9. A type of 0 would wrap round to index 4294967295, hence the
    // test first.
    return AllPseudoClasses::s_records[unsigned(type) - 1];
}

ADataType DDImpl::getTypeOfPseudoClass(const ARuntimeClass* cls) {
    for (unsigned i = 0; i < s_count; ++i)
        if (AllPseudoClasses::s_records[i] == cls) return ADataType(i + 1);
    return ADataType::None;
}

PersistentClass* DDImpl::getPseudoPersistentClass(unsigned tag) {
    // Tags 1 to 10 are valid; 0 and anything above 10 give null.
    return tag >= 1 && tag <= s_count ? &g_storedClasses[tag - 1] : nullptr;
}
