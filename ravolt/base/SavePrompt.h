// The choice of what happens to a workspace's changes, in the order of SavePrompt. Two dialogs offer it.
#pragma once
#include <string>
#include <vector>

std::vector<std::string> SavePromptChoices();
void TellSavePromptRisk(int choice); // what its text leaves out; to be called when it is chosen
