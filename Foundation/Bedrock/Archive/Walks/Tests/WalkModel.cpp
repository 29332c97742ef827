/*
 * Registers the fields of the model classes with the dictionary, which is what the walks go by.
 * They visit fields in the order of these entries, so reordering them changes the texts that tests
 * expect.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(Box) {
    DD_ENTRY(m_size);
    DD_ENTRY(m_id);
    DD_ENTRY(m_tint);
}

BEDROCK_DEFINE_PERSISTENT(Leaf) { DD_ENTRY(m_value); }

// The entry of m_value comes from the base class Leaf.
BEDROCK_DEFINE_PERSISTENT(BigLeaf) { DD_ENTRY(m_ids); }

BEDROCK_DEFINE_PERSISTENT(Shared) {
    DD_ENTRY(m_next);
    DD_ENTRY(m_refCount);
    DD_ENTRY(m_id);
}

BEDROCK_DEFINE_PERSISTENT(Stem) { DD_ENTRY(m_value); }

BEDROCK_DEFINE_PERSISTENT(Twig) {
    DD_ENTRY(m_rows);
    DD_ENTRY(m_leaf);
    DD_ENTRY(m_shared);
    DD_ENTRY(m_other);
    DD_ENTRY(m_number);
}

BEDROCK_DEFINE_PERSISTENT(Node) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_children);
    DD_ENTRY(m_leaf);
    DD_ENTRY(m_friend);
    DD_ENTRY(m_shared);
    DD_ENTRY(m_grid);
    DD_ENTRY(m_shelves);
    DD_ENTRY(m_named);
    DD_ENTRY(m_ids);
    DD_ENTRY(m_groups);
    DD_ENTRY(m_boxes);
    DD_ENTRY(m_box);
    DD_ENTRY(m_weights);
}
