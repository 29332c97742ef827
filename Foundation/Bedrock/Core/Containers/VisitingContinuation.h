// What a visitor answers after each item of a walk.
#pragma once

enum VisitingContinuation : int { StopVisiting = 0, ContinueVisiting = 1 };
