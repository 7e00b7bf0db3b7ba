// The password never travels: the servers get its crypt(3) hash, salted from the user name.
#pragma once
#include <string>

std::string ComputeLogonHash(const std::string& user, const std::string& password);
std::string ScramblePassword(const std::string& text); // for the settings file; ends at the first character it cannot write
std::string UnscramblePassword(const std::string& text);
