// The dialog of one set of a study's settings, and its twin in the sheet of defaults. Both are made from the study's table.
#pragma once
#include "platform/ui/include/PropertySheet.h"
#include "ravolt/studies/StudyKind.h"

constexpr UINT kStudyHelpTopic = 2001;

bool EditStudySettings(const StudyKind& kind, StudySettings& settings); // false: cancelled, and they are unchanged
std::unique_ptr<CPropertyPage> MakeStudyPage(const StudyKind& kind, size_t page, StudySettings& settings); // edits them in place

// What a dialog does that its table cannot say. Each dialog and page owns one of these when its study names a class.
class StudyFormRules {
public:
    StudyFormRules(CDialog& dialog, StudySettings& settings) : m_dialog(dialog), m_settings(settings) {}
    virtual ~StudyFormRules() = default;

    virtual void OnOpen() {}
    virtual void Exchange(CDataExchange&) {} // after the rows of the table
    virtual void OnClick(UINT /*control*/) {}
    virtual void OnTyped(UINT /*control*/) {}                         // not for texts that an exchange sets
    virtual bool OnEnter(UINT /*control*/) { return false; }          // true: the key doesn't mean OK there
    virtual bool IsProposed(UINT /*control*/) const { return false; } // the click that brings him there marks the text

protected:
    CDialog& m_dialog;
    StudySettings& m_settings;
};

template <class Rules> std::unique_ptr<StudyFormRules> RulesOf(CDialog& dialog, StudySettings& settings) {
    return std::make_unique<Rules>(dialog, settings);
}
