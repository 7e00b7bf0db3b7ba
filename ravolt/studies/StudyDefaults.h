// What new studies begin with. The rows of StudyCommands.cpp say which types keep it in which file; that of the others holds until the
// program ends.
#pragma once
#include "ravolt/studies/StudyKind.h"

StudySettings& UserDefaults(const StudyKind& kind); // the files are read before the first answer
StudySettings NewInstanceSettings(const StudyKind& kind, bool volumePane);

void LoadStudyDefaults(); // forgets what has not been saved
void SaveStudyDefaults(); // tells the user when it fails
void EditStudyDefaults(); // in the sheet with a tab for each type
