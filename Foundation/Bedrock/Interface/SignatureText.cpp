/*
 * Rewrites the compiler's description of a function in the notation of the public interface: "void
 * Wall::join(Wall*, double)" becomes "void __cdecl Wall::join(class Wall *,double)". signatureText
 * puts in the template arguments, then cuts the text into result type, name and parameters.
 * typeText and typeList call each other for nested template arguments. The pieces are views, so
 * the string behind them must outlive them and stay unchanged.
 */
#include "Bedrock/Interface/SignatureText.h"

#include <algorithm>
#include <cctype>
#include <utility>
#include <vector>

namespace {

using std::string;
using std::string_view;

// Decides where const goes: "const Wall&" becomes "const class Wall &" in a signature, but "class
// Wall const &" as a template argument.
enum class TypePlace { Signature, TemplateArgument };

// The public names of built-in types, where they differ from the compiler's.
constexpr std::pair<string_view, string_view> BuiltInNames[] = {
    {"unsigned int", "unsigned long"},
    {"DWORD", "unsigned long"},
    {"COLORREF", "unsigned long"},
    {"LONG", "long"},
    {"short int", "short"},
    {"short unsigned int", "unsigned short"},
    {"long long int", "__int64"},
    {"long long unsigned int", "unsigned __int64"},
};

// std::isalnum is undefined for negative values, which a plain char may have; hence the cast.
bool isNameCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

int nestingChange(char c) {
    if (c == '<' || c == '(') return 1;
    return c == '>' || c == ')' ? -1 : 0;
}

string_view trimmed(string_view text) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ')) text.remove_suffix(1);
    return text;
}

bool removePrefix(string_view& text, string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

// Splits at the separators that stand outside all brackets.
std::vector<string_view> split(string_view list, char separator) {
    std::vector<string_view> items;
    std::size_t start = 0;
    int depth = 0;
    for (std::size_t i = 0; i < list.size(); ++i) {
        depth += nestingChange(list[i]);
        // The comma in "Map<int, Wall*>" lies at depth 1 and splits nothing.
        if (depth != 0 || list[i] != separator) continue;
        items.push_back(trimmed(list.substr(start, i - start)));
        start = i + 1;
    }
    // An empty list therefore gives one empty item, not none.
    items.push_back(trimmed(list.substr(start)));
    return items;
}

// Replaces `word` wherever it is not part of a longer name.
void replaceWord(string& text, string_view word, string_view replacement) {
    for (std::size_t at = text.find(word); at != string::npos; at = text.find(word, at)) {
        const std::size_t end = at + word.size();
        const bool joinsLeft = at > 0 && isNameCharacter(text[at - 1]);
        // At the end of the text, text[end] is the null character, which joins nothing. A word
        // that ends in "::" may be followed by a name.
        const bool joinsRight = isNameCharacter(word.back()) && isNameCharacter(text[end]);
        if (joinsLeft || joinsRight) {
            at = end;
            continue;
        }
        text.replace(at, word.size(), replacement);
        // Goes on behind the replacement, so one that contains the word itself causes no endless
        // loop.
        at += replacement.size();
    }
}

// "void f(T) [with T = int]" becomes "void f(int)".
string withTemplateArguments(string_view text) {
    constexpr string_view opening = " [with ";
    const std::size_t at = text.find(opening);
    string result(text.substr(0, at));
    if (at == string_view::npos) return result;
    text.remove_prefix(at + opening.size());
    // Drops the closing ']'.
    text.remove_suffix(1);
    for (const string_view binding : split(text, ';')) {
        const std::size_t equals = binding.find(" = ");
        if (equals != string_view::npos && equals > 0)
            replaceWord(result, binding.substr(0, equals), binding.substr(equals + 3));
    }
    return result;
}

// "class Wall", "enum JoinType::Enum", "double".
string withKeyword(string_view name) {
    // typeText has already cut off const and marks: "DWORD*" arrives as "DWORD" and ends as
    // "unsigned long *".
    for (const auto& [compilerName, publicName] : BuiltInNames)
        if (name == compilerName) return string(publicName);
    constexpr string_view plainWords[] = {"void",   "bool",   "char",     "short", "int",   "long", "float",
                                          "double", "signed", "unsigned", "true",  "false", "..."};
    const bool isNumber = name.find_first_of("-0123456789") == 0;
    // The first word decides, so "unsigned char" stays as it is. Numbers occur as template
    // arguments.
    if (isNumber || std::ranges::count(plainWords, name.substr(0, name.find(' '))) > 0) return string(name);
    if (name.ends_with("::Enum")) return "enum " + string(name);
    // The text does not tell a struct from a class, so any other struct is called a class.
    return (name == "std::less" || name == "std::pair" ? "struct " : "class ") + string(name);
}

string typeList(string_view list, TypePlace place);

string typeText(string_view type, TypePlace place) {
    const bool isConst = removePrefix(type, "const ");
    const std::size_t open = type.find('<');
    const std::size_t close = type.rfind('>');
    const bool isTemplate = open < close && close != string_view::npos;
    // In a template the search starts at the last '>', which leaves inner marks to the recursion:
    // in "Arr<Wall*>&", `close` is 9 and `marksAt` 10.
    const std::size_t marksAt = std::min(type.find_first_of("*&[(", isTemplate ? close : 0), type.size());
    const string_view marks = type.substr(marksAt);

    string text = withKeyword(trimmed(type.substr(0, isTemplate ? open : marksAt)));
    if (isTemplate) {
        text += '<' + typeList(type.substr(open + 1, close - open - 1), TypePlace::TemplateArgument);
        // Keeps closing brackets apart: "Arr<Arr<int>>" becomes "class Arr<class Arr<int> >".
        text += text.ends_with('>') ? " >" : ">";
        // Keeps a nested name, such as the "::Item" of "Arr<int>::Item".
        text += trimmed(type.substr(close + 1, marksAt - close - 1));
    }
    if (isConst) text = place == TypePlace::Signature ? "const " + text : text + " const ";
    if (!marks.empty() && !text.ends_with(' ')) text += ' ';
    return text + string(marks);
}

string typeList(string_view list, TypePlace place) {
    string text;
    for (const string_view type : split(list, ',')) {
        if (!text.empty()) text += ',';
        text += typeText(type, place);
    }
    return text;
}

// Returns the position of the bracket that `close` closes.
std::size_t openingOf(string_view text, std::size_t close) {
    int depth = 0;
    // Starts at `close` itself, so the depth is 1 before any '(' is met.
    for (std::size_t i = close + 1; i-- > 0;) {
        if (text[i] == ')') ++depth;
        if (text[i] == '(' && --depth == 0) return i;
    }
    return string_view::npos;
}

// Returns where the qualified name begins in "result name".
std::size_t startOfName(string_view head) {
    // Starts before the word "operator", because the space in "operator bool" or the mark in
    // "operator*" would end the walk too soon.
    std::size_t start = std::min(head.rfind("operator"), head.size());
    for (int depth = 0; start > 0; --start) {
        const char before = head[start - 1];
        // Only a space or mark outside brackets ends the name: "int Map<int, int>::size" gives 4.
        // A constructor has none before its name and gives 0.
        if (depth == 0 && (before == ' ' || before == '*' || before == '&')) break;
        depth -= nestingChange(before);
    }
    return start;
}

} // namespace

string signatureText(string_view compilerText) {
    // Must come first: a template argument may itself contain ')', and the search below takes the
    // last one in the text.
    string plain = withTemplateArguments(compilerText);
    replaceWord(plain, "{anonymous}::", "");
    replaceWord(plain, "(anonymous namespace)::", "");
    string_view text = plain;
    for (const string_view specifier : {"static ", "virtual ", "constexpr "}) removePrefix(text, specifier);

    const std::size_t close = text.rfind(')');
    const std::size_t open = close == string_view::npos ? close : openingOf(text, close);
    // Without a parameter list the compiler's text is returned unchanged.
    if (open == string_view::npos) return string(compilerText);
    const std::size_t name = startOfName(text.substr(0, open));
    const string_view resultType = trimmed(text.substr(0, name));
    const string_view parameters = text.substr(open + 1, close - open - 1);

    string result;
    if (!resultType.empty()) {
        result = typeText(resultType, TypePlace::Signature);
        // A pointer result is written without a space, as in "class Wall *__cdecl".
        if (!result.ends_with('*') && !result.ends_with('&')) result += ' ';
    }
    result += "__cdecl ";
    result += text.substr(name, open + 1 - name);
    // typeList would turn the single empty item of an empty list into "class ".
    result += parameters.empty() ? "void" : typeList(parameters, TypePlace::Signature);
    // Brings the ')' and what follows it, such as " const".
    result += text.substr(close);
    return result;
}
