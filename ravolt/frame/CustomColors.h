// The sixteen colours that the user has mixed, shared by all colour choices and kept in the user folder.
#pragma once

void LoadCustomColors(); // white without a file
void SaveCustomColors();
