// Asked before a file is replaced. False when it is write-protected, which the user is told with what to do about it.
#pragma once
#include <string>

bool ConfirmFileWritable(const std::string& path);    // choose another name
bool ConfirmFileNotReadOnly(const std::string& path); // take the protection away
