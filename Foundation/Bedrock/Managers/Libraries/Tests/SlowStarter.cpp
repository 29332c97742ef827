// A module whose initialiser calls the test program while the linker's lock is held.
extern "C" void onModuleStart();

namespace {
[[gnu::constructor]] void start() { onModuleStart(); }
} // namespace
