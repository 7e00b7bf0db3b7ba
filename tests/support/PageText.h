// Parts of the help and the documents that are written from the program's own tables.
#pragma once
#include <string>

std::string HelpRow(const std::string& title, const std::string& text); // of a table

// The page must hold this text. Otherwise it is left beside the tests, from where it can be copied into the page.
void ExpectInPage(const std::string& fromTop, const std::string& text);
