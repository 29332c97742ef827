#include "Bedrock/Archive/Dictionary/ClassDescription.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/ExitWatch.h"

#include <optional>

namespace {

ADDEntry makeNamedEntry(const char* name, int offset, PairSerialization::EntryMaker makeEntry) {
    try {
        return makeEntry(name, offset);
    } catch (...) {
        dbg::printToStderr(
            AString().format("The field \"%s\" cannot be entered into the data dictionary.\n", name));
        throw;
    }
}

bool isEveryOffsetUnique(const ADDTable& table) {
    for (int i = 1; i < table.numEntries(); ++i)
        if (table.entries()[i].getFieldOffset() == table.entries()[i - 1].getFieldOffset()) return false;
    return true;
}

} // namespace

FieldOptions& FieldOptions::nonsaved() {
    m_entry.getFieldDetailsForWrite().setFlag(FieldFlag::Nonsaved);
    return *this;
}

FieldOptions& FieldOptions::noncopied() {
    m_entry.getFieldDetailsForWrite().setFlag(FieldFlag::Noncopied);
    return *this;
}

FieldOptions& FieldOptions::managedBy(const ContainerManager* manager) {
    m_entry.setContainerManager(manager);
    return *this;
}

FieldOptions& FieldOptions::constructedOwner() {
    if (m_entry.getPointerType() == APointerType::Owner)
        m_entry.getFieldDetailsForWrite().setPointerType(APointerType::ConstructedOwner);
    else
        dbgAssertionFailed();
    return *this;
}

FieldOptions& FieldOptions::asOwner() {
    if (m_entry.IsPtrType())
        m_entry.getFieldDetailsForWrite().setPointerType(APointerType::Owner);
    else
        dbgAssertionFailed();
    m_entry.setCOWPtrs(nullptr);
    return *this;
}

FieldOptions& FieldOptions::asLong() {
    if (m_entry.getDataType() == ADataType::Int) {
        m_entry.getFieldDetailsForWrite().setDataType(ADataType::Long);
        m_entry.setRefClass(DDImpl::getPseudoClass(ADataType::Long));
    } else {
        dbgAssertionFailed();
    }
    return *this;
}

namespace DDImpl {

ClassLayout::ClassLayout(std::size_t alignment, std::ptrdiff_t baseOffset)
    : m_alignment(alignment), m_baseOffset(baseOffset) {}

ClassLayout::~ClassLayout() = default;

FieldOptions ClassLayout::add(ADDEntry entry) {
    return FieldOptions(m_entries.emplace_back(std::move(entry)));
}

void ClassLayout::propertyTemplate(Owner<PropertyTemplate>&& propertyTemplate) {
    m_propertyTemplate = std::move(propertyTemplate);
}

FieldOptions ClassLayout::addField(const char* name, std::ptrdiff_t offset,
                                   PairSerialization::EntryMaker makeEntry) {
    return add(makeNamedEntry(name, int(offset), makeEntry));
}

FieldOptions ClassLayout::addDetached(const char* name, PairSerialization::EntryMaker makeEntry,
                                      const DetachedValue& value, const OnDetachedFieldBase& handler) {
    const std::size_t offset = (m_detachedSize + value.alignment - 1) / value.alignment * value.alignment;
    const ADDEntry entry = makeNamedEntry(name, int(offset), makeEntry);
    m_detachedSize = offset + value.size;
    m_detachedValues.push_back(value);
    return FieldOptions(m_detachedEntries.emplace_back(entry, handler.clone()));
}

struct ClassRegistration::Tables {
    void* createDetachedBlock() const {
        auto* const block = static_cast<std::byte*>(Allor::Native::newObject(detachedSize));
        std::size_t made = 0;
        try {
            for (; made < detachedValues.size(); ++made)
                detachedValues[made].construct(block + detachedEntries[made].getFieldOffset());
        } catch (...) {
            destroyDetachedBlock(block, made);
            throw;
        }
        return block;
    }

    void destroyDetachedBlock(void* block, std::size_t count) const {
        if (!block) return;
        while (count-- > 0)
            detachedValues[count].destroy(static_cast<std::byte*>(block) +
                                          detachedEntries[count].getFieldOffset());
        Allor::Native::deallo(block);
    }

    std::vector<ADDEntry> entries;
    std::vector<ADDEntry> detachedEntries;
    std::vector<ClassLayout::DetachedValue> detachedValues;
    std::size_t detachedSize = 0;
    ADDTable detachedTable;
    std::optional<ADetached> detached;
    std::optional<ADDTable> table;
    Owner<PropertyTemplate> propertyTemplate;
};

ClassRegistration::ClassRegistration(ARuntimeClass* cls, int schema, Describe describe)
    : m_class(cls), m_schema(schema), m_tables(std::make_unique<Tables>()) {
    try {
        describe(*this);
    } catch (...) {
        // An exception that leaves an initialiser ends the process without a word.
        dbg::printToStderr(AString().format("The class %s cannot be entered into the data dictionary.\n",
                                            cls->GetDebugName()));
        throw;
    }
    cls->m_ddTable = &*m_tables->table;
    cls->m_propertyTemplate = &m_tables->propertyTemplate;
    const ARuntimeClassInit init(cls);
}

ClassRegistration::~ClassRegistration() {
    if (platform::isKeptAtExit(this))
        static_cast<void>(m_tables.release());
    else
        m_class->unregister();
}

void ClassRegistration::adopt(ClassLayout& layout) {
    if (layout.m_baseOffset != 0)
        dbgCrash("The persistent base class of %s does not lie at the start of the object\n",
                 m_class->GetDebugName());

    Tables& tables = *m_tables;
    tables.entries = std::move(layout.m_entries);
    tables.detachedEntries = std::move(layout.m_detachedEntries);
    tables.detachedValues = std::move(layout.m_detachedValues);
    tables.detachedSize = layout.m_detachedSize;
    if (!tables.detachedEntries.empty()) {
        tables.detachedTable.setEntries(tables.detachedEntries.data(), int(tables.detachedEntries.size()));
        tables.detached.emplace(
            [&tables] { return tables.createDetachedBlock(); },
            [&tables](void* block) { tables.destroyDetachedBlock(block, tables.detachedValues.size()); },
            &tables.detachedTable);
    }
    tables.table.emplace(layout.m_alignment, tables.entries.data(), int(tables.entries.size()), m_schema,
                         tables.detached ? &*tables.detached : nullptr, std::move(layout.m_upgraders));
    tables.table->setAllowMultipleBlobs(layout.m_allowMultipleBlobs);
    tables.propertyTemplate =
        layout.m_propertyTemplate ? std::move(layout.m_propertyTemplate) : makePropertyTemplate(m_class);

    if (!isEveryOffsetUnique(*tables.table))
        dbgCrash("The class %s lists a field twice\n", m_class->GetDebugName());
}

} // namespace DDImpl
