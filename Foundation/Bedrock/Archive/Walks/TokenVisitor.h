// Attaches a structure to a new parent by handing that parent's token down through it.
#pragma once

class ARuntimeClass;
class DataAccessTokenBase;

// Calls the DataAccessTokenHelper of every object in the structure that has one, owners first; a null `token`
// is the empty one. Runs the dictionary analysis, and finds only the helpers that were registered before
// that.
void setAllDataAccessTokens(void* object, const ARuntimeClass* cls, const DataAccessTokenBase* token);
