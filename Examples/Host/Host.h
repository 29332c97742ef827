// The capabilities that the sample host shows, one file each, in the order in which it runs them.
#pragma once

#include <filesystem>
#include <string>

void showValues();
void showLibraries();
void showJournal();
void showTiming();
void showDiagnostics();
void showCrash();
void crash();
// Makes a picture when the path is empty.
void showPictures(const std::string& path);
void showTasks();
void showLifeCycle();

// Shows a text file that the host has written.
void printFile(const std::filesystem::path& path);
