// The result of functions that return a code instead of throwing. Success is 0; any other value is a
// failure, and callers pass on numbers that have no name here.
#pragma once

enum class Err : int {
    Success = 0,
    Failure = 1,
    ZeroVector = 4,
    InvalidInput = 5,
    Degenerate = 6,   // coincident points, a singular system
    NotConformal = 7, // a transform that distorts angles
    FillsPeriod = 7,  // intervals that leave no gap in a periodic coordinate
    NearlyPerpendicular = 8,
    IterationLimit = 11,
    WrongJacobianSize = 38,
    Provisional = 46,    // a value that is good enough to go on with
    DoesNotConform = 87, // a document that its schema refuses
    Exception = 88,      // the work ended with an exception
    AlreadyRunning = 151,
};

constexpr bool failed(Err err) { return err != Err::Success; }
