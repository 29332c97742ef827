#include "Bedrock/Core/Text/AString.h"

int main() { return AString(u"Level 12").getLength() == 8 ? 0 : 1; }
