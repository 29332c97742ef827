// Counts how a picture that is drawn in steps was used while a journal was played back, and reports the
// figures when the managers end: many steps that nobody used point to a fault in drawing.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class BroadcastManagerStateChange;

class ManageProgressiveDisplay : public Published<ManageProgressiveDisplay, Manage> {
public:
    const char* getManagerName() const override { return "ManageProgressiveDisplay"; }
    static void establishPrecursors();

    // A drawing may be reported several times in a row; it counts once.
    void drawingNumberReceived(int number) { m_drawingsReceived.count(number); }
    void drawingNumberUsed(int number) { m_drawingsUsed.count(number); }
    void progressTargetReceived(int) { ++m_targetsReceived; }
    void progressTargetUsed(int) { ++m_targetsUsed; }
    void drawingInterruptionMade(int) { ++m_interruptions; }

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    void checkProgressTargetUse() const;

    struct Drawings {
        void count(int number) {
            if (number != last) ++total;
            last = number;
        }
        double total = 0;
        int last = 0;
    };
    Drawings m_drawingsReceived, m_drawingsUsed;
    double m_targetsReceived = 0, m_targetsUsed = 0, m_interruptions = 0;
};

inline ManageProgressiveDisplay& manageProgressiveDisplay() { return ManageProgressiveDisplay::singleton(); }
