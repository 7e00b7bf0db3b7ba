// Sounds that must be heard, and the recorder. PlaySound, for those that may be skipped, is in Services.h.
#pragma once
#include <string>
#include <vector>

// Plays the first of these files or names that can be played, after the sounds before it. One that waits or plays already is not added.
// Never waits. False when there is none of them.
bool QueueSound(const std::vector<std::string>& choices);

bool HasSound(const std::string& fileOrName); // also one that can't be played, as a recording that is still being made

bool HasSoundRecorder(); // shell.ini names one
[[nodiscard]] bool StartSoundRecorder(const std::string& file);
