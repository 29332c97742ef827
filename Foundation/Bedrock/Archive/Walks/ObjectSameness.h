// Compares persistent objects by value, through the data dictionary. ObjectDifferences.h says where they
// differ.
#pragma once

class ADDEntry;
class ARuntimeClass;

// As a tolerance: doubles are the same only if their bits are.
inline constexpr double ExactComparison = -1;

// Returns whether two objects, and all that they own, agree value by value: in their classes, in which
// objects they share, and in where their plain pointers lead. A pointer out of the structure must lead to the
// very same object on both sides. Two null objects are the same.
//
// Fields that are not saved or copied count too; reference counts and the data of outside components do not.
// Sets and maps with pointers in their keys are matched by the targets of the keys. If only such containers
// own thousands of objects that differ in nothing but in how they point to each other, equal models may seem
// different. Does not run the dictionary analysis, but is faster after it.
bool areObjectsSame(const void* left, const void* right, const ARuntimeClass* cls, double tolerance);

// Compares two elements of a field of a plain data type by their bytes. With a positive tolerance t, doubles
// are also the same if |a| + |b| < t or |a - b| < (|a| + |b|) t.
bool areBasicValuesSame(const ADDEntry& entry, const void* left, const void* right, double tolerance);
