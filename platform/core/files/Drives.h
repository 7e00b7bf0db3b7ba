// Where the drives of program text lie on this system.
#pragma once
#include <string>

std::string DriveFolder(char letter); // a real path that ends in "/"
