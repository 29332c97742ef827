// Declares persistent classes as property-set types, in JavaScript:
//
//     {
//         "typeid": "corvanta.ostin:Wall-1.0.0",
//         "inherits": ["corvanta.ostin:HostObject-1.0.0"],
//         "properties": [
//             { "id": "height", "typeid": "Float64" }
//         ]
//     };
//
// A class's PropertyTemplate may rename it, and change its fields. The debug modes DD2Vorlo_* have the text
// register or validate the type, skip pointers, or turn ids into references.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"
#include "Bedrock/Core/Text/AString.h"

class ADDEntry;
class ADumpContext;
class ARuntimeClass;

// Returns the empty string for a class without a template.
AString generatePropertySetsTemplate(const ARuntimeClass* cls);

namespace OstinDD2VorloPS {

// Writes the template of LSchedule, if the program has that class.
void dumpDDVorloSubset(ADumpContext& dc, bool propertySets);
bool enableKOLVAR();

// The pieces of a template. The forms without flags take them from the debug modes.
AString getTemplateHeader(const AString& name);
AString getTemplateHeader(const AString& name, bool validate, bool registers);
AString getTemplateFooter(const AString& name, bool noFields);
AString getTemplateFooter(const AString& name, bool noFields, bool validate, bool registers);
AString getInheritanceClause(const AString& baseName);
AString startFields();
AString continueFields();
// `length` counts only for a fixed array.
AString renderField(const ADDEntry* entry, const AString& fieldName, const AString& typeText,
                    const AString* className, ACollType kind, int length);
// A type that contains "properties" must close its own quotation mark, and may go on with further members.
AString renderOverriddenField(const AString& fieldName, const AString& type);

// Names.
AString bareFieldName(const AString& name);          // without "m_"
AString decorateClassName(const AString& className); // as a type id
AString getPairName(const AString& className); // "std::pair<int, ElementId>" becomes "Pairint.ElementId"
AString getProperName(const AString& name);
// An identifier has underscores for dots; any other name has dots for underscores and blanks.
AString getProperName(const AString& name, bool asIdentifier);
bool isPair(const AString& name);
// The classes of ids that can become references; -1 for any other.
int getReferenceClassIndex(const AString& name);
AString getReferredClassName(int index);

// Property-set types.
AString getFieldPSType(const AString& typeName);
AString getFieldPSType(const ADDEntry* entry, const AString* className);
AString simpleTypeToPSType(ADataType type);

} // namespace OstinDD2VorloPS
