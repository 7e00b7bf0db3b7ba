// The dialog of one set of a study's settings, and its twin in the sheet of defaults. Both are made from the study's table.
#pragma once
#include "platform/ui/include/PropertySheet.h"
#include "ravolt/studies/StudyKind.h"

bool EditStudySettings(const StudyKind& kind, StudySettings& settings); // false: cancelled, and they are unchanged
std::unique_ptr<CPropertyPage> MakeStudyPage(const StudyKind& kind, const StudyPageName& page,
                                             StudySettings& settings); // edits them in place
