// The sounds of alerts: playing, choosing and recording them.
#pragma once
#include <string>

struct CAlarm;

std::string GetDefaultAlertSound();
void PlayAlertSound(const CAlarm& alarm); // waits its turn; what can't be played gives way to the default sound, then to the desktop's
void TryAlertSound(const std::string& fileOrName);           // the user is told when it is missing
std::string RefuseAlertSound(const std::string& fileOrName); // what to tell him; empty if there is such a sound, or none is named

bool BrowseForSoundFile(std::string& path); // false: the user chose none

// Opens `path` in the recorder when it is an earlier recording, else a new file named after the symbol, which becomes `path`. The user is
// told what fails.
void RecordAlertSound(const std::string& symbol, std::string& path);
