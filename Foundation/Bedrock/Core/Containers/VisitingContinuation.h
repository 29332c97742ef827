// What a visitor returns after each item of a walk.
#pragma once

enum VisitingContinuation : int { StopVisiting = 0, ContinueVisiting = 1 };
