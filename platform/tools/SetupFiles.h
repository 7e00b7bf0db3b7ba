// The files that set-up puts into the user's program folder.
#pragma once
#include <string>

// Copies the delivered tables. Only what is missing or still as set-up wrote it is written, so the user's edits stay.
[[nodiscard]] bool DeliverTables(const std::string& folder);

// The suite once kept the user's files beside its programs. They move to the program folder, and stored paths follow them.
[[nodiscard]] bool TakeOverEarlierFolder(const std::string& earlier);
