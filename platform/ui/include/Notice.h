// A message that may open just as the user goes on typing. The Enter behind his letters doesn't close it unread.
#pragma once
#include <string>

void ShowNotice(const std::string& text, const std::string& caption = "");
std::string ShowUnknownEntry(const std::string& text); // answers the next one, if he has typed it there and pressed Enter
void ShowRefusal(const std::string& text);             // of what he has just entered: a lone Enter closes it sooner
