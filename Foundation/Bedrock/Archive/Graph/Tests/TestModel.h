// Persistent classes with every kind of field, for the tests of this room.
#pragma once

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/SetMode.h"

#include <gtest/gtest.h>

// Counts the objects that exist, to show leaks without a sanitizer.
struct Counted {
    Counted() { ++s_alive; }
    Counted(const Counted&) { ++s_alive; }
    Counted& operator=(const Counted&) = default;
    ~Counted() { --s_alive; }
    static inline std::atomic<int> s_alive = 0;
};

struct Point { // one block as a whole
    BEDROCK_PERSISTENT_VALUE(Point)
    double m_x = 0, m_y = 0;
};

struct Switches { // the same, but not every byte is valid
    BEDROCK_PERSISTENT_VALUE(Switches)
    short m_id = 0;
    bool m_isOn = false;
    char m_key = 0;
};

struct Nothing { // stored in no bytes
    BEDROCK_PERSISTENT_VALUE(Nothing)
};

struct Tree { // contains itself
    BEDROCK_PERSISTENT_VALUE(Tree)
    Arr<Tree> m_branches;
    int m_leaves = 0;
};

struct Note : AObject, Counted { // nothing points to it, so it has no tag
    BEDROCK_PERSISTENT(Note, AObject)
    explicit Note(const AString& text = {}) : m_text(text) {}
    AString m_text;
};

struct Part : AObject, Counted {
    BEDROCK_PERSISTENT(Part, AObject)
    explicit Part(int id = 0) : m_id(id) {}
    Part* m_peer = nullptr;
    int m_id;
};

struct Style : AObject, Counted {
    BEDROCK_PERSISTENT(Style, AObject)
    ThreadSafeReferenceCount& getRefCt() const { return m_count; }
    Owner<Part> m_sample;
    mutable ThreadSafeReferenceCount m_count;
};

struct Beam : Part {
    BEDROCK_PERSISTENT(Beam, Part)
    using Part::Part;
    RefPtr<Style> m_style;
    Owner<Note> m_note;
    Point m_ends[2];
};

struct Assembly : AObject, Counted {
    BEDROCK_PERSISTENT(Assembly, AObject)
    Arr<Owner<Part>> m_parts;
};

struct Model : Assembly {
    BEDROCK_PERSISTENT(Model, Assembly)
    AString m_title;
    Arr<Arr<Part*>> m_groups;
    vmk::Set<Part*> m_selection;
    vmk::Map<int, Owner<Note>> m_notes;
    vmk::Map<AString, double> m_lengths;
    Arr<AString> m_names;
    Arr<Point> m_outline;
    Arr<Switches> m_switches;
    Arr<Nothing> m_gaps;
    Tree m_tree;
    ARuntimeClassRef m_kind = nullptr;
    AString m_cache;
    GUID m_guid = {};
    float m_grid[2][3] = {};
    bool m_isOpen = false;
};

struct Chain : AObject, Counted { // its destructor recurses
    BEDROCK_PERSISTENT(Chain, AObject)
    Owner<Chain> m_next;
};

struct Ring : AObject, Counted {
    BEDROCK_PERSISTENT(Ring, AObject)
    ThreadSafeReferenceCount& getRefCt() const { return m_count; }
    RefPtr<Ring> m_next;
    vmk::Map<int, Part*> m_parts;
    mutable ThreadSafeReferenceCount m_count;
};

// Parts: 1, the beams 2 and 3 with one style whose sample is 4. Each points to the next, 4 to 1.
Owner<Model> makeModel();

inline Beam& beamAt(const Assembly& assembly, int index) {
    return dynamic_cast<Beam&>(*assembly.m_parts[index]);
}

inline bool mentions(const std::vector<AString>& texts, const AString& part) {
    return std::ranges::any_of(texts, [&](const AString& text) { return text.find(part) >= 0; });
}

// Fails a test that leaves objects behind.
class ArchiveTest : public testing::Test {
protected:
    void TearDown() override { EXPECT_EQ(Counted::s_alive, 0); }

    ReportRecorder reports;
    CommentRecorder journal;
};
