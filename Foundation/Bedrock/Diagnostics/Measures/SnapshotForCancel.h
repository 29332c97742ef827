// The progress of an operation that the user may cancel. The application fills it, so that a test which
// cancels at a certain point can find that point again after the operation has changed.
#pragma once

struct SnapshotForCancel {
    int first = 0, second = 0;           // the application's own
    int low = 0, high = 0, position = 0; // of the range that is worked through
    int last = 0;                        // the application's own

    int getPercentage() const;
    void expose() const; // passes it to the progress tracking

    // Whether snapshots are to be written into the journal.
    static bool verboseOut();
};
