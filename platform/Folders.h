#pragma once
#include "IniFile.h"
#include <filesystem>
#include <string>
#include <string_view>

// The system's special folders, by the numbers under which the suite knows them.
enum SpecialFolder {
    sfDocuments = 5,
    sfDesktop = 16,
    sfAppData = 26, // the user's own, where programs keep what they need
    sfLocalAppData = 28,
    sfCommonAppData = 35,
    sfPictures = 39,
    sfProfile = 40
};
std::filesystem::path GetSpecialFolderPath(int folder); // empty when there is none

// Where the main programs' file dialogs start: the suite's folder in the user's documents, made
// when missing; else the one in the profile; else empty.
std::filesystem::path GetDefaultDocumentsFolder();

std::filesystem::path ProgramFolder();               // of the running executable
void SetProgramFolder(std::filesystem::path folder); // another one, for a test
std::filesystem::path SuiteDataFolder(); // the suite's folder in the user's application data

// A file of "Sample Files" beside the programs. Saving asks for a name elsewhere.
bool IsSample(const std::filesystem::path& file);

// A file or folder that a program keeps for its user ("Logs"): it lies in his data folder, so that
// the next version finds it. What earlier versions kept beside the program is copied there once.
std::filesystem::path ProgramDataPath(std::string_view name);

// The user's copy of what came with the program and is his to change, a file or the files of a
// folder: it lies in his data folder, and follows the program's until he has changed it. Where no
// copy can be made, the program's own.
std::filesystem::path OwnCopy(const std::filesystem::path& shipped);

// The settings that last beyond a run, one file for each name in the user's configuration folder.
IniFile& Settings(const std::string& name = "pontara10.ini");
