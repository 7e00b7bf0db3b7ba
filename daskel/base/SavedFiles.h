// What the files of users, symbols and records have in common.
#pragma once
#include <string>

void RemoveUnfinishedSaves(const std::string& path); // what a killed program has left beside that file
