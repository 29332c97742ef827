// Which sides of a tandem walk the current call concerns. In a walk over one model it is always the left one.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

class TandemSides {
public:
    using Side = StructureVisitor::Side;

    void synchronize() {
        m_first = Side::Left;
        m_count = 2;
    }
    void unsynchronize(Side side) {
        if (side > Side::Right) return dbgAssertionFailed();
        m_first = side;
        m_count = 1;
    }

    bool isSynchronized() const { return m_count == 2; }
    Side first() const { return m_first; }
    // Calls visit(side, index of that side's record in the arguments of the call).
    template <class Visit> void forEach(Visit visit) const {
        for (unsigned i = 0; i < m_count; ++i) visit(Side(m_first + i), i);
    }

private:
    Side m_first = Side::Left;
    unsigned m_count = 1;
};
