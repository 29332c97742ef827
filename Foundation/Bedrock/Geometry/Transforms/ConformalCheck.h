// The debug mode "CheckForNonConformalTransforms", for the sources of Trf. An operation calls the report
// itself,
//
//     if (failsConformalCheck(*this)) reportNonConformalTrf();
//
// because the report counts stack levels: 2 is the operation, 3 its caller.
#pragma once

class Trf;

bool isCheckingConformality();
// Returns whether the mode is on and the transform is not conformal.
bool failsConformalCheck(const Trf& trf);
// Writes a part of the call stack to the journal and warns.
void reportNonConformalTrf();
