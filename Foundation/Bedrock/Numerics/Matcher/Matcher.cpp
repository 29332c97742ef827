/*
 * Finds the words of a search text in strings, either to tell whether all of them fit or to mark
 * where they occur. Both entry points fold the case, cut the search text into words and collect
 * the occurrences of each. Matcher::match then runs a backtracking search that gives each word an
 * occurrence overlapping no other, while computeHighlightMatchItems sorts the occurrences and
 * merges them. The search relies on what match prepares: no word without occurrences, and links
 * between equal words set after sorting.
 */
#include "Bedrock/Numerics/Matcher/Matcher.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace {

// Any other blank, such as a no-break space, counts as part of a word.
bool isSeparator(TCHAR unit) { return unit == u' ' || unit == u'\t' || unit == u'\r' || unit == u'\n'; }

// Folds each unit by itself, so that places in the result are those in `text`.
AString inLowerCase(AString text) {
    const int length = text.getLength();
    TCHAR* const units = text.getBufferSetLength(length);
    // Simple folding gives one code point for one, so "ß" stays a single unit. Halves of a
    // surrogate pair fold to themselves.
    std::transform(units, units + length, units,
                   [](TCHAR unit) { return TCHAR(u_foldCase(unit, U_FOLD_CASE_DEFAULT)); });
    return text;
}

Arr<AString> lowerCaseWordsOf(const AString& searchText) {
    const AString text = inLowerCase(searchText);
    Arr<AString> words;
    // `end` runs one past the last character, so that the end of the text closes the last word. In
    // "ab c", the word "ab" is cut at 2 and "c" at 4.
    for (int start = 0, end = 0; end <= text.getLength(); ++end) {
        if (end < text.getLength() && !isSeparator(text[end])) continue;
        if (end > start) words.push_back(text.mid(start, end - start));
        start = end + 1;
    }
    return words;
}

// The occurrences of one word do not overlap each other.
void appendOccurrences(const AString& word, const AString& text, int whichString,
                       Arr<MatchItem>& occurrences) {
    // `start` advances by the length of the word, which must therefore not be 0; lowerCaseWordsOf
    // yields no empty words. "aa" is found in "aaaa" at 0 and 2.
    for (int start = 0; (start = text.find(word, start)) >= 0; start += word.getLength())
        occurrences.push_back(MatchItem(whichString, start, word.getLength()));
}

// One wheel of the odometer that runs through the choices.
struct Word {
    static constexpr int None = -1;

    const MatchItem& chosen() const { return occurrences[choice]; }

    AString spelling;
    Arr<MatchItem> occurrences;
    int previousEqualWord = None;
    int numLaterEqualWords = 0;
    int choice = 0;
};

// Equal words take their places in ascending order, and leave enough for the later ones. That changes no
// answer, and spares the search all their permutations.
bool canStand(const Arr<Word>& words, int position) {
    const Word& word = words[position];
    // This test also keeps `choice` in range for chosen() below. With three equal words and 4
    // occurrences, the first may take 0 or 1, since 2 + 2 would leave too few.
    if (word.choice + word.numLaterEqualWords >= word.occurrences.size()) return false;
    if (word.previousEqualWord != Word::None && word.choice <= words[word.previousEqualWord].choice)
        return false;
    return std::none_of(words.begin(), words.begin() + position, [&](const Word& earlier) {
        return earlier.chosen().isOverlappedWith(word.chosen());
    });
}

bool haveDisjointPlaces(Arr<Word>& words) {
    const bool visitsEveryChoice = DebugModes::UsingOldMatachAlgorithm.isSet();
    // The words before `position` always stand without conflict, unless every choice is visited.
    // No words at all means success.
    for (int position = 0; position < words.size();) {
        if (canStand(words, position)) {
            ++position;
            continue;
        }
        // Unless all are visited, the wheels behind `position` stand at 0.
        if (visitsEveryChoice) position = words.size() - 1;
        // A wheel that runs out returns to 0 and turns the one before it: with 2 occurrences each,
        // choices 0 and 1 become 1 and 0. When the first runs out, no placement is left.
        while (++words[position].choice == words[position].occurrences.size()) {
            words[position].choice = 0;
            if (--position < 0) return false;
        }
        if (visitsEveryChoice) position = 0;
    }
    return true;
}

} // namespace

int MatchItem::compareTo(const MatchItem& other) const {
    if (m_whichString != other.m_whichString) return m_whichString - other.m_whichString;
    if (m_startIndex != other.m_startIndex) return m_startIndex - other.m_startIndex;
    return m_length - other.m_length;
}

// End indices are inclusive. Ranges 0+2 and 2+2 end at 1 and start at 2, so they only touch.
bool MatchItem::isOverlappedWith(const MatchItem& other) const {
    return m_whichString == other.m_whichString && m_startIndex <= other.getEndIndex() &&
           other.m_startIndex <= getEndIndex();
}

bool Matcher::match(const Arr<AString>& strings, const AString& searchText) {
    const Arr<AString> spellings = lowerCaseWordsOf(searchText);
    Arr<Word> words(spellings.size());
    for (int i = 0; i < words.size(); ++i) words[i].spelling = spellings[i];
    // Each string is scanned by itself, so no word spans two. Equal words get identical lists,
    // which lets canStand compare their choices as numbers.
    for (int whichString = 0; whichString < strings.size(); ++whichString) {
        const AString text = inLowerCase(strings[whichString]);
        for (Word& word : words) appendOccurrences(word.spelling, text, whichString, word.occurrences);
    }
    // Rare words go first, or a conflict between them is met again for every placement of the common ones.
    std::ranges::stable_sort(words, {}, [](const Word& word) { return word.occurrences.size(); });
    // The links are positions in `words`, so they can be set only after the sort. For "a a a", the
    // last write wins: word 2 links to word 1, and the counts of later words are 2, 1 and 0.
    for (int i = 0; i < words.size(); ++i) {
        // The search needs this: a wheel of size 0 would step past its end without turning over.
        if (words[i].occurrences.empty()) return false;
        for (int earlier = 0; earlier < i; ++earlier) {
            if (words[earlier].spelling != words[i].spelling) continue;
            words[i].previousEqualWord = earlier;
            ++words[earlier].numLaterEqualWords;
        }
    }
    return haveDisjointPlaces(words);
}

Arr<MatchItem> Matcher::computeHighlightMatchItems(const AString& text, const AString& searchText) {
    const AString lowerCaseText = inLowerCase(text);
    Arr<MatchItem> occurrences;
    for (const AString& word : lowerCaseWordsOf(searchText))
        appendOccurrences(word, lowerCaseText, 0, occurrences);
    // Sorted by start, an occurrence can overlap only the last range. For "bc ab" in "abc", 0+2
    // comes first, and 1+2 extends it to 2 - 0 + 1 = 3 characters.
    std::ranges::sort(occurrences, [](const MatchItem& a, const MatchItem& b) { return a.compareTo(b) < 0; });

    Arr<MatchItem> ranges;
    for (const MatchItem& next : occurrences) {
        if (ranges.empty() || !ranges.last().isOverlappedWith(next))
            ranges.push_back(next);
        else if (next.getEndIndex() > ranges.last().getEndIndex())
            ranges.last().setLength(next.getEndIndex() - ranges.last().getStartIndex() + 1);
    }
    return ranges;
}
