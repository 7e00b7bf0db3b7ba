// The dialog in which an alert is made, looked at and edited. It works on copies and touches no alert of the manager.
#pragma once
#include "platform/ui/include/ArrivingClick.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/GdiObjects.h"
#include "ravolt/alerts/Alarm.h"
#include "ravolt/alerts/AlarmPlace.h"
#include "ravolt/base/TypedAhead.h"

#include <memory>

class AlarmChecker;
class AlarmQuote;
struct AlarmCheck;
class CComboBox;

class CDlgAlarmManual : public CDialog, public std::enable_shared_from_this<CDlgAlarmManual> {
public:
    enum Mode { kNew, kPending, kTriggered };
    // clang-format off
    enum Control : UINT {
        kComplaint = 1770, kSymbol = 1058, kField = 1066, kDirection = 1893, kTarget = 1061, kComment = 1780,
        kTriggerGroup = 1776, kHeadline = 1777, kLongComment = 1778, kTriggerField = 1065, kTriggerValue = 1062, kTriggerTime = 1064,
        kWorkspaceGroup = 1775, kWorkspace = 1774, kGoThere = 1773,
        kSoundGroup = 1810, kShowDialog = 1075, kPlaySound = 1060, kSoundFile = 1155, kRecord = 1158, kTest = 1156, kBrowse = 1154,
        kEmailGroup = 1811, kSendEmail = 1680, kEmailMemo = 1335,
        kShowSymbol = 1772, kMoreLess = 1260, IDREARM = 1157
    };
    // clang-format on

    // One without m_takesKeys opens unasked, and leaves the keys where they are until somebody clicks into it.
    CDlgAlarmManual(Mode mode, const std::string& symbol, const CAlarm& alarm, const std::string& target, const std::string& title = "");
    ~CDlgAlarmManual() override;

    void WhenAnswered(std::function<void(int answer)> tell) { m_tellAnswer = std::move(tell); } // IDOK, IDCANCEL, or IDREARM

    void LetTargetFollowField() { m_followsField = true; } // until he types one

    int HeadlineWidth(); // by which its dialog may be wider than others
    void BringForward(); // others may hide it; not while its quote is awaited
    bool HasEdits() { return UpdateData() && IsModified(); }

    struct Values {
        std::string symbol, field, target, comment, sound, memo, workspace, triggerField, triggerValue, triggerTime;
        int32_t direction = 0;
        bool showDialog = false, playSound = false, sendEmail = false;
    };
    // After IDOK and IDREARM, checked
    const CAlarm& Alarm() const { return m_alarm; }
    const std::string& Symbol() const { return m_symbol; }
    bool WantsWorkspace() const { return m_bGoThere; } // after any answer

protected:
    BOOL PreTranslateMessage(MSG& message) override;
    void OnSysCommand(UINT command, LPARAM lParam) override;
    void OnShowWindow(BOOL show, UINT status) override;
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void OnDestroy() override;
    void OnMove(int x, int y) override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;

private:
    std::vector<DlgRow> MakeRows() const;
    const char* MoreOrLess() const;
    bool IsForBar(const MSG& message) const;
    bool TakesClick(const MSG& message);
    bool TakesNumber(const MSG& message);
    bool TakesSymbol(const MSG& message);
    void CloseList(CComboBox& list, int marked); // with this entry, as it was before
    bool IsWrittenHere(UINT character, const CWnd& focus) const;
    CWnd* BoxBeside(CPoint screen, bool writes) const;
    bool GoOnAt(CWnd* clicked, CPoint at); // true: it has taken the keys for that
    void GoToAnswer();                     // the default button
    void ReturnToBox();
    void Later(void (CDlgAlarmManual::*step)()); // if it still stands open then
    void LeaveList();
    void LeaveText();
    std::string Headline() const;
    std::string LongComment() const; // empty if its box shows all of it
    void FollowDay();                // yesterday's time gets its date
    void EnableSoundFile(bool enable);
    void Propose();
    bool DropProposal(bool isOtherField); // true if it was for another symbol or field
    CComboBox& DirectionBox() const;
    void OnDeliveryClicked();
    void OnMoreLess();
    void FitAgain();
    void OnBrowse();
    void OnRecord();
    void OnGoThere();
    void OnRearm();
    void Answer(int answer);

    bool IsModified() const;
    using Step = std::function<void()>;
    void TakeValues(bool confirmed, const Step& next); // which answers, once they are checked
    void Await(const Step& check);
    void Take(CAlarm alarm, const AlarmCheck& check, const Step& next);
    void Complain(UINT control, const std::string& text);
    void ComeBack(UINT control, const std::string& complaint);

    const Mode m_mode;
    std::string m_symbol;
    const std::string m_title;
    CAlarm m_alarm;
    Values m_values, m_atOpening;
    bool m_expanded;
    std::string m_complaint; // with which it has come back after the wait for its quote
    std::vector<DlgRow> m_rows;
    CFont m_headlineFont{LOGFONT{.lfHeight = -18, .lfWeight = 700}};
    std::unique_ptr<AlarmQuote> m_quote;   // of a new alert's symbol, once a target has been typed
    std::string m_quoted;                  // what was typed as its symbol
    std::string m_proposedFor, m_proposed; // a symbol, and the target that stands there unless he has typed one
    bool m_followsField = false;           // else he has chosen that price himself
    bool m_targetDue = false;              // once the present value is known
    bool m_directionDue = false;           // for the target as it stands; the present value was not known yet
    bool m_directionChosen = false;        // by the user
    std::optional<double> m_seen;          // on the screen, as he began to write a pending alert's target
    bool m_knowsOfDropped = false;         // that OK drops his edits, so that he can choose Rearm
    std::function<void(int)> m_tellAnswer;
    bool m_bGoThere = false;
    std::unique_ptr<AlarmChecker> m_checker; // while the symbol's quote is awaited
    TypedAhead m_typedAhead;
    ArrivingClick m_arrivingClick;
    bool m_choosesEntry = false; // by the click that has given it the keys
    UINT m_lastBox = 0;          // that had the focus
    std::string m_onList;        // the letters typed on a list in a row
    uint64_t m_onListUntil = 0;  // a letter behind it begins another one
    int m_markedBefore = 0;      // there
    AlarmPlace m_standing{*this};
};

uint64_t LastAlarmAnswer(); // when a dialog was answered last, as TickCount64() counts
