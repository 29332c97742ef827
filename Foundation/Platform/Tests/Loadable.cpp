// The module that the tests load and unload.
extern "C" int loadableAnswer();
int loadableAnswer() { return 42; }
