/*
 * Walks two objects side by side and writes a line for each difference it reports. Two definers,
 * one for each side, and the comparer share one multiplexer; the definers come first, so that the
 * comparer can ask them whether the current place is ignored. A difference reaches the comparer as
 * two calls, left and then right: isRightHalf keeps the left value and answers true at the right
 * one, where the text is made. The result can rise from None through Unreported to Reported but
 * does not fall back.
 */
#include "Bedrock/Archive/Walks/ObjectDifferences.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Walks/AccessPathMakingVisitor.h"
#include "Bedrock/Archive/Walks/MultiplexStructureVisitor.h"
#include "Bedrock/Archive/Walks/SubStructureDefiner.h"
#include "Bedrock/Archive/Walks/TandemVisit.h"
#include "Bedrock/Archive/Walks/TandemVisitor.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/WDMError.h"

#include <cmath>

namespace {

template <class T> const T& valueAt(const void* address) { return *static_cast<const T*>(address); }

// The first test is absolute and serves values near zero, such as 1e-12 and -1e-12. The second is
// relative: 1000000 and 1000000.001 pass, as 0.002 is allowed, but 1000000.01 does not. A NaN
// fails both comparisons and so equals nothing.
bool areAlmostEqual(double a, double b) {
    constexpr double epsilon = 1e-9;
    // Without this an infinity would pass as almost equal to any finite number, since both sides
    // of the relative test would be infinite.
    if (std::isinf(a) || std::isinf(b)) return false;
    return std::abs(a) + std::abs(b) < epsilon ||
           std::abs(a) * epsilon + std::abs(b) * epsilon >= std::abs(a - b);
}

// Types other than Float and Double have no tolerance. Neighbouring floats near 1 are at least
// 6e-8 apart, more than the 2e-9 allowed there, so for Float the tolerance matters just for values
// close to zero.
bool areAlmostEqual(ADataType type, const void* a, const void* b) {
    if (type == ADataType::Float) return areAlmostEqual(valueAt<float>(a), valueAt<float>(b));
    return type == ADataType::Double && areAlmostEqual(valueAt<double>(a), valueAt<double>(b));
}

AString textOf(ADataType type, const void* value) {
    switch (type) {
    case ADataType::Bool:
        return valueAt<unsigned char>(value) ? "1" : "0";
    case ADataType::Char:
        return AString().format("%d", int(valueAt<signed char>(value)));
    case ADataType::Short:
        return AString().format("%d", int(valueAt<short>(value)));
    case ADataType::Int:
    case ADataType::Long:
        return AString().format("%d", valueAt<int>(value));
    case ADataType::TChar:
        return AString().format("%d", int(valueAt<TCHAR>(value)));
    case ADataType::Float:
        return AString().format("%f", double(valueAt<float>(value)));
    case ADataType::Double:
        return AString().format("%g", valueAt<double>(value));
    case ADataType::Guid:
        return GUIDvalue(valueAt<GUID>(value)).asAString();
    case ADataType::ClassRef: {
        const ARuntimeClass* const cls = valueAt<const ARuntimeClass*>(value);
        return cls ? cls->GetDebugName() : "<no class>";
    }
    default:
        dbgAssertionFailed();
        return {};
    }
}

// For two numbers that look the same otherwise.
AString textWithAllDigits(ADataType type, const void* value) {
    // 9 significant digits tell any two different floats apart, and 17 any two different doubles.
    if (type == ADataType::Float) return AString().format("%.9g", double(valueAt<float>(value)));
    return type == ADataType::Double ? AString().format("%.17g", valueAt<double>(value))
                                     : textOf(type, value);
}

// The first call after unsynchronize(Left) is the left half of a difference, the first after
// unsynchronize(Right) its right half. What lies below either is not compared.
class DebugStructureComparer : public AccessPathMakingVisitor {
public:
    struct Options {
        AString leftName;
        AString rightName;
        bool warn;
        const vmk::Set<const ADDEntry*>* ignoredFields;
        AString* report;
    };

    // The definers, left and right, must see each call before the comparer does.
    DebugStructureComparer(Options options, SubStructureDefiner* definers)
        : m_options(std::move(options)), m_definers(definers) {}

    ObjectDifferences result() const { return m_result; }

    // Appends `path` without its subscripts: a[3].b[12] gives a[].b[].
    static void debugMakeSimplifiedPathForReporting(const AString& path, AString* out) {
        bool isInBrackets = false;
        for (int i = 0; i < path.getLength(); ++i) {
            const TCHAR character = path.astr()[i];
            // The order of the three steps keeps both brackets: a closing one ends the skipping
            // before it is appended, an opening one starts it afterwards.
            if (character == u']') isInBrackets = false;
            if (!isInBrackets) *out += character;
            if (character == u'[') isInBrackets = true;
        }
    }

    void unsynchronize(Side side) override {
        AccessPathMakingVisitor::unsynchronize(side);
        // Arms the next call that passes through isRightHalf, which disarms it again. Calls
        // further down then find nothing pending and are not taken for halves.
        m_isPending = true;
    }

    void synchronize() override {
        AccessPathMakingVisitor::synchronize();
        m_isPending = false;
    }

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override {
        AccessPathMakingVisitor::beginHeapObject(address, entry, cls);
        // The first heap object of the walk gives the root class. report() dereferences it, so no
        // difference can be reported before this call.
        if (!m_rootClass) m_rootClass = cls;
        if (!isRightHalf(m_leftClass, cls)) return true;
        noteDifference();
        // The type is compared just for objects whose owner pointers were visited together. An
        // object without a partner leaves the result at Unreported and writes no line here.
        if (m_rightTagsWithPartner.contains(address->tag)) {
            report("concrete type changed",
                   AString().format("has concrete type, changed from %s to %s", m_leftClass->GetDebugName(),
                                    cls->GetDebugName()));
        }
        return true;
    }

    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override {
        // The base class goes first, so that the path it keeps already leads to this field when
        // report() asks for it.
        AccessPathMakingVisitor::pushContainer(entry, isDetached, field, count);
        // Marked before the sizes are compared, so that a changed size of the ignored field itself
        // is passed over too. While the sides are synchronized this marks both definers, otherwise
        // the one of the side being visited.
        if (m_options.ignoredFields && m_options.ignoredFields->contains(entry))
            sides().forEach([&](Side side, unsigned) { m_definers[side].mark(); });
        if (isRightHalf(m_leftCount, count)) {
            report("changed container size",
                   AString().format("has a changed container size, from %ld to %ld",
                                    limit_cast<LONG>(m_leftCount, "ObjectDifferences", __LINE__),
                                    limit_cast<LONG>(count, "ObjectDifferences", __LINE__)));
        }
        return false;
    }

    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override {
        AccessPathMakingVisitor::visitPointer(followed, entry, cls, pointer);
        // While synchronized, `pointer` is an array with one element for each side. The right tag
        // is kept because beginHeapObject looks it up during the right half.
        if (entry->IsOwner() && sides().isSynchronized()) m_rightTagsWithPartner.insert(pointer[Right].tag);
        // isRightHalf must stand before the test for an owner. It has to take its half for plain
        // pointers as well, or m_isPending would stay set and the next call would be mistaken for
        // the half.
        if (isRightHalf(m_leftTag, pointer->tag) && entry->IsOwner()) {
            AString detail = "has an owner pointer changed";
            if (pointer->tag == s_nullTag) detail += " to NULL";
            if (m_leftTag == s_nullTag) detail += " from NULL";
            report("owner pointer changed", detail);
        }
        return true;
    }

    void visitBasic(const ADDEntry* entry, void* const* value) override {
        // What is kept of the left half is the address of the value, not a copy, so the left
        // object must stay in place until the right half has been handled.
        if (!isRightHalf(m_leftValue, *value)) return;
        const ADataType type = entry->getDataType();
        if (areAlmostEqual(type, m_leftValue, *value)) return noteDifference();
        // The doubles 1000000.1 and 1000000.2 are too far apart to be almost equal, yet both read
        // 1e+06 with %g. Such pairs are written with all their digits.
        const bool lookSame = textOf(type, m_leftValue) == textOf(type, *value);
        const auto toText = lookSame ? textWithAllDigits : textOf;
        report("changed value", AString().format("has a changed value, from %s to %s",
                                                 toText(type, m_leftValue), toText(type, *value)));
    }

private:
    // Keeps `value` in `left` if this call is the left half of a difference. Returns true if it is the right
    // half of one that is not ignored.
    template <class T> bool isRightHalf(T& left, const T& value) {
        // For a container that grows from 3 to 5, the call with 3 stores it in `left` and returns
        // false, and the call with 5 returns true with 3 still in `left`. The exchange lets each
        // unsynchronize() serve one call. A mark on either side suppresses the difference.
        if (!std::exchange(m_isPending, false)) return false;
        if (sides().first() == Right) return !m_definers[Left].isMarked() && !m_definers[Right].isMarked();
        left = value;
        return false;
    }

    // The maximum keeps an earlier Reported from being lowered.
    void noteDifference() { m_result = std::max(m_result, ObjectDifferences::Unreported); }

    void report(const char* summary, const AString& detail) {
        Archive::AccessPath path;
        getCurrentPath(&path);
        const AString fullPath = path.debugName();
        AString simplePath;
        debugMakeSimplifiedPathForReporting(fullPath, &simplePath);
        const AString message =
            AString().format("%s %s at %s; more details: %s at (%s) %s", m_rootClass->GetDebugName(), summary,
                             simplePath, detail, fullPath, m_options.rightName);
        const AString line = AString().format("%s;%s", m_options.leftName, message);
        // Names the base class given by the path, if there is one, and otherwise the root class.
        const ARuntimeClass* const declaringClass = path.baseClass() ? path.baseClass() : m_rootClass;

        // Each line goes to one destination, and `report` takes precedence over `warn`. The
        // separator is written before a line and not after it, so text that the caller has already
        // collected is continued properly.
        if (AString* const text = m_options.report) {
            if (text->getLength() > 0) *text += "\n";
            *text += line;
        } else if (m_options.warn) {
            dbgWarn(line);
        } else if (!WDMError::report(WDMError::WDMType(m_options.leftName), declaringClass->GetDebugName(),
                                     {}, message, {}, {}, {})) {
            FYI::fyiComment(line);
        }
        m_result = ObjectDifferences::Reported;
    }

    // No owner pointer leads to the root in the walk, so its tag is put into the set beforehand.
    // Otherwise a changed type of the root itself would go unreported.
    static constexpr std::uint32_t s_rootTag = 1;

    const Options m_options;
    SubStructureDefiner* m_definers;
    ObjectDifferences m_result = ObjectDifferences::None;
    const ARuntimeClass* m_rootClass = nullptr;
    std::unordered_set<std::uint32_t> m_rightTagsWithPartner = {s_rootTag};

    bool m_isPending = false;
    const ARuntimeClass* m_leftClass = nullptr;
    std::size_t m_leftCount = 0;
    std::uint32_t m_leftTag = s_nullTag;
    void* m_leftValue = nullptr;
};

} // namespace

ObjectDifferences debugObjectDifferences(const AString& leftName, const AString& rightName, const void* left,
                                         const void* right, const ARuntimeClass* cls, bool warn,
                                         const vmk::Set<const ADDEntry*>* ignoredFields, AString* report) {
    SubStructureDefiner definers[2];
    TandemVisitor bothDefiners(&definers[StructureVisitor::Left], &definers[StructureVisitor::Right]);
    DebugStructureComparer comparer({leftName, rightName, warn, ignoredFields, report}, definers);
    Arr<StructureVisitor*> visitors;
    // The definers must stay ahead of the comparer, and both must be in the array before the
    // multiplexer is built, since it takes the count then.
    visitors.appendOne(&bothDefiners);
    visitors.appendOne(&comparer);
    MultiplexStructureVisitor multiplexer(visitors);
    tandemVisitModelsInMemory(left, right, cls, &multiplexer);
    return comparer.result();
}
