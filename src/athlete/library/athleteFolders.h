#pragma once

#include <string>

class PKThread;

// An athlete is listed when her file has the name of her folder. People copy, rename and restore such folders
// without knowing that; before a scan looks for athletes, these functions put right what it would overlook.

// "Ann_Smith" below the library gives "…/Ann_Smith/Ann_Smith.zeq4athlete".
std::string athleteFilePath(std::string_view library, std::string_view folderName);
bool holdsWorkouts(std::string_view athleteFolder);
// The folder of that name whose workouts are there, but neither the athlete's file nor a backup or a damaged
// one, as in a library that was copied in part. Answers its name as the disk writes it, or nothing.
std::string folderWithoutAthlete(const std::string& library, std::string_view name);
// An athlete whose file is gone gets the newest backup that loads.
void restoreLostAthletes(const std::string& library, const PKThread*);
// Lets an athlete's file follow a new folder name, as one from the trash has. A copy beside its original
// stays as it is: somebody may keep it as a backup.
void renameFilesAfterFolders(const std::string& library, const PKThread*);
// Gives a folder and the athlete's file inside another name.
[[nodiscard]] bool renameAthleteFolder(
    const std::string& library, const std::string& name, const std::string& newName, std::string& error);
