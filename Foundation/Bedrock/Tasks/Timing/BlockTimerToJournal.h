// Reports timed blocks as comment lines of the journal, indented by their depth. See BlockTimer.h.
//
// A line shows seconds, depth and name. After the colon "<<" stands for the end of a block, "<<<" for one
// without timed blocks inside, "--" for a sum over several blocks, and "!!!" for a gap of a second or more
// between them.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Tasks/Timing/BlockTimer.h"

class BlockTimerToJournal : public BlockTimer {
public:
    // With `outermostOnly`, nothing is timed inside another block.
    template <class Text>
    explicit BlockTimerToJournal(const Text& name, const BlockTimerOptions& options = {},
                                 bool outermostOnly = false)
        : BlockTimer(options) {
        if (BlockTimerCtrl::isEnabled() || options.isStatic) begin(name, outermostOnly);
    }
    ~BlockTimerToJournal() override {
        if (isOpen()) reportAtEndOfScope();
    }

    // For a static timer during playback of a journal: reports the time since the last reset and the part of
    // it that no timed block accounts for.
    void resetAndReport(BlockTimerCondition condition);
    void logString(const AString& tag, const AString& value) override;

    // How many blocks are open on the calling thread.
    static int nestingLevel();
    static AString formatNestingLevel(); // " 0:<"

private:
    struct Innermost {
        int level = 0; // 0: no block is open
        bool isEnabled = false;
        AString name;
    };
    static Innermost innermostOfThisThread();

    void begin(const AString& name, bool outermostOnly);
    void tell(BlockTimerCondition condition) override;
    void tellBigGap(int level, const AString& name, Int64 ticks) override;
    bool isQuick() const override;
    void account() override;
};

class ManageBlockTimer : public Published<ManageBlockTimer, Manage> {
public:
    const char* getManagerName() const override { return "ManageBlockTimer"; }
    AString formatNestingLevel() const { return BlockTimerToJournal::formatNestingLevel(); }
};

inline ManageBlockTimer& manageBlockTimer() { return ManageBlockTimer::singleton(); }
