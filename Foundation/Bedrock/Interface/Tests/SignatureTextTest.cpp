/*
 * Compares signatureText with the expected form for a table of compiler texts.
 */
#include "Bedrock/Interface/SignatureText.h"

#include <gtest/gtest.h>

namespace {

// The pairs cover an empty parameter list, which becomes void, a star beside the type or beside
// the name, nested templates and operator<, whose sign opens no template list. In the check case T
// gives way to XYZ in the return type, in a parameter and inside Table.
TEST(SignatureText, RewritesWhatTheCompilerPrints) {
    const struct {
        const char *compiler, *expected;
    } cases[] = {
        {"Wall::Wall(const GUIDvalue&)", "__cdecl Wall::Wall(const class GUIDvalue &)"},
        {"virtual Wall::~Wall()", "__cdecl Wall::~Wall(void)"},
        {"Level* Wall::getLevel() const", "class Level *__cdecl Wall::getLevel(void) const"},
        {"Level *Wall::getLevel() const", "class Level *__cdecl Wall::getLevel(void) const"},
        {"const void* Wall::at(JoinType::Enum, JoinType::Enum*, unsigned int)",
         "const void *__cdecl Wall::at(enum JoinType::Enum,enum JoinType::Enum *,unsigned long)"},
        {"static Arr<const Wall*> Wall::find(Arr<Level*>&)",
         "class Arr<class Wall const *> __cdecl Wall::find(class Arr<class Level *> &)"},
        {"void f(Map<int, Alloc<std::pair<const AString, AString> > >*)",
         "void __cdecl f(class Map<int,class Alloc<struct std::pair<class AString const ,class AString> > > "
         "*)"},
        {"bool Wall::operator<(const Wall&) const", "bool __cdecl Wall::operator<(const class Wall &) const"},
        {"const T check(const T&, Table<T>, Trf) [with T = XYZ]",
         "const class XYZ __cdecl check(const class XYZ &,class Table<class XYZ>,class Trf)"},
        {"top level", "top level"},
    };
    // The last pair has no parameter list and must come back unchanged.
    for (const auto& c : cases) EXPECT_EQ(signatureText(c.compiler), c.expected);
}

} // namespace
