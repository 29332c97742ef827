// The capabilities that the sample host shows, one file each, in the order in which it runs them.
#pragma once

#include <filesystem>
#include <string>

void readSettings(); // while there is one thread
void installAccountService();
void startApplication();
void showManagers();
void showValues();
void showGeometry();
void showWrongCall();
void showSettings();
int runInstalled(int expectedMinutes); // returns the exit code
void showLibraries();
void showTasks();
std::filesystem::path showJournal(); // where it is
void showPlayback(const std::filesystem::path& journal);
void showTiming();
void showDiagnostics();
void showCloud();
void showCrash();
void showModel();
void showWalks();
void showCompaction();
void showExchange();
void showUnits();
void crash(const std::filesystem::path& folder);
// Makes a picture when the path is empty.
void showPictures(const std::string& path);
void showModelFiles();
void showRaster();
void showMaterials();
void showAddInData();
int readAddInData(const std::filesystem::path& folder); // returns the exit code
void endApplication();

// Returns `holds`. If it is false, prints `what` as a failure and makes the host end with code 1.
bool check(bool holds, const char* what);
// Returns a path in the temporary folder of this run.
std::filesystem::path hostFile(const char* name);
// Shows a text file that the host has written.
void printFile(const std::filesystem::path& path);
