// What a visitor answers after each item of a walk.
#pragma once

enum class VisitingContinuation : int { Stop = 0, Continue = 1 };
