#pragma once
#include "Folders.h"

// The program lies in another folder while this object lives.
class OtherProgramFolder {
public:
    explicit OtherProgramFolder(const std::filesystem::path& folder) { SetProgramFolder(folder); }
    ~OtherProgramFolder() { SetProgramFolder(former); }
    OtherProgramFolder(const OtherProgramFolder&) = delete;
    OtherProgramFolder& operator=(const OtherProgramFolder&) = delete;

private:
    const std::filesystem::path former = ProgramFolder();
};
