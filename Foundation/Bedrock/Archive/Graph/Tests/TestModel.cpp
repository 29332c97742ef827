/*
 * Registers the fields of the test classes and builds a sample model that uses most kinds of
 * field. The order of the entries in a definition is the order in which the fields are stored, so
 * bytes written by hand in the tests depend on it. makeModel first creates the parts, then links
 * them through their peers, and then fills the other fields, some with pointers to the same parts.
 * The caller owns the result.
 */
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

BEDROCK_DEFINE_PERSISTENT(Point) {
    DD_ENTRY(m_x);
    DD_ENTRY(m_y);
}

BEDROCK_DEFINE_PERSISTENT(Switches) {
    DD_ENTRY(m_id);
    DD_ENTRY(m_isOn);
    DD_ENTRY(m_key);
}

BEDROCK_DEFINE_PERSISTENT(Nothing) {}

BEDROCK_DEFINE_PERSISTENT(Tree) {
    DD_ENTRY(m_branches);
    DD_ENTRY(m_leaves);
}

BEDROCK_DEFINE_PERSISTENT(Note) { DD_ENTRY(m_text); }

BEDROCK_DEFINE_PERSISTENT(Part, .schema = 3) {
    DD_ENTRY(m_peer);
    DD_ENTRY(m_id);
}

BEDROCK_DEFINE_PERSISTENT(Style) {
    DD_ENTRY(m_sample);
    DD_ENTRY(m_count);
}

BEDROCK_DEFINE_PERSISTENT(Beam) {
    DD_ENTRY(m_style);
    DD_ENTRY(m_note);
    DD_ENTRY(m_ends);
}

BEDROCK_DEFINE_PERSISTENT(Assembly) { DD_ENTRY(m_parts); }

BEDROCK_DEFINE_PERSISTENT(Model) {
    DD_ENTRY(m_title);
    DD_ENTRY(m_groups);
    DD_ENTRY(m_selection);
    DD_ENTRY(m_notes);
    DD_ENTRY(m_lengths);
    DD_ENTRY(m_names);
    DD_ENTRY(m_outline);
    DD_ENTRY(m_switches);
    DD_ENTRY(m_gaps);
    DD_ENTRY(m_tree);
    DD_ENTRY(m_kind);
    // Left out when storing, so the text that makeModel sets does not come back in a loaded copy.
    DD_ENTRY(m_cache).nonsaved();
    DD_ENTRY(m_guid);
    DD_ENTRY(m_grid);
    DD_ENTRY(m_isOpen);
}

BEDROCK_DEFINE_PERSISTENT(Chain) { DD_ENTRY(m_next); }

BEDROCK_DEFINE_PERSISTENT(Ring) {
    DD_ENTRY(m_next);
    DD_ENTRY(m_parts);
    DD_ENTRY(m_count);
}

Owner<Model> makeModel() {
    auto model = makeOwner<Model>();
    const RefPtr<Style> style = new Style;
    style->m_sample = new Part(4);
    model->m_parts.appendOne(makeOwner<Part>(1));
    for (const int id : {2, 3}) {
        auto beam = makeOwner<Beam>(id);
        beam->m_style = style;
        beam->m_note = new Note(AString().format("beam %d", id));
        beam->m_ends[1] = {1.5, double(id)};
        model->m_parts.appendOne(std::move(beam));
    }
    Part* const parts[] = {model->m_parts[0].get(), model->m_parts[1].get(), model->m_parts[2].get(),
                           style->m_sample.get()};
    // The last index wraps around, so the peers form a cycle that runs through the sample, which
    // is owned by the style and not by m_parts.
    for (int i = 0; i < 4; ++i) parts[i]->m_peer = parts[(i + 1) % 4];

    model->m_title = u"Brücke";
    model->m_groups = {{parts[3], nullptr, parts[0]}, {}, {parts[1]}};
    for (Part* part : parts) model->m_selection.insert(part);
    model->m_notes[7] = new Note("seven");
    model->m_notes[9] = nullptr;
    model->m_lengths["a"] = 1;
    model->m_lengths["b"] = 2;
    model->m_names = {"one", "", "three"};
    model->m_outline = {{1, 2}, {3, 4}};
    model->m_switches = {{5, true, 'k'}, {6, false, 'l'}};
    model->m_gaps.resize(3);
    // The root has 4 leaves and two branches: one with 1 leaf, and one with 3 that has a branch
    // with 2.
    model->m_tree = {{{{}, 1}, {{{{}, 2}}, 3}}, 4};
    model->m_kind = Beam::s_GetARunTimeClass();
    model->m_cache = "not stored";
    model->m_guid.Data1 = 0x12345678;
    model->m_grid[1][2] = 6.5f;
    model->m_isOpen = true;
    return model;
}
