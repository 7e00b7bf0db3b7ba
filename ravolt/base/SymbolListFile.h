// Files with a symbol on each line, which quote sheets and hot lists exchange.
#pragma once
#include <string>

class CWnd;

bool AskSymbolListFile(CWnd* parent, bool save, std::string& path);        // begins in the folder of the last one
bool SaveSymbolListFile(const std::string& path, const std::string& text); // tells the user when it fails
