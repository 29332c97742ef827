#include <cstdio>

int main() { std::puts("Bedrock"); }
