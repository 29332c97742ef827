// A small application that plays the part of the real one: it links the libraries the way an application does
// and shows what they do. Host [picture]
#include "Host.h"

int main(int argc, char** argv) {
    showLibraries();
    showDiagnostics();
    showPictures(argc > 1 ? argv[1] : "");
}
