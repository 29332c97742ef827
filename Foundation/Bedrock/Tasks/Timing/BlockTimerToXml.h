// Reports timed blocks as nested elements in the log file. See BlockTimer.h.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Tasks/Timing/BlockTimer.h"

// An element that lasts as long as the scope.
class AnchorNode {
public:
    explicit AnchorNode(const AString& name);
    AnchorNode(const AnchorNode&) = delete;
    AnchorNode& operator=(const AnchorNode&) = delete;
    ~AnchorNode();

    static void stdOutToXml(const AString& text); // as a line of its own

private:
    AString m_name;
};

// The threshold does not apply here: every enabled block is reported.
class BlockTimerToXml : public BlockTimer {
public:
    template <class Text>
    explicit BlockTimerToXml(const Text& name, const BlockTimerOptions& options = {}) : BlockTimer(options) {
        if (BlockTimerCtrl::isEnabled()) begin(name);
    }
    ~BlockTimerToXml() override {
        if (isOpen()) reportAtEndOfScope();
    }

    void logString(const AString& tag, const AString& value) override;

private:
    void begin(const AString& name);
    void tell(BlockTimerCondition condition) override;
    void tellBigGap(int level, const AString& name, Int64 ticks) override;

    Owner<AnchorNode> m_anchor;
};
