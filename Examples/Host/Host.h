// The capabilities that the sample host shows, one file each, in the order in which it runs them.
#pragma once

#include <string>

void showLibraries();
void showDiagnostics();
// Makes a picture when the path is empty.
void showPictures(const std::string& path);
