// A module that is linked with one of the twins.
extern "C" {
void* fileLocalSingleton();
void* singletonOfNeededLibrary();
}

void* singletonOfNeededLibrary() { return fileLocalSingleton(); }
