// Values of the profile that a full disk has refused: they are kept here until there is room.
#pragma once
#include <string>

bool WriteOrKeepValue(const std::string& key, const std::string& name, const std::string& bytes);
void RetryUnsavedValues();
