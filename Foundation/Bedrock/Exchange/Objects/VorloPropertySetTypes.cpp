/*
 * Writes the description of a class as a property set template, a script object with a type id,
 * the base it inherits from and a list of properties. generatePropertySetsTemplate() joins header,
 * inheritance clause, field lines and footer; the functions of the namespace supply the same
 * pieces to other callers that build the text step by step. Debug modes decide whether the object
 * is assigned to a variable and then validated or registered, so header and footer have to be made
 * under the same modes. Names of C++ types pass through getPairName() and getProperName() before
 * they reach the text.
 */
#include "Bedrock/Exchange/Objects/VorloPropertySetTypes.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <regex>

using namespace OstinDD2VorloPS;

namespace {

// The position in this table is the index that getReferenceClassIndex() returns and
// getReferredClassName() takes.
constexpr struct {
    const char* idClass;
    const char* referredClass;
} referenceClasses[] = {{"ColorId", "ColorData"},        {"ElementId", "Element"},
                        {"FontId", "FontData"},          {"Identifier", "N/A"},
                        {"LineStyleId", "LineStyle"},    {"MaterialId", "MaterialData"},
                        {"ObjectStyleId", "ObjectStyle"}};

constexpr std::string_view pairTemplate = "std::pair";

// Without the mode the id classes are described like other classes, under their own type id.
bool becomesReference(const AString& className) {
    return DebugModes::DD2Vorlo_ElementId2Reference.isSet() && getReferenceClassIndex(className) >= 0;
}

// The names of pairs may hold the "*" or "< >" of their types.
AString scriptVariableOf(const AString& name) {
    // "std::pair< Part*, int >" becomes "PairPart*.int", then "PairPart*_int" and, after the loop,
    // "PairPart__int". Header and footer both call this, so the variable they name is the same.
    const AString proper = getProperName(getPairName(name), /*asIdentifier=*/true);
    AString variable;
    for (int i = 0; i < proper.getLength(); ++i) {
        const TCHAR c = proper.astr()[i];
        const bool isAllowed =
            (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_';
        variable += isAllowed ? c : u'_';
    }
    return variable;
}

// Opens the quote of the type id but does not close it. The caller's text must hold the closing
// quote, as in Int32", so that more keys can follow the type.
AString propertyLine(const AString& fieldName, const AString& typeAndMore) {
    return AString().format("\t\t{ \"id\": \"%s\", \"typeid\": \"%s }", bareFieldName(fieldName),
                            typeAndMore);
}

// Null if the class of the entry is not registered in this program.
const ARuntimeClass* classOf(const ADDEntry& entry) {
    // Falls back to a search by name when the entry has no class attached. The search is quiet
    // because a missing class is an expected result here.
    const ARuntimeClass* const cls = entry.getRefClassRaw();
    return cls ? cls : ARuntimeClass::findClassByPersistentName(entry.getRefClassName(), /*quiet=*/true);
}

// The id with which the template of the class declares it.
AString typeIdOf(const ARuntimeClass& cls) {
    // A template may carry another name or version than its class, so ask it first. The decorated
    // class name, with version 1.0.0, serves classes without a template.
    const PropertyTemplate* const description = cls.getPropertyTemplate();
    return description ? description->getTypeId() : decorateClassName(cls.getName());
}

// Leaves the brace open; getTemplateFooter() closes it.
AString headerOf(const AString& name, const AString& typeId, bool isAssigned) {
    const AString assignment =
        isAssigned ? AString().format("var t%s = ", scriptVariableOf(name)) : AString();
    return AString().format("%s{\n\t\"typeid\": \"%s\"", assignment, typeId);
}

AString inheritanceOf(const AString& typeId) {
    return AString().format(",\n\t\"inherits\": [\"%s\"]", typeId);
}

// "Owner< Part >" becomes "Owner.Part".
AString pairArgument(std::string type) {
    // First strips the closing brackets at the end, then turns the other brackets and commas, with
    // the blanks around them, into one dot: "Map< int, Owner< Part > >" gives
    // "Map.int.Owner.Part". Without the first step a dot would be left at the end.
    static const std::regex atEnd(R"([\s>]*>$)"), brackets(R"(\s*[<>,][\s<>,]*)");
    type = std::regex_replace(std::regex_replace(type, atEnd, ""), brackets, ".");
    return getProperName(StringUtil::fromUtf8(type));
}

// A field that a template adds has no entry. If it is of a class, that has the field's name.
AString renderAddedField(const FieldDescription& field, const AString& className) {
    const ADDEntry entry(field.getName(), int(field.getFieldOffset()), field.getFieldDetails(), nullptr,
                         nullptr, StringUtil::toUtf8(field.getName()).c_str());
    return renderField(&entry, field.getName(), field.getName(), &className, ACollType::None, 0);
}

// Pairs the fields of the template with the entries of the dictionary by their offset, not by
// name, since a template may call a field something else. The lines come in the order of the
// template.
std::vector<AString> renderFields(const PropertyTemplate& description, const ADDTable& table) {
    const AString className = description.getName();
    const std::span<const ADDEntry> entries = table.fields();
    std::vector<AString> lines;
    // The search goes on from the last match, so the template must list the fields in the order of
    // the dictionary; a field that steps back would not be found.
    auto searchStart = entries.begin();
    std::size_t position = 0;
    for (const FieldDescription& field : description.getFieldDescriptions()) {
        // Fields past the number of entries count as added by the template. With five entries
        // these are the positions from 5 on. The count goes up before the pointer check, so
        // skipped pointers still take their place.
        const bool isAdded = position++ >= entries.size();
        if (field.getFieldDetails().IsPtrType() && DebugModes::DD2Vorlo_SkipPointerFields.isSet()) continue;
        const auto entry =
            std::ranges::find(searchStart, entries.end(), field.getFieldOffset(), &ADDEntry::getFieldOffset);
        // An added field may lack an entry and is then rendered from its description. One within
        // the range of the dictionary that has no match is left out.
        if (entry != entries.end())
            searchStart = entry;
        else if (!isAdded)
            continue;

        // A type given by the template goes before that of the entry. The call with the leading ::
        // below means the global renderField(), not the one in OstinDD2VorloPS that the using
        // directive also makes visible.
        if (const AString type = description.getFieldPropertySetsType(field); !type.isEmpty())
            lines.push_back(renderOverriddenField(field.getName(), type));
        else if (entry != entries.end())
            lines.push_back(::renderField(*entry, /*propertySets=*/true, &className, &field.getName()));
        else
            lines.push_back(renderAddedField(field, className));
    }
    return lines;
}

} // namespace

AString generatePropertySetsTemplate(const ARuntimeClass* cls) {
    const PropertyTemplate* const description = cls->getPropertyTemplate();
    // A class without a template yields an empty text.
    if (!description) return {};
    // Both modes refer to the object by name in the footer, so either one needs the variable.
    const bool isAssigned = DebugModes::DD2Vorlo_validate.isSet() || DebugModes::DD2Vorlo_register.isSet();
    AString text = headerOf(description->getName(), description->getTypeId(), isAssigned);
    // AObject as the base is not mentioned. Other bases go through typeIdOf(), so a base with its
    // own template is named as that template declares itself.
    if (const ARuntimeClass* const base = cls->getBaseClass(); base && base != AObject::s_GetARunTimeClass())
        text += inheritanceOf(typeIdOf(*base));
    bool noFields = true;
    if (cls->getDDTable())
        for (const AString& line : renderFields(*description, *cls->getDDTable())) {
            // The first line opens the list and the later ones put a comma before themselves. If
            // no line comes, noFields stays true and the footer does not close a list that was
            // never opened.
            text += std::exchange(noFields, false) ? startFields() : continueFields();
            text += line;
        }
    return text += getTemplateFooter(description->getName(), noFields);
}

namespace OstinDD2VorloPS {

// Writes the template of this one class, and nothing at all if the class is not registered.
void dumpDDVorloSubset(ADumpContext& dc, bool) {
    if (const ARuntimeClass* const cls =
            ARuntimeClass::findClassByPersistentName("LSchedule", /*quiet=*/true))
        dc.printf("%s\n", generatePropertySetsTemplate(cls));
}

bool enableKOLVAR() { return DebugModes::EnableKOLVAR.isSet(); }

// Reads the modes at the time of the call. A mode changed between header and footer would leave
// the two out of step.
AString getTemplateHeader(const AString& name) {
    return getTemplateHeader(name, DebugModes::DD2Vorlo_validate.isSet(),
                             DebugModes::DD2Vorlo_register.isSet());
}

// Works from the name alone, so the id has version 1.0.0 even if the class has a template with
// another.
AString getTemplateHeader(const AString& name, bool validate, bool registers) {
    return headerOf(name, decorateClassName(name), validate || registers);
}

AString getTemplateFooter(const AString& name, bool noFields) {
    return getTemplateFooter(name, noFields, DebugModes::DD2Vorlo_validate.isSet(),
                             DebugModes::DD2Vorlo_register.isSet());
}

AString getTemplateFooter(const AString& name, bool noFields, bool validate, bool registers) {
    // The bracket closes the list that startFields() opens, so noFields must be true exactly when
    // that was not called.
    AString text = noFields ? "\n};\n" : "\n\t]\n};\n";
    // Validation wins when both modes are set. The variable has to be an identifier, while the key
    // in invalids is a string and may keep other characters.
    if (validate)
        text += AString().format("\nif(PropertyManager.validate(t%s).isValid==false) invalids[\"%s\"]=1;\n",
                                 scriptVariableOf(name), getPairName(name));
    else if (registers)
        text += AString().format("\nPropertyFactory.register(t%s);\n", scriptVariableOf(name));
    return text;
}

AString getInheritanceClause(const AString& baseName) {
    if (baseName.isEmpty() || baseName == "AObject") return {};
    return inheritanceOf(decorateClassName(baseName));
}

AString startFields() { return ",\n\t\"properties\": [\n"; }
AString continueFields() { return ",\n"; }

// A pair is named after its type text and its entry is not looked at; other types are found
// through the entry. The closing quote is added before the array keys, as propertyLine() needs it.
// A fixed array states its length, a collection 0, and other kinds have no such keys.
AString renderField(const ADDEntry* entry, const AString& fieldName, const AString& typeText,
                    const AString* className, ACollType kind, int length) {
    AString type = isPair(typeText) ? decorateClassName(typeText) : getFieldPSType(entry, className);
    type += "\"";
    if (kind == ACollType::FixedArray || kind == ACollType::Collection)
        type += AString().format(", \"context\": \"array\", \"length\": %d",
                                 kind == ACollType::FixedArray ? length : 0);
    return propertyLine(fieldName, type);
}

// A type that contains "properties" brings more than an id and is taken as it is, with its own
// closing quote. A plain type such as Int32 gets the quote here.
AString renderOverriddenField(const AString& fieldName, const AString& type) {
    return propertyLine(fieldName, type.find(u"properties") >= 0 ? type : AString().format("%s\"", type));
}

// "m_door" becomes "door". An "m_" further inside the name is kept.
AString bareFieldName(const AString& name) { return name.find(u"m_") == 0 ? name.mid(2) : name; }

// The version is fixed, so this suits types without a template of their own; typeIdOf() makes that
// choice.
AString decorateClassName(const AString& className) {
    return AString().format("%s:%s-1.0.0", PropertyTemplate::DefaultNamespace, getPairName(className));
}

// Builds a name such as "Pairint.ElementId" from the first pair in the text and drops what stands
// around it. A text without a complete pair is treated as a plain name.
AString getPairName(const AString& className) {
    const std::string name = StringUtil::toUtf8(className), opening = std::string(pairTemplate) + "<";
    const std::size_t open = name.find(opening);
    if (open == name.npos) return getProperName(className);
    const std::size_t first = open + opening.size();
    // Starts at 1 because the opening bracket of the pair is already behind. In "int, std::pair<
    // A, B > >" the first comma is at depth 1 and splits the pair; the second is at depth 2 and
    // belongs to the inner one.
    int depth = 1;
    std::size_t comma = name.npos, close = first;
    for (; close < name.size(); ++close) {
        if (name[close] == '<') ++depth;
        if (name[close] == '>' && --depth == 0) break;
        if (name[close] == ',' && depth == 1 && comma == name.npos) comma = close;
    }
    // Without a comma at the right depth or a closing bracket there are no two arguments to name.
    if (comma == name.npos || close == name.size()) return getProperName(className);

    // An argument that holds a pair goes through getPairName() again. That ends because the
    // argument is shorter than the text around it.
    const auto argument = [&](std::size_t begin, std::size_t end) {
        const AString type = StringUtil::fromUtf8(name.substr(begin, end - begin)).trim();
        return isPair(type) ? getPairName(type) : pairArgument(StringUtil::toUtf8(type));
    };
    return AString().format("Pair%s.%s", argument(first, comma), argument(comma + 1, close));
}

// Validation uses names as identifiers, so the mode picks the underscore form.
AString getProperName(const AString& name) {
    return getProperName(name, DebugModes::DD2Vorlo_validate.isSet());
}

// The two forms undo each other's separators: "My_Wall" becomes "My.Wall" in an id, and
// "Pairint.ElementId" becomes "Pairint_ElementId" as an identifier. The identifier form leaves
// blanks and signs like "*", which scriptVariableOf() replaces.
AString getProperName(const AString& name, bool asIdentifier) {
    AString proper = name;
    if (asIdentifier) {
        proper.replace(u'.', u'_');
    } else {
        proper.replace(u'_', u'.');
        proper.replace(u' ', u'.');
    }
    return proper;
}

// True for a pair anywhere in the name, so a container of pairs counts as well.
bool isPair(const AString& name) { return name.find(AString(pairTemplate.data())) >= 0; }

int getReferenceClassIndex(const AString& name) {
    for (int i = 0; i < int(std::size(referenceClasses)); ++i)
        if (name == referenceClasses[i].idClass) return i;
    return -1;
}

// Accepts the -1 of a failed search and answers with an empty name.
AString getReferredClassName(int index) {
    return index >= 0 && index < int(std::size(referenceClasses)) ? referenceClasses[index].referredClass
                                                                  : "";
}

// Compares the exact spelling of the C++ type. What is not in this short list is taken for a
// class.
AString getFieldPSType(const AString& typeName) {
    if (typeName == "int") return "Int32";
    if (typeName == "unsigned long") return "Uint64";
    if (typeName == "AString") return "String";
    if (typeName == "bool") return "Uint8";
    return becomesReference(typeName) ? "Reference" : decorateClassName(typeName);
}

AString getFieldPSType(const ADDEntry* entry, const AString* className) {
    // For a container this is the entry of what it finally holds, so the type describes the
    // element and renderField() adds that it is an array.
    const ADDEntry& element = entry->innermostEntry();
    if (!FieldType::IsComplexDataType(element.getDataType()))
        return simpleTypeToPSType(element.getDataType());
    const ARuntimeClass* const cls = classOf(element);
    const AString name = cls ? cls->getName() : AString(element.getRefClassName());
    // Pointers are references whatever they lead to. An Identifier becomes one just inside a class
    // that itself counts as a reference, for instance ElementId while the mode is set; without a
    // class name it keeps its own type.
    const bool isReference =
        element.IsPtrType() || (name == "Identifier" && className && becomesReference(*className));
    if (isReference) return "Reference";
    // For a class that is not registered, the name in the entry is all there is to make an id
    // from.
    return cls ? typeIdOf(*cls) : decorateClassName(name);
}

AString simpleTypeToPSType(ADataType type) {
    switch (type) {
    case ADataType::Bool:
    case ADataType::Char:
        return "Uint8";
    case ADataType::Short:
        return "Int16";
    case ADataType::Int:
        return "Int32";
    case ADataType::Long:
        return "Int64";
    case ADataType::Float:
        return "Float32";
    case ADataType::Double:
        return "Float64";
    case ADataType::TChar:
    case ADataType::Guid:
    case ADataType::ClassRef:
        return "String";
    default:
        // The text is still completed with the name of the data type, so one unknown type does not
        // stop the output.
        dbgWarn("unknown simple type");
        return nameOfDataType(type);
    }
}

} // namespace OstinDD2VorloPS
