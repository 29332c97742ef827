// The capabilities that the sample host shows, one file each, in the order in which it runs them.
#pragma once

#include <filesystem>
#include <string>

void showValues();
void showLibraries();
std::filesystem::path showJournal(); // where it is
void showTiming();
void showDiagnostics();
void showCrash();
void crash();
// Makes a picture when the path is empty.
void showPictures(const std::string& path);
void showTasks();
void showPlayback(const std::filesystem::path& journal);
void showLifeCycle();

// Shows a text file that the host has written.
void printFile(const std::filesystem::path& path);
