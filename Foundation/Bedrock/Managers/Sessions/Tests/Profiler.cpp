// Plays the part of a profiler.
extern "C" {
int sampling = 0;
void VTPause();
void VTResume();
void VTPause() { --sampling; }
void VTResume() { ++sampling; }
}
