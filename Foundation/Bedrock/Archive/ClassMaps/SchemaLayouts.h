// The load plans of schema classes, for one load. No file defines these classes: their objects are laid out
// as the running table says, and so are objects embedded in them whose class the file does not define either.
#pragma once

#include "Bedrock/Archive/ClassMaps/LoadedClass.h"

#include <map>

class SchemaLayouts {
public:
    explicit SchemaLayouts(const AArchiveImpl& archive) : m_archive(archive) {}

    const LoadedClass& layoutOf(const ARuntimeClass& schemaClass);

private:
    const LoadedClass& describe(const ARuntimeClass& cls);
    StoredField describeField(const ADDEntry& entry);

    const AArchiveImpl& m_archive;
    std::map<const ARuntimeClass*, LoadedClass> m_layouts;
    std::vector<LoadedClass*> m_unplanned;
};
