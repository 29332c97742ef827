/*
 * Turns the calls of a walk through an object into indented text. The walk reports containers,
 * elements, objects, pointers and basic values to `DumpYAMLVisitor`, which writes keys, dashes and
 * values to a `LinePrinter`, and that adds the indentation. Two stacks, the indents of open blocks
 * and the element counts of open containers, decide the layout, so calls that open and close must
 * come in pairs. The line break after a container is owed until the next key or the end of the
 * dump, so that several containers that close together yield one break.
 */
#include "Bedrock/Exchange/Objects/DumpYAMLVisitor.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

#include <unordered_map>

namespace {

// `address` holds the address of the value, hence the two steps. `T` must fit the entry's data
// type, as nothing checks the cast.
template <class T> const T& valueAt(void* const* address) { return *static_cast<const T*>(*address); }

// Indents what it is given, and prints it line by line: in the journal each print is a line of its own.
class LinePrinter {
public:
    explicit LinePrinter(ADumpContext& dc) : m_dc(dc) {}

    template <class... A> void printf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
        *this << AString().format(format, values...);
    }
    LinePrinter& operator<<(const AString& text) {
        // With an indent of 4, "a\nb" prints "    a" with its line break and keeps "    b" until
        // another break comes.
        for (int at = 0; at < text.getLength();) {
            const int lineEnd = text.find(u'\n', at) + 1;
            const int next = lineEnd ? lineEnd : text.getLength();
            // The indent is taken when a line begins, so changing it later affects the next line.
            if (m_line.isEmpty()) m_line = AString(u' ', m_indent);
            m_line += text.mid(at, next - at);
            if (lineEnd) m_dc.print(std::exchange(m_line, {}));
            at = next;
        }
        return *this;
    }
    void changeIndent(int delta) { m_indent += delta; }

private:
    ADumpContext& m_dc;
    AString m_line;
    int m_indent = 0;
};

class DumpYAMLVisitor final : public StructureVisitor {
public:
    explicit DumpYAMLVisitor(ADumpContext& dc) : m_dc(dc) {}

    void finishLine() {
        if (std::exchange(m_owesLineBreak, false)) m_dc << "\n";
    }

    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        // An object below a dash stands 2 deeper than the dash. The flag is cleared even where a
        // sole element has no dash.
        openBlock(std::exchange(m_isAtElement, false) && m_counts.back() > 1);
        if (cls->getESSchema())
            m_dc.printf("ESSchema_%s:\n", Archive::SchemaClasses::s_hooks.nameOf(*cls->getESSchema()));
        else
            m_dc.printf("%s_%d:\n", cls->getName(), numberOf(address->object));
        m_dc.changeIndent(4);
        return true;
    }
    void endHeapObject() override {
        m_dc.changeIndent(-4);
        closeBlock();
    }

    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t count) override {
        const bool hasKey = !entry->getName().isEmpty() && entry->getName() != " ";
        const bool isKeyOfAnElement = hasKey && m_isAtElement;
        // A sole element has no dash, so its key would follow the outer key on the same line.
        if (isKeyOfAnElement && m_counts.back() == 1) m_owesLineBreak = true;
        openBlock(isKeyOfAnElement);
        m_counts.push_back(count);
        m_isAtElement = true;
        finishLine();
        if (hasKey) m_dc.printf("%s:", entry->getName());
        m_dc.changeIndent(2);
        // An empty container gives [] after the key, a sole element follows the key on its line,
        // and several start on lines of their own: 7 and 8 become "- 7" and "- 8", 2 deeper than
        // the key.
        if (!Archive::isString(*entry))
            m_dc << (count == 0 ? " []" : count == 1 ? " " : "\n- ");
        else if (count == 0)
            m_dc << " \"\"";
        else
            m_dc << " |\n" << valueAt<AString>(field); // at once, so that surrogate pairs stay together
        return false;
    }
    void popContainer() override {
        m_dc.changeIndent(-2);
        closeBlock();
        m_counts.pop_back();
        m_isAtElement = false;
        m_owesLineBreak = true;
    }
    void nextMember() override {
        m_dc << "\n- ";
        m_isAtElement = true;
    }

    bool pushObject(const ADDEntry* entry, void* const* object) override {
        m_isAtElement = false;
        m_dc.changeIndent(2);
        // Among several elements, the first key follows the dash and the others align with it
        // through the indent of 2.
        if (m_counts.back() > 1) return true;
        // An id that stands alone is written as a bare number, without its fields.
        if (entry->GetRefClass() == ElementId::s_GetARunTimeClass()) {
            m_dc.printf("%d", valueAt<ElementId>(object).asInteger());
            return false;
        }
        m_dc << "\n";
        return true;
    }
    void popObject() override { m_dc.changeIndent(-2); }

    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass*,
                      AddressField* pointer) override {
        // A followed pointer ends the line, so that the object's own heading starts a new one.
        // Another one names the object's class and number.
        if (pointer->tag == s_nullTag)
            m_dc << "null";
        else if (followed)
            m_dc << "\n";
        else
            m_dc.printf("%s_%d", reconcileObjectClass(*pointer->field, entry->GetRefClass())->getName(),
                        numberOf(*pointer->field));
        return true;
    }

    void visitBasic(const ADDEntry* entry, void* const* value) override {
        switch (entry->getDataType()) {
        case ADataType::Bool:
            return m_dc.printf("%s", valueAt<bool>(value) ? "true" : "false");
        case ADataType::Char:
            return m_dc.printf("%d", int(valueAt<std::int8_t>(value)));
        case ADataType::Short:
            return m_dc.printf("%d", int(valueAt<std::int16_t>(value)));
        case ADataType::Int:
        case ADataType::Long:
            return m_dc.printf("%d", valueAt<std::int32_t>(value));
        case ADataType::Float:
            return m_dc.printf("%f", double(valueAt<float>(value)));
        case ADataType::Double:
            return m_dc.printf("%f", valueAt<double>(value));
        case ADataType::TChar:
            return m_dc.printf("%c", valueAt<TCHAR>(value));
        case ADataType::Guid:
            return m_dc.printf("%s", valueAt<GUIDvalue>(value).asAString());
        case ADataType::ClassRef: {
            const auto* const cls = valueAt<const ARuntimeClass*>(value);
            return m_dc.printf("%s", cls ? cls->getClassRuntimeName() : "null");
        }
        default:
            return;
        }
    }

private:
    // A key that begins an element must stand deeper than the dash or the key before it.
    void openBlock(bool isIndented) {
        m_blockIndents.push_back(isIndented ? 2 : 0);
        m_dc.changeIndent(m_blockIndents.back());
    }
    void closeBlock() {
        m_dc.changeIndent(-m_blockIndents.back());
        m_blockIndents.pop_back();
    }

    // The walk would number an object anew when it comes to it after a pointer that it has not followed.
    int numberOf(const void* object) {
        // The size is read before the insertion, so the first object gets 1; one met again keeps
        // its number.
        return m_numbers.try_emplace(object, int(m_numbers.size()) + 1).first->second;
    }

    LinePrinter m_dc;
    std::unordered_map<const void*, int> m_numbers;
    bool m_owesLineBreak = false;
    bool m_isAtElement = false; // no object has been opened since the current element began
    std::vector<int> m_blockIndents;
    // Starts with 1 for the root, which no container holds.
    std::vector<std::size_t> m_counts = {1}; // of the elements of the open containers
};

} // namespace

void dumpObjectYAML(const void* object, const ARuntimeClass* cls, ADumpContext& dc,
                    const StructureVisitingOptions& options) {
    DumpYAMLVisitor visitor(dc);
    visitModelInMemory(object, cls, &visitor,
                       StructureVisitingOptions(options)
                           .setTraversal(StructureTraversal::DepthFirst)
                           .blobs(false)
                           .skipCharacters(true));
    // Without the last break, `LinePrinter` would keep the last line to itself.
    visitor.finishLine();
}
