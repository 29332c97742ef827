// The capabilities that the sample host shows, one file each, in the order in which it runs them.
#pragma once

#include <filesystem>
#include <string>

void readSettings(); // while there is one thread
void startApplication();
void showValues();
void showLibraries();
void showTasks();
std::filesystem::path showJournal(); // where it is
void showPlayback(const std::filesystem::path& journal);
void showTiming();
void showDiagnostics();
void showCrash();
void crash(const std::filesystem::path& folder);
// Makes a picture when the path is empty.
void showPictures(const std::string& path);
void endApplication();

// In the folder for what this run of the host writes.
std::filesystem::path hostFile(const char* name);
// Shows a text file that the host has written.
void printFile(const std::filesystem::path& path);
